#include "kvaqxfu/tTaskChannels.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvdiagu/tStatus2Description.h"
#include "kvdvcu/channelDirectory.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "numbers/values.h"

using namespace nKVDVC100;

namespace nKVEXL200
{
namespace
{

// Everything but infinity and what isn't a number.
constexpr tContinuousRangeFlyweight<double> anyVoltage{std::numeric_limits<double>::lowest(),
                                                       std::numeric_limits<double>::max()};

}

tAttribute<double>* tTaskChannels::tChannel::sensorOffset(tStatus2& status) const
{
    // The usages that measure a bridge, which has a voltage without any load.
    constexpr int32_t bridges[] = {values::usageTypeAI::strainGage, 10323, 15899, 15902, 15905, 15908};
    const auto* usage = castTo<tAttribute<int32_t>>(expert->queryChannelAttributePtr(attributes::aiUsageType, status));
    if (!usage) return nullptr;
    if (usage->userDesiredValue == values::usageTypeAI::thermocouple) return &leadOffset;
    return std::ranges::count(bridges, usage->userDesiredValue) != 0 ? &initialBridgeVoltage : nullptr;
}

tTaskChannels::tChannel* tTaskChannels::create(const tLocalChannelSpecification& wanted, tWideView owner,
                                               const tDVHConfiguration& configuration, tStatus2& status)
{
    if (!checkAllocation(wanted, status) || !checkAllocation(owner, status)) return nullptr;
    if (find(wanted.name)) report(status, statuses::channelNamedTwice);
    std::unique_ptr<tTaskChannels::tChannel> made = takeNew(new tTaskChannels::tChannel, status);
    if (!status.isError())
    {
        static_cast<tLocalChannelSpecification&>(*made) = wanted;
        for (tAttribute<double>* offset : {&made->leadOffset, &made->initialBridgeVoltage})
        {
            offset->range = tRangeFactory::getRangeInstancePtr(anyVoltage, status);
            offset->flyweight = &anyVoltage;
        }
        if (!owner.empty()) made->owners.append(tCaseInsensitiveWString(owner));
        if (checkAllocation(*made, status) && checkAllocation(made->owners, status))
            createExperts(*made, configuration, status);
    }
    if (status.isError())
    {
        addChannelNameToStatusDescription(wanted.name, status);
        return nullptr;
    }

    tTaskChannels::tChannel* channel = made.get();
    // The experts may have made channels meanwhile, so the place is looked for only now.
    const ptrdiff_t place = placeOf(channel->name) - _byName.begin();
    if (_byName.tryAppend(nullptr))
    {
        _byName.back() = std::move(made);
        std::rotate(_byName.begin() + place, _byName.end() - 1, _byName.end());
        if (!owner.empty() || _ofUser.tryAppend(channel)) return channel;
    }
    report(status, statuses::outOfMemory);
    remove(*channel, status);
    return nullptr;
}

void tTaskChannels::createExperts(tTaskChannels::tChannel& channel, const tDVHConfiguration& configuration,
                                  tStatus2& status)
{
    const tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
    const tGUID endpoint = devices.getDeviceGuidByDeviceIdentifier(channel.endpointDevice, status);
    tVector<tComponentInfo> components = findComponents(configuration, endpoint, channel.physicalChannelNames, status);
    channel.node = _experts.findOrAdd(components, configuration, status);

    // A module's own connector has the module's GUID too.
    const tComponentInfo* named = std::ranges::find(components, endpoint, &tComponentInfo::guid);
    if (named == components.end()) report(status, statuses::physicalChannelNotFound);
    tVector<tPhysicalChannelConfiguration> chain;
    for (tComponentInfo& component : components)
    {
        tPhysicalChannelConfiguration link{component.guid, std::move(component.names)};
        if (&component == named) link.endpointDevice = devices.getDeviceIdentifier(endpoint, status);
        chain.append(std::move(link));
    }
    if (!checkAllocation(chain, status)) return;

    iDeviceExpert& lowest = *_experts.nodes()[channel.node].expert;
    channel.expert = lowest.createChannel(channel.name, tPhysicalChannelConfigurationItr(chain), status);
    if (!channel.expert) report(status, statuses::missingObject);
    if (!status.isError()) _experts.countChannel(channel.node, +1);
}

void tTaskChannels::createExperts(const tDVHConfiguration& configuration, tStatus2& status)
{
    for (tTaskChannels::tChannel* channel : _ofUser)
    {
        if (status.isError()) return;
        createExperts(*channel, configuration, status);
        addChannelNameToStatusDescription(channel->name, status);
    }
}

void tTaskChannels::remove(tTaskChannels::tChannel& channel, tStatus2& status)
{
    // Off the lists first: its experts give back the channels that they own as they end.
    std::unique_ptr<tTaskChannels::tChannel> removed;
    if (find(channel.name) == &channel)
    {
        const auto index = static_cast<size_t>(placeOf(channel.name) - _byName.begin());
        removed = std::move(_byName[index]);
        _byName.erase(&_byName[index]);
    }
    if (tTaskChannels::tChannel** listed = std::ranges::find(_ofUser, &channel); listed != _ofUser.end())
        _ofUser.erase(listed);
    if (!channel.expert) return;
    _experts.countChannel(channel.node, -1);
    iDeviceExpert& lowest = *_experts.nodes()[channel.node].expert;
    withOwnStatus(status, [&](tStatus2& own) { lowest.disableChannel(channel.name, own); });
}

void tTaskChannels::forgetExperts()
{
    for (tTaskChannels::tChannel* channel : _ofUser)
    {
        channel->expert = nullptr;
        for (tAttribute<double>* offset : {&channel->leadOffset, &channel->initialBridgeVoltage})
            withDroppedStatus([&](tStatus2& dropped) { offset->resetToDefault(dropped); });
    }
    // Channels of experts go with them, so that their owners find nothing here to give back.
    for (size_t i = _byName.size(); i-- > 0;)
        if (!_byName[i]->owners.empty()) _byName.erase(&_byName[i]);
}

const std::unique_ptr<tTaskChannels::tChannel>* tTaskChannels::placeOf(tWideView name) const
{
    return std::partition_point(
        _byName.begin(), _byName.end(), [&](const std::unique_ptr<tTaskChannels::tChannel>& channel) {
            return nKVAQXS100::tLocaleConsideringWideStringComparitor::compare(channel->name.units(), name.units()) < 0;
        });
}

tTaskChannels::tChannel* tTaskChannels::find(tWideView name) const
{
    const std::unique_ptr<tTaskChannels::tChannel>* place = placeOf(name);
    return place != _byName.end() && (*place)->name == name ? place->get() : nullptr;
}

tTaskChannels::tChannel* tTaskChannels::get(tWideView name, tStatus2& status) const
{
    if (!checkAllocation(name, status)) return nullptr;
    tTaskChannels::tChannel* channel = find(name);
    if (!channel) report(status, statuses::channelNotInTask).item(reportItem::channelName, name);
    return channel;
}

void addChannelNameToStatusDescription(tWideView channel, tStatus2& status)
{
    const nKVDIAG100::tStatus2Description* description = status.description();
    if (!status.isError() || (description && description->findMatchingUsageType(reportItem::channelName))) return;
    nKVDIAG100::tReport explanation(&status);
    if (description) explanation.newline();
    explanation.item(reportItem::channelName, channel);
}

}
