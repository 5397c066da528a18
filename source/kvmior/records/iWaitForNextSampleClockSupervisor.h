// Lets an expert wait for the sample clock of a hardware-timed single-point task. It is the one call that goes from an
// expert straight to a supervisor, because a wait between two samples has no time for a control operation. The
// supervisor of the transfer answers its address to the operation getWaitInterface.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVMRX100
{

class iWaitForNextSampleClockSupervisor
{
public:
    // This waits with the timeout that waitWithTimeout was given last.
    virtual void waitForNextSampleClock(tStatus2&) = 0;
    virtual void waitWithTimeout(uint32_t milliseconds, tStatus2&) = 0;

protected:
    ~iWaitForNextSampleClockSupervisor() = default;
};

}
