// The one call that goes from an expert straight to a supervisor: a wait between two samples has no time for a control
// operation. The supervisor of a single-point transfer answers its address to getWaitInterface.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVMRX100
{

class iWaitForNextSampleClockSupervisor
{
public:
    // With the timeout that was given last.
    virtual void waitForNextSampleClock(tStatus2&) = 0;
    virtual void waitWithTimeout(uint32_t milliseconds, tStatus2&) = 0;

protected:
    ~iWaitForNextSampleClockSupervisor() = default;
};

}
