// Remembers how far a supervisor has come on its way from created to running. When the task is given up from any
// height, the supervisor can so be sent just the control codes that take back what it has done.
//
// `kvmior/tSupervisor.cpp` has one for each supervisor.
#pragma once

#include "kvfwku/iPrimitiveSupervisor.h"

namespace nKVRTK100
{

class tSupStateTracker
{
public:
    // Answers one of `trackerState`, or 0 before the first step.
    int32_t getState() const { return _state; }

    // Says whether the supervisor takes part in one of the six commands of a task (`controls::supervisor`). Other codes
    // have no flag, and are ignored here.
    void setFlagForCode(uint32_t code, bool on, tStatus2&);
    bool isFlagSetForCode(uint32_t code) const;

    // Called before the work for a transition or control code. Nothing has to be noted then.
    void beforeTransition(uint32_t, tStatus2&) {}
    // Called after that work, with its status. A step up counts only when it left no error, a step down always.
    void onTransition(uint32_t code, const tStatus2&);

    // Sends the supervisor the stop, finishStop and uncommit that it still owes, and goes on after one that fails. The
    // tracker's own state moves only by what the supervisor reports meanwhile.
    void rollBack(nKVRTL100::iPrimitiveSupervisor&, tStatus2&) const;

private:
    int32_t stateAfter(uint32_t code, bool succeeded) const;

    int32_t _state = 0;
    uint32_t _flags = 0;
};

}
