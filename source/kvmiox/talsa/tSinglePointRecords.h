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

// Converts to a fixed point number with 64 bits before the point and 64 behind it, and cuts towards zero. What doesn't
// fit, NaN too, gives the largest or the smallest value by its sign.
nKVMRX100::tWord128 convertDoubleToFixed128(double);
// A name for an object by which its partner finds it. It is the class name with something added, so that no other task
// has it.
tNarrowString uniqueSupervisorName(tNarrowView className, tStatus2&);
// A name that no other task has, for the object that waits for the sample clock.
tNarrowString uniqueWaitObjectName(tStatus2&);
// The driver's side and the user's side meet in the memory of one computer, so another host's chassis can't do this.
void refuseSinglePointOnRemoteHost(const tExpertContext&, tStatus2&);

// The two records of a hardware-timed single point, for input or output. The owner fills what is left open in the
// controller's.
template <class Controller> class tSinglePointRecords
{
public:
    void initialize(const tExpertContext&, const char* controllerSupervisor, int32_t resourceIndex,
                    uint32_t timingControllerID, const tNarrowString& waitObjectName, tStatus2&);
    void commit(tStatus2&);
    void release(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

    // The primitive that the task reads or writes. It also serves the waits for the sample clock.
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
