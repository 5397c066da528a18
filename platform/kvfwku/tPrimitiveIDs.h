// The runtime primitive IDs that a task or a runtime has handed out. They are unique in the process, so a task can hand
// them out before its runtime exists.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvfwku/tControlOperation.h"
#include "os/tVector.h"

namespace nKVRTL100
{

// The IDs of one task or runtime. Experts take one for each settings record.
class tPrimitiveIDs
{
public:
    // Hands out the oldest ID that came back, so that experts which are made anew get the IDs of those before them.
    // noRuntimePrimitiveID on an error.
    uint32_t allocate(tStatus2&);
    // Takes an ID back. noRuntimePrimitiveID is fine; any other ID that isn't out is an internalFault.
    void free(uint32_t id, tStatus2&);
    bool has(uint32_t id) const { return placeOf(id) != _ids.size(); }
    // The position of an ID among all of this task. Equal tasks have equal primitives at equal places, whatever their
    // IDs.
    size_t placeOf(uint32_t id) const
    {
        return static_cast<size_t>(std::ranges::find(_ids, id, &tID::id) - _ids.begin());
    }
    size_t count() const { return static_cast<size_t>(std::ranges::count(_ids, true, &tID::isOut)); }

private:
    struct tID
    {
        uint32_t id;
        bool isOut = false;
    };

    tVector<tID> _ids;
    // The first that may be free. It is the number of IDs when none is.
    size_t _firstFree = 0;
};

}
