// For code that drives a runtime of its own: sends a control code, and at the end of the scope the one that undoes it.
// The undoing happens whatever has failed since, and joins the scope's status. It is left out if the code was refused,
// or if nothing undoes it.
#pragma once

#include "kvfwku/tRuntime.h"

namespace nKVMRX100
{

class tScopedRuntimeTransition
{
public:
    // This does nothing without a runtime or a primitive.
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

}
