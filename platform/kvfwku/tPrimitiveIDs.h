// The runtime primitive IDs that a task or a runtime has handed out. They are unique in the process, so a task can hand
// them out before its runtime exists.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvfwku/tControlOperation.h"
#include "os/tVector.h"

namespace nKVRTL100
{

class tPrimitiveIDs
{
public:
    // noRuntimePrimitiveID on an error.
    uint32_t allocate(tStatus2&);
    // Takes noRuntimePrimitiveID too. Any other ID that isn't out is an internalFault.
    void free(uint32_t id, tStatus2&);
    size_t count() const { return _handedOut.size(); }

private:
    tVector<uint32_t> _handedOut;
};

}
