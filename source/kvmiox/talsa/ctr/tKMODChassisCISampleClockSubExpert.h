// The sample clock of a task on counter modules. These take any rate up to their highest, so the chassis decides it
// alone.
#pragma once

#include "kvmiox/talsa/ctr/iKMODCartridgeCITimingExpert.h"
#include "kvmiox/talsa/input/tInputSampleClock.h"

namespace nKVMEX100
{

class tKMODChassisCISampleClockSubExpert final : public tInputSampleClock
{
public:
    // May be called only once. The modules may join the task later.
    void initialize(const tSurroundings&, const tCounterModuleList& modules, tStatus2&);
    // Settles the clock. It also sorts the channels by slot, and verifies the timebase and the clocks of the modules.
    void verify(int32_t timingType, tStatus2&);
    void commit(tStatus2&);

private:
    class tVerification;

    const tCounterModuleList* _modules = nullptr;
};

}
