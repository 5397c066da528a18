// For code that drives a runtime of its own: each guard undoes its part at the end of the scope, whatever has failed,
// and merges the outcome into the scope's status.
#pragma once

#include "kvfwku/tRuntime.h"

namespace nKVMRX100
{

// Sends a control code, and at the end the one that undoes it: only if it was accepted, and if there is one.
class tScopedRuntimeTransition
{
public:
    // Does nothing without a runtime or a primitive.
    tScopedRuntimeTransition(nKVRTL110::iRuntime*, uint32_t primitiveId, uint32_t code, tStatus2&);
    tScopedRuntimeTransition(const tScopedRuntimeTransition&) = delete;
    tScopedRuntimeTransition& operator=(const tScopedRuntimeTransition&) = delete;
    ~tScopedRuntimeTransition();

private:
    nKVRTL110::iRuntime* _runtime;
    nKVRTL100::tControlOperation _operation;
    bool _performed = false;
    tStatus2& _status;
};

// Owns an object, which may be null, and ends it with a status of its own.
template <class T, void (*end)(std::unique_ptr<T>&, tStatus2&)> class tScopedObject
{
public:
    tScopedObject(std::unique_ptr<T> object, tStatus2& status) : _object(std::move(object)), _status(status) {}
    ~tScopedObject()
    {
        if (_object) withOwnStatus(_status, [&](tStatus2& own) { end(_object, own); });
    }

    T* get() const { return _object.get(); }
    T* operator->() const { return _object.get(); }
    T& operator*() const { return *_object; }

private:
    std::unique_ptr<T> _object;
    tStatus2& _status;
};

// Stops and uncommits as far as the runtime's state asks for it, then destroys it. Works under an error.
void tearDownRuntime(std::unique_ptr<nKVRTL110::iRuntime>&, tStatus2&);

using tScopedRuntime = tScopedObject<nKVRTL110::iRuntime, tearDownRuntime>;
using tScopedChangeList = tScopedObject<nKVRTL100::iRuntimeSpecificationChangeList,
                                        nKVRTL100::tRuntimeSpecificationChangeListFactory::destroyChangeList>;

}
