// A hardware-timed single point, in or out, has two records: a controller on the driver's side has the scan, and a
// supervisor in the user's process reaches it by name.
#pragma once

#include "kvaqxfu/tTerminal.h"
#include "kvmior/records/transferRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

struct tExpertContext;

// As 64.64, cut towards zero. What doesn't fit, NaN too, gives the largest or the smallest value by its sign.
nKVMRX100::tWord128 convertDoubleToFixed128(double);
// The class name, made unlike that of any other task's object.
tNarrowString uniqueSupervisorName(tNarrowView className, tStatus2&);
// For the object that waits for the sample clock.
tNarrowString uniqueWaitObjectName(tStatus2&);
// The two sides meet in the memory of one computer.
void refuseSinglePointOnRemoteHost(const tExpertContext&, tStatus2&);

// The owner fills the rest of the controller's record.
template <class Controller> class tSinglePointRecords
{
public:
    void initialize(const tExpertContext&, const char* controllerSupervisor, int32_t resourceIndex,
                    uint32_t timingControllerID, const tNarrowString& waitObjectName, tStatus2&);
    void commit(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

    // The primitive that the task reads or writes, and that serves its waits.
    uint32_t getUserID() const { return _user.getSettingsID(); }
    nKVEXS200::tTerminal terminal(uint32_t scanBytes) const;

    tSettingsManager<Controller> controller;

private:
    static constexpr bool isInput = std::is_same_v<Controller, nKVMRX100::tInputHWTSPControllerSettings>;

    tSettingsManager<nKVMRX100::tHWTSPUserControllerSettings> _user;
};

using tInputSinglePointRecords = tSinglePointRecords<nKVMRX100::tInputHWTSPControllerSettings>;
using tOutputSinglePointRecords = tSinglePointRecords<nKVMRX100::tOutputHWTSPControllerSettings>;

}
