// How a task gets its channels, from its user and from its experts.
#include "kvaqxfu/tTask.h"

#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvdvcu/tStorageSession.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVDVC100::tDVHConfiguration;

namespace nKVEXL200
{
namespace
{

using tChannel = tTaskChannels::tChannel;

// Digital channels have one usage for each type, and no attribute for it.
constexpr std::pair<int32_t, uint32_t> usageAttributes[] = {
    {values::channelType::analogInput, attributes::aiUsageType},
    {values::channelType::analogOutput, attributes::aoUsageType},
    {values::channelType::counterInput, attributes::ciUsageType},
    {values::channelType::counterOutput, attributes::coUsageType}};

// The attribute that tells the use of a channel of this type. 0 for a digital one, which has a single use.
uint32_t usageAttributeOf(int32_t type)
{
    for (const auto& [itsType, id] : usageAttributes)
        if (itsType == type) return id;
    return 0;
}

// Writes a list of physical channels out, each with the name that the options give it.
tVector<tLocalChannelSpecification> specify(tWideView list, const tChannelOptions& options, tStatus2& status)
{
    const tVector<tCaseInsensitiveWString> names = nKVTAI100::parseColonSyntaxStringToVectorW(list, status);
    if (names.empty()) report(status, statuses::noChannels);
    tVector<tLocalChannelSpecification> wanted;
    for (const tCaseInsensitiveWString& name : names)
    {
        tCaseInsensitiveWString device, physical;
        nKVTAI100::parseNameToComponentsW(name, device, physical, status);
        const bool joins = options.asOneChannel && !wanted.empty();
        if (device.empty() || physical.empty()) report(status, statuses::channelNameMalformed);
        if (joins && device != wanted.back().endpointDevice) report(status, statuses::channelNotOnDevice);
        if (!joins && !status.isError() && !wanted.append({name, device})) report(status, statuses::outOfMemory);
        addChannelNameToStatusDescription(name, status);
        if (status.isError()) return {};
        wanted.back().physicalChannelNames.append(physical);
    }
    for (size_t i = 0; i < wanted.size() && !options.name.empty(); ++i)
        wanted[i].name = wanted.size() == 1 ? tCaseInsensitiveWString(options.name)
                                            : nKVTAI100::numberedName(options.name, static_cast<uint32_t>(i));
    checkAllocation(wanted, status);
    return wanted;
}

}

void tTask::withConfiguration(tStatus2& status, const std::function<void(const tDVHConfiguration&)>& work)
{
    tCaseInsensitiveWString host;
    getHostName(host, status);
    nKVDVC100::withConfigurationOf(host, status, work);
}

uint64_t tTask::storeRevision(tStatus2& status)
{
    tCaseInsensitiveWString host;
    getHostName(host, status);
    return status.isError() ? 0 : nKVRSC100::getStoreRevision(host);
}

bool tTask::hasStoreChanged(tStatus2& status)
{
    const uint64_t revision = storeRevision(status);
    return !status.isError() && revision != _storeRevision;
}

void tTask::prepareForChange(tStatus2& status)
{
    if (isRunning()) report(status, statuses::attributeReadOnly);
    unreserve(status);
    if (!status.isError()) _verified = false;
}

void tTask::createChannels(tWideView physicalChannels, const tChannelOptions& options, tStatus2& status)
{
    const tVector<tLocalChannelSpecification> wanted = specify(physicalChannels, options, status);
    const bool wasVerified = _verified;
    prepareForChange(status);
    if (status.isError()) return;
    _synchronization.reset();
    provideExperts(tExpertUse::asked, status);
    // What was set for the whole task before has to reach the new ones too.
    if (!_wishes.all().empty()) _expertUse = tExpertUse::asked;
    const size_t countBefore = channels().size();
    withConfiguration(status, [&](const tDVHConfiguration& configuration) {
        for (size_t i = 0; i < wanted.size() && !status.isError(); ++i)
            _channels.create(wanted[i], {}, configuration, status);
    });
    // An expert that asked for an attribute meanwhile has got a strategy for the chassis up to then.
    _synchronization.forget();
    if (!status.isError()) _completeExperts(status);
    for (size_t i = countBefore; i < channels().size(); ++i) applyOptions(*channels()[i], options, status);
    if (!status.isError()) return;
    while (channels().size() > countBefore)
    {
        _wishes.forget({tAttributeScope::oneChannel, channels().back()->name});
        _channels.remove(*channels().back(), status);
    }
    startOver(wasVerified);
}

void tTask::applyOptions(const tChannel& channel, const tChannelOptions& options, tStatus2& status)
{
    const tAttributeScope scope{tAttributeScope::oneChannel, channel.name};
    if (options.type != 0) setAttribute(scope, attributes::channelType, options.type, status);
    if (options.usage == 0 || status.isError()) return;
    const auto* type =
        castTo<tAttribute<int32_t>>(channel.expert->queryChannelAttributePtr(attributes::channelType, status));
    if (const uint32_t id = type ? usageAttributeOf(type->currentValue) : 0)
        setAttribute(scope, id, options.usage, status);
}

iChannelExpert* tTask::getChannelExpert(const tCaseInsensitiveWString& name, tStatus2& status)
{
    const tChannel* channel = checkAllocation(name, status) ? _channels.find(name) : nullptr;
    return channel ? channel->expert : nullptr;
}

bool tTask::hasChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    return getChannelExpert(name, status) != nullptr;
}

void tTask::createChannel(const tLocalChannelSpecification& wanted, const tCaseInsensitiveWString& owner,
                          tStatus2& status)
{
    if (checkAllocation(owner, status) && owner.empty()) report(status, statuses::channelNameNeeded);
    prepareForChange(status);
    tChannel* channel = nullptr;
    withConfiguration(status, [&](const tDVHConfiguration& configuration) {
        channel = _channels.create(wanted, owner, configuration, status);
    });
    if (!channel) return;
    // Nobody sets such a channel up, so it mustn't be held against those of the user.
    iAttribute* isChecked = channel->expert->queryChannelAttributePtr(attributes::takesPartInChannelChecks, status);
    if (auto* flag = castTo<tAttribute<uint32_t>>(isChecked)) flag->set(attributeState::setByExpert, 0, status);
    if (status.isError()) _channels.remove(*channel, status);
}

void tTask::addChannelOwner(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner, tStatus2& status)
{
    tChannel* channel = _channels.get(name, status);
    // A channel of the user stays, whoever else wants it.
    if (!channel || channel->owners.empty() || std::ranges::count(channel->owners, owner) != 0) return;
    tCaseInsensitiveWString copy = owner;
    if (checkAllocation(copy, status) && !channel->owners.tryAppend(std::move(copy)))
        report(status, statuses::outOfMemory);
}

void tTask::removeChannel(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner, tStatus2& status)
{
    tChannel* channel = _channels.get(name, status);
    if (!channel) return;
    const tCaseInsensitiveWString* found = std::ranges::find(channel->owners, owner);
    if (found == channel->owners.end()) return;
    prepareForChange(status);
    if (status.isError()) return;
    channel->owners.erase(found);
    if (channel->owners.empty()) _channels.remove(*channel, status);
}

}
