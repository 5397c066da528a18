#include "kvfwku/tPrimitiveIDs.h"

#include "kvdiagu/tReport.h"

#include <atomic>

namespace nKVRTL100
{

// IDs that came back are used again before new ones are taken from the process.
uint32_t tPrimitiveIDs::allocate(tStatus2& status)
{
    if (status.isError()) return noRuntimePrimitiveID;
    while (_firstFree < _ids.size() && _ids[_firstFree].isOut) ++_firstFree;
    if (_firstFree == _ids.size())
    {
        // From 1, so that a field that was left at 0 names no primitive.
        static constinit std::atomic<uint64_t> taken{0};
        if (!_ids.tryAppend({static_cast<uint32_t>(taken++ % (noRuntimePrimitiveID - 1)) + 1}))
        {
            report(status, statuses::outOfMemory);
            return noRuntimePrimitiveID;
        }
    }
    _ids[_firstFree].isOut = true;
    return _ids[_firstFree].id;
}

void tPrimitiveIDs::free(uint32_t id, tStatus2& status)
{
    if (status.isError() || id == noRuntimePrimitiveID) return;
    tID* const found = std::ranges::find(_ids, id, &tID::id);
    if (found == _ids.end() || !found->isOut) return static_cast<void>(report(status, statuses::internalFault));
    found->isOut = false;
    _firstFree = std::min(_firstFree, static_cast<size_t>(found - _ids.begin()));
}

}
