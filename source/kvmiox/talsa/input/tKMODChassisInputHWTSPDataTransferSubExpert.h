// Hardware-timed single-point input: every tick of the sample clock gives one scan, which the user reads at once. A
// controller on the driver's side has the scan, and a supervisor in the user's process reaches it by name.
#pragma once

#include "kvmior/records/transferRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmiox/talsa/iDataTransferSubExpert.h"

namespace nKVMEX100
{

class tWaitForNextSampleClockExpert;
struct tInputSubsystem;

// As 64.64, cut towards zero. What doesn't fit, NaN too, gives the largest or the smallest value by its sign.
nKVMRX100::tWord128 convertDoubleToFixed128(double);
// The class name, made unlike that of any other task's object.
tNarrowString uniqueSupervisorName(tNarrowView className, tStatus2&);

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
    void addControlOperations(tPhase, tControlList&, tStatus2&) override;

private:
    void refuseRemoteHost(tStatus2&) const;
    void configureController(tStatus2&);

    tInputSubsystem& _subsystem;
    tWaitForNextSampleClockExpert& _waiting;
    tSettingsManager<nKVMRX100::tInputHWTSPControllerSettings> _controller;
    tSettingsManager<nKVMRX100::tHWTSPUserControllerSettings> _user;
};

}
