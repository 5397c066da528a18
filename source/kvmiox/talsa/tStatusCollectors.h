// Answer for a whole chassis what its modules report while a task runs, such as channels that are out of range. The
// user first asks whether there is anything, which collects it, and then for the list.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/chassisChannels.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

// A status that modules report, and the attribute that lists the channels it concerns.
struct tStatusIDs
{
    uint32_t status;
    // Without a list, the modules have numbers as their status, and the chassis answers these with all their bits
    // together.
    uint32_t list = 0;
};

inline constexpr tStatusIDs digitalStatuses[] = {{attributes::outputStatus2Reported, attributes::outputStatus2Channels},
                                                 {attributes::dioModuleStatus}};

class tStatusCollectors
{
public:
    tStatusCollectors();
    ~tStatusCollectors();

    // Adds the attributes to the map. The modules are the owner's, and may join later.
    void initialize(std::span<const tStatusIDs>, const tModuleExperts&, tMIOAttributeMap&, tStatus2&);
    bool holds(uint32_t id) const { return collectorOf(id) != nullptr; }
    // Finds one of the attributes. It is null unless some module can report that status.
    iAttribute* queryAttribute(uint32_t id, tStatus2&) const;

private:
    class tCollector;

    tCollector* collectorOf(uint32_t id) const;

    tVector<std::unique_ptr<tCollector>> _collectors;
};

}
