#include "kvfwku/tPrimitiveIDs.h"

#include "kvdiagu/tReport.h"

#include <atomic>

namespace nKVRTL100
{

uint32_t tPrimitiveIDs::allocate(tStatus2& status)
{
    if (status.isError()) return noRuntimePrimitiveID;
    // From 1, so that a field that was left at 0 names no primitive.
    static constinit std::atomic<uint64_t> taken{0};
    const auto id = static_cast<uint32_t>(taken++ % (noRuntimePrimitiveID - 1)) + 1;
    if (_handedOut.tryAppend(id)) return id;
    report(status, statuses::outOfMemory);
    return noRuntimePrimitiveID;
}

void tPrimitiveIDs::free(uint32_t id, tStatus2& status)
{
    if (status.isError() || id == noRuntimePrimitiveID) return;
    const uint32_t* found = std::ranges::find(_handedOut, id);
    if (found == _handedOut.end())
        report(status, statuses::internalFault);
    else
        _handedOut.erase(found);
}

}
