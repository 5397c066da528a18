#include "kvdvcu/channelDirectory.h"

#include "kvdvcu/tStore.h"
#include "kvobxu/tClass.h"

using namespace nSimulation;

namespace nKVDVC100
{
namespace
{

struct tLessIgnoringCase
{
    using is_transparent = void;
    bool operator()(std::u16string_view a, std::u16string_view b) const
    {
        return nKVAQXS100::tLocaleConsideringWideStringComparitor::compare(a, b) < 0;
    }
};

// The state of a device: its channels, once its library was asked for them.
struct tKnownChannels : iState
{
    // The class of the expert by the channel's name.
    std::optional<std::map<std::u16string, std::string, tLessIgnoringCase>> experts;
};

// Does something with the entry of a device, as one request to the store and under the simulation's lock.
template <class Use> void useEntry(const tGUID& guid, const char* request, tStatus2& status, Use use)
{
    if (!status.isError()) report(status, admitStoreRequest(request));
    if (status.isError()) return;
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return static_cast<void>(report(status, statuses::storeReadFailed));
    const auto lock = simulation->lock();
    if (tDevice* device = simulation->findDevice(guid))
        use(*device);
    else
        report(status, statuses::deviceNotFound);
}

// Completes a component that has no expert's class: the first of its names tells it.
void findExpert(const tDVHConfiguration& configuration, tComponentInfo& component, tStatus2& status)
{
    learnPhysicalChannels(configuration, component.guid, status);
    useEntry(component.guid, "getChannelExpert", status, [&](tDevice& device) {
        const auto& experts = *device.states.get<tKnownChannels>().experts;
        for (const tCaseInsensitiveWString& name : component.names)
        {
            const auto found = experts.find(name.units());
            if (found == experts.end())
                report(status, statuses::physicalChannelNotFound).item(reportItem::physicalChannelName, name);
            else if (&name == component.names.begin())
                component.expert.assign(found->second);
        }
    });
    checkAllocation(component, status);
}

}

// The library is asked without the lock, because it asks the store itself.
void learnPhysicalChannels(const tDVHConfiguration& configuration, const tGUID& guid, tStatus2& status)
{
    std::optional<std::string> supplierClass;
    useEntry(guid, "getChannelSupplier", status, [&](tDevice& device) {
        if (!device.states.get<tKnownChannels>().experts) supplierClass = device.channels.supplier;
    });
    if (!supplierClass) return;

    tVector<tPhysicalChannelInfo> channels;
    if (!supplierClass->empty())
        if (const auto supplier = newInstanceOf<iPhysicalChannelSupplier>(*supplierClass, status))
            supplier->getPhysicalChannels(guid, channels, configuration, status);
    useEntry(guid, "setChannels", status, [&](tDevice& device) {
        auto& experts = device.states.get<tKnownChannels>().experts.emplace();
        for (const tPhysicalChannelInfo& channel : channels)
            experts.emplace(channel.name.units(), channel.expert.units());
    });
}

tVector<tComponentInfo> findComponents(const tDVHConfiguration& configuration, const tGUID& guid,
                                       const tVector<tCaseInsensitiveWString>& names, tStatus2& status)
{
    std::string mapperClass;
    useEntry(guid, "getChannelMapper", status, [&](tDevice& device) { mapperClass = device.channels.mapper; });
    const tComponentInfo child{guid, names};
    if (!checkAllocation(child, status)) return {};

    tVector<tComponentInfo> components;
    if (mapperClass.empty())
        components.append(child);
    else if (const auto mapper = newInstanceOf<iParentPhysicalChannelMapper>(mapperClass, status))
        mapper->mapToParentComponents(configuration, child, components, status);
    checkAllocation(components, status);

    for (tComponentInfo& component : components)
    {
        if (component.names.empty()) report(status, statuses::physicalChannelNotFound);
        if (component.expert.empty()) findExpert(configuration, component, status);
    }
    if (status.isError()) return {};
    return components;
}

}
