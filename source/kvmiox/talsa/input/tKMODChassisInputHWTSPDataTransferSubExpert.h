// Hardware-timed single-point input: every tick of the sample clock gives one scan, which the user reads at once.
#pragma once

#include "kvmiox/talsa/iDataTransferSubExpert.h"
#include "kvmiox/talsa/tSinglePointRecords.h"

namespace nKVMEX100
{

class tWaitForNextSampleClockExpert;
struct tInputSubsystem;

class tKMODChassisInputHWTSPDataTransferSubExpert final : public tNonDMADataTransferSubExpert
{
public:
    tKMODChassisInputHWTSPDataTransferSubExpert(tInputSubsystem& subsystem, tWaitForNextSampleClockExpert& waiting)
        : _subsystem(subsystem), _waiting(waiting)
    {}

    void initialize(tStatus2&);

    void compile(tStatus2&) override;
    void commit(tStatus2&) override;
    void release(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void configureController(tStatus2&);

    tInputSubsystem& _subsystem;
    tWaitForNextSampleClockExpert& _waiting;
    tInputSinglePointRecords _records;
};

}
