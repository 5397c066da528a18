// How an expert learns that its task has taken the hardware, or has lost it.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVSYN100
{

enum class tTaskState : uint32_t
{
    committed = 4,
    uncommitted = 7,
    // Its runtime is gone, whether it was committed or not. Also after a failure, and when there was none.
    unreserved = 8,
    // A failure has taken the task down.
    aborted = 9
};

class iTaskStateObserver
{
public:
    virtual ~iTaskStateObserver() = default;
    virtual void taskStateChanged(tTaskState entered, tStatus2&) = 0;
};

// A task answers for it. An observer unregisters before it ends; for a state that it never observed that is no error.
class iTaskStateObserverRegistrar : public virtual tObject
{
public:
    static tClassKey<iTaskStateObserverRegistrar> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void registerObserver(iTaskStateObserver&, tTaskState, tStatus2&) = 0;
    virtual void unregisterObserver(iTaskStateObserver&, tTaskState, tStatus2&) = 0;
};

}
