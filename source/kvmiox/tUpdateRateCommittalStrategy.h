// Lets the user change the rate of an output task while it holds its hardware, also while it runs: the timing engine is
// sent a new divisor. The expert attaches it to the attribute of the sample-clock rate.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvkiwano/f64k.h"
#include "kvmiorlp/commonCaps.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

class tUpdateRateCommittalStrategy final : public nKVEXL200::iAttributeCommittalStrategy
{
public:
    // The ID is that of the record that sets up the timing engine.
    void initialize(uint32_t controllerSettingsID, nKVEXL200::iTaskFacade&, iAttribute* timebaseRate,
                    iAttribute* divisor, tStatus2&);
    // Tells the rate that the hardware will start with, the fastest for which a task is accepted, and the range of the
    // divisors. Call it before the strategy is attached.
    void computeRateRange(double rate, double fastest, nKVMRX100::tCountLimits divisors, tStatus2&);

    // Sends the divisor that comes nearest to the rate. The engine may refuse it, and then the attributes go on telling
    // the rate at which it runs.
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
