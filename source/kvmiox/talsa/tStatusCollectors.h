// Answer for a whole chassis what its modules report while a task runs, such as channels that are out of range. The
// user first asks whether there is anything, which collects it, and then for the list.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/chassisChannels.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tStatusIDs
{
    uint32_t status;
    uint32_t list = 0; // without one, the status is the modules' own, ORed
};

inline constexpr tStatusIDs digitalStatuses[] = {{attributes::outputStatus2Reported, attributes::outputStatus2Channels},
                                                 {attributes::dioModuleStatus}};

class tStatusCollectors
{
public:
    tStatusCollectors();
    ~tStatusCollectors();

    // Adds their attributes to the map. The modules are the owner's, and may come later.
    void initialize(std::span<const tStatusIDs>, const tModuleExperts&, tMIOAttributeMap&, tStatus2&);
    bool holds(uint32_t id) const { return collectorOf(id) != nullptr; }
    // Null unless some module has something to report for it.
    iAttribute* queryAttribute(uint32_t id, tStatus2&) const;

private:
    class tCollector;

    tCollector* collectorOf(uint32_t id) const;

    tVector<std::unique_ptr<tCollector>> _collectors;
};

}
