// How an expert learns that its task has taken the hardware, or has lost it.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVSYN100
{

// The states that can be observed. The numbers are the framework's.
enum class tTaskState : uint32_t
{
    committed = 4,
    uncommitted = 7,
    // The task's runtime is gone, whether it was committed or not. This also comes after a failure, and when there was
    // no runtime.
    unreserved = 8,
    // A failure has taken a committed task down.
    aborted = 9
};

// An expert that has to know, for instance to watch over the sync domain while the task runs.
class iTaskStateObserver
{
public:
    virtual ~iTaskStateObserver() = default;
    virtual void taskStateChanged(tTaskState entered, tStatus2&) = 0;
};

// Offered by a task. An observer unregisters before it ends; for a state that it never observed that is no error.
class iTaskStateObserverRegistrar : public virtual tObject
{
public:
    static tClassKey<iTaskStateObserverRegistrar> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void registerObserver(iTaskStateObserver&, tTaskState, tStatus2&) = 0;
    virtual void unregisterObserver(iTaskStateObserver&, tTaskState, tStatus2&) = 0;
};

}
