// Lets the user of a hardware-timed single-point task wait for its next sample clock, and tells them when their loop
// has come too late for one. Every wait has to be quick, so after the first it calls the task's supervisor directly.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/taskStateObservers.h"

namespace nKVMRX100
{
class iWaitForNextSampleClockSupervisor;
}

namespace nKVMEX100
{

// Answers the timeout in milliseconds, rounded up, as the runtime takes it. For -1 and infinity it is the largest
// number, which never runs out.
uint32_t convertTimeout(double seconds, tStatus2&);

class tWaitForNextSampleClockExpert final : public nKVEXL200::iWaitForNextSampleClockExpert,
                                            private nKVSYN100::iTaskStateObserver
{
public:
    static inline tClassKey<tWaitForNextSampleClockExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iWaitForNextSampleClockExpert>(this, key); }

    tWaitForNextSampleClockExpert() = default;
    tWaitForNextSampleClockExpert(const tWaitForNextSampleClockExpert&) = delete;
    tWaitForNextSampleClockExpert& operator=(const tWaitForNextSampleClockExpert&) = delete;
    ~tWaitForNextSampleClockExpert() override;

    void initialize(nKVEXL200::iTaskFacade& task) { _task = &task; }
    // Takes the ID of the record whose supervisor serves the waits.
    void setSupervisorID(uint32_t id) { _supervisorID = id; }

    void waitForNextSampleClock(double timeoutSeconds, bool& isLate, tStatus2&) override;

private:
    static constexpr double noTimeoutYet = -10.0; // A first wait with exactly this timeout tells the supervisor none.

    void findSupervisor(tStatus2&);
    void taskStateChanged(nKVSYN100::tTaskState, tStatus2&) override;

    nKVEXL200::iTaskFacade* _task = nullptr;
    nKVSYN100::iTaskStateObserverRegistrar* _registrar = nullptr;
    uint32_t _supervisorID = nKVRTL100::noRuntimePrimitiveID;
    nKVMRX100::iWaitForNextSampleClockSupervisor* _supervisor = nullptr;
    double _lastTimeout = noTimeoutYet; // The supervisor keeps the last timeout, and is told only a new one.
};

}
