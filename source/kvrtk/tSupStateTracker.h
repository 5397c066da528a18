// Knows how far up a supervisor has come, so that a reset from any height sends just the undo codes that are owed.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"

namespace nKVRTK100
{

class tSupStateTracker
{
public:
    // 0, or one of trackerState.
    int32_t getState() const { return _state; }

    // Says whether the supervisor takes part in one of the six codes of controls::supervisor. Other codes have no flag.
    void setFlagForCode(uint32_t code, bool on, tStatus2&);
    bool isFlagSetForCode(uint32_t code) const;

    // Around the work for a transition or control code. A step up counts only when it left no error, a step down
    // always.
    void beforeTransition(uint32_t, tStatus2&) {}
    void onTransition(uint32_t code, const tStatus2&);

    // Goes on after a code that fails. The state moves only by what the supervisor reports meanwhile.
    void rollBack(nKVRTL100::iPrimitiveSupervisor&, tStatus2&) const;

private:
    int32_t stateAfter(uint32_t code, bool succeeded) const;

    int32_t _state = 0;
    uint32_t _flags = 0;
};

}
