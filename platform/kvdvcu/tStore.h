// What the store's handles share, and the one way in which they ask the simulation. Only the platform and its tests
// include this.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "numbers/statuses.h"
#include "sim/tSimulation.h"

namespace nKVDVC100
{

// What an empty slot holds in place of a module.
inline constexpr tGUID emptySlot = tGUID::fromText("E0000000-0000-4000-8000-000000000000");

// The store of one host. Every handle holds it, so its use count tells how many are open.
struct tStore
{
    // Finds the store of a host. Null for a host that the simulation doesn't know.
    static std::shared_ptr<const tStore> open(std::u16string_view host);

    // Runs the look-up under the simulation's lock, unless a script refuses it. Answers the result of either.
    int32_t lookUp(const char* name, uint32_t code, const std::function<int32_t(nSimulation::tSimulation&)>&) const;
    // Looks something up in the entry of one device.
    int32_t lookUpIn(const tGUID& device, int32_t resultIfUnknown, const char* name, uint32_t code,
                     const std::function<int32_t(nSimulation::tDevice&)>&) const;

    std::string host;
    // Rises with each change that is saved. The simulation's lock guards it.
    mutable uint64_t revision = 0;
};

// Names in the simulation are ASCII, and the store's are wide.
inline tCaseInsensitiveWString wideTextOf(std::string_view ascii)
{
    return tCaseInsensitiveWString(std::u16string(ascii.begin(), ascii.end()));
}

// Notes a request that needs no look-up. Answers the result of a script that refuses it, else 0.
int32_t admitStoreRequest(const char* name, uint32_t code = 0);

}
