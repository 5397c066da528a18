// Lets the user of a hardware-timed single-point task wait for its next sample clock.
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

// Seconds as the runtime's milliseconds, rounded up. -1 and infinity never run out.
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
    // The settings ID of the record whose supervisor serves the waits.
    void setSupervisorID(uint32_t id) { _supervisorID = id; }

    void waitForNextSampleClock(double timeoutSeconds, bool& isLate, tStatus2&) override;

private:
    static constexpr double noTimeoutYet = -10.0;

    void findSupervisor(tStatus2&);
    void taskStateChanged(nKVSYN100::tTaskState, tStatus2&) override;

    nKVEXL200::iTaskFacade* _task = nullptr;
    nKVSYN100::iTaskStateObserverRegistrar* _registrar = nullptr;
    uint32_t _supervisorID = nKVRTL100::noRuntimePrimitiveID;
    nKVMRX100::iWaitForNextSampleClockSupervisor* _supervisor = nullptr;
    double _lastTimeout = noTimeoutYet;
};

}
