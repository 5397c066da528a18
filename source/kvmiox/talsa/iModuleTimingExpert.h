// What the timing expert of any chassis asks of those of its modules. Each kind of task adds an interface of its own.
#pragma once

#include "kvaqxfu/iTimingExpert.h"
#include "kvmiox/talsa/chassisTiming.h"

namespace nKVMEX100
{

// The chassis's records of routes whose ends are only known once the task holds its hardware. Each module enters its
// own routes, and commits every record that has some.
struct tLentDeferredRoutes
{
    // The timebase into the engine, and the sample clock out to the slots. Counter tasks have all routes in this one.
    tDeferredRoutes* sampleClock = nullptr;
    tDeferredRoutes* triggers = nullptr; // modules enter nothing here
    tDeferredRoutes* syncPulse = nullptr;
    tDeferredRoutes* syncPulseExport = nullptr; // only of analog input; modules enter nothing here
};

class iModuleTimingExpert : public virtual nKVEXL200::iTimingExpert
{
public:
    // Answers the module's GUID, name, product and slot.
    virtual const tExpertContext& getContext() const = 0;
    // Whether the module has channels. One whose channels have left the task stays with the chassis, but doesn't count.
    virtual bool isInTask() const = 0;
    // Called once, when the module joins the task. The records outlive the module's expert.
    virtual void joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes&, tStatus2&) = 0;
};

}
