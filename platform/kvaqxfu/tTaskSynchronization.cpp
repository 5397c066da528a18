#include "kvaqxfu/tTaskSynchronization.h"

#include "kvaqxfu/tItemList.h"

using namespace nKVSYN100;

PLATFORM_CLASS_KEY(iMultiDeviceAttributeAccessor);
PLATFORM_CLASS_KEY(iSynchronizationStrategy);

namespace nKVEXL200
{

using tNode = tExpertTree::tNode;

void tTaskSynchronization::forget()
{
    _strategy.reset();
    _isChosen = false;
    _devices.clear();
}

// Fills _devices on its way.
bool tTaskSynchronization::hasSeveralChassis(tStatus2& status)
{
    if (status.isError() || _strategy) return !status.isError();
    const auto isChassis = [](const tNode& node) { return node.isRoot() && node.channels != 0; };
    if (std::ranges::count_if(_experts.nodes(), isChassis) < 2) return false;

    // One without timing has nothing to keep in step.
    _devices.clear();
    for (const tNode& node : _experts.nodes())
        if (auto* timing = isChassis(node) ? tExpertTree::interfaceOf<iTimingExpert>(node, status) : nullptr)
            _devices.append({node.device, node.name, node.expert.get(), timing});
    return checkAllocation(_devices, status) && _devices.size() > 1;
}

// The names that every chassis offers, in the order of the first one.
tVector<tNarrowString> tTaskSynchronization::namesOfferedByAll(tStatus2& status) const
{
    tVector<tNarrowString> common;
    for (const tSyncDevice& device : _devices)
    {
        tItemList<tNarrowString> offered;
        auto* offer = castTo<iSupportedSyncStrategies>(
            device.expert->queryExpertInterface(staticGetClass<iSupportedSyncStrategies>(), status));
        if (offer) offer->getSupportedSyncStrategies(offered, status);
        if (&device == _devices.begin())
            common = std::move(offered.items);
        else
            for (const tNarrowString* name = common.begin(); name != common.end();)
                name = std::ranges::count(offered.items, *name) ? name + 1 : common.erase(name);
    }
    if (!checkAllocation(common, status)) return {};
    return common;
}

std::unique_ptr<iSynchronizationStrategy> tTaskSynchronization::create(const tNarrowString& className, tStatus2& status)
{
    auto strategy = newInstanceOf<iSynchronizationStrategy>(className.units(), status);
    if (strategy) strategy->initialize(*this, status);
    return status.isError() ? nullptr : std::move(strategy);
}

// Until a strategy is chosen, any that is offered can tell where the attributes are.
iMultiDeviceAttributeAccessor* tTaskSynchronization::attributes(tStatus2& status)
{
    if (hasSeveralChassis(status) && !_strategy)
        if (const tVector<tNarrowString> names = namesOfferedByAll(status); !names.empty())
            _strategy = create(names.back(), status);
    return _strategy && !status.isError() ? _strategy->getAttributeAccessor() : nullptr;
}

iSynchronizationStrategy* tTaskSynchronization::choose(tStatus2& status)
{
    if (!std::exchange(_isChosen, false)) forget();
    if (!hasSeveralChassis(status)) return nullptr;
    for (const tNarrowString& name : namesOfferedByAll(status))
    {
        const bool isInUse = _strategy && _strategy->getClass(status).getName() == name.units();
        std::unique_ptr<iSynchronizationStrategy> fresh = isInUse ? nullptr : create(name, status);
        if (status.isError()) return nullptr;
        _isChosen = (isInUse ? _strategy : fresh)->isApplicable(status);
        if (_isChosen && fresh) _strategy = std::move(fresh);
        if (_isChosen || status.isError()) return chosen();
    }
    auto explanation = report(status, statuses::notSupported);
    for (const tSyncDevice& device : _devices) explanation.item(reportItem::deviceGUID, device.guid);
    return nullptr;
}

tAttributeVector tTaskSynchronization::getChannelAttributes(uint32_t id, tStatus2& status)
{
    tAttributeVector found;
    for (const tTaskChannels::tChannel* channel : _channels.ofUser())
        if (iAttribute* attribute = channel->expert->queryChannelAttributePtr(id, status)) found.append(attribute);
    if (!checkAllocation(found, status)) return {};
    return found;
}

// Later wishes take the place of earlier ones.
bool tTaskSynchronization::isSetOnTask(uint32_t id, const tSyncDevice& device) const
{
    bool isOfTask = false;
    for (const tTaskWish* wish : _wishes.all())
        if (wish->id == id && wish->kind == tAttributeScope::timing &&
            (wish->holder.empty() || wish->holder == device.name))
            isOfTask = wish->value && wish->holder.empty();
    return isOfTask;
}

auto tTaskSynchronization::findChannel(tWideView name, tStatus2& status) -> tChannelPlace
{
    const tTaskChannels::tChannel* channel = _channels.get(name, status);
    if (!channel) return {};
    const std::span<const tNode> nodes = _experts.nodes();
    const tNode* module = &nodes[channel->node];
    while (!module->isRoot() && !nodes[module->parent].isRoot()) module = &nodes[module->parent];
    const tGUID& chassis = module->isRoot() ? module->device : nodes[module->parent].device;

    const tSyncDevice* device = std::ranges::find(_devices, chassis, &tSyncDevice::guid);
    if (device == _devices.end()) report(status, statuses::channelOnNoTaskDevice);
    if (status.isError()) return {};
    return {static_cast<size_t>(device - _devices.begin()), module->name};
}

}
