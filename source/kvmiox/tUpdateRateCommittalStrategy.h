// Changes the rate of an output task that holds its hardware, by sending the timing engine a new divisor.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

class tUpdateRateCommittalStrategy final : public nKVEXL200::iAttributeCommittalStrategy
{
public:
    void initialize(uint32_t controllerSettingsID, nKVEXL200::iTaskFacade&, iAttribute* timebaseRate,
                    iAttribute* divisor, tStatus2&);
    // Before the strategy is attached: the rate that the hardware will start with, and the divisors that it takes.
    void computeRateRange(double rate, uint32_t leastDivisor, uint32_t largestDivisor, tStatus2&);

    // When the engine doesn't take the rate, the attributes go on telling the one that it runs at.
    void commit(iAttribute& rate, tStatus2&) override;

private:
    double limitRate(double rate, tStatus2&);
    bool sendDivisor(uint32_t divisor, tStatus2&);

    nKVEXL200::iTaskFacade* _task = nullptr;
    uint32_t _controllerID = nKVRTL100::noRuntimePrimitiveID;
    tDoubleAttribute* _timebaseRate = nullptr;
    tU32Attribute* _divisor = nullptr;
    double _committedRate = 0;
    tF64kRange _rates;
};

}
