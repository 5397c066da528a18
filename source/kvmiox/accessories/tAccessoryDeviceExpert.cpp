/*
 * Hangs an accessory's links below the channels of the parent expert, and sends up what it doesn't
 * answer itself. The task and the parent must be set before `createChannel`, which otherwise
 * reports a missing object. An attribute asked of a link without a channel name is looked up in
 * the link first and then above. Questions with a channel name, and those about the device, go
 * straight to the parent.
 */
#include "kvmiox/accessories/tAccessoryDeviceExpert.h"

using namespace nKVEXL200;

namespace nKVMEX100
{

iAttribute* tAccessoryChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel,
                                                              tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tAccessoryChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    iAttribute* own = status.isError() ? nullptr : _queryOwnAttribute(id, status);
    // An error from the link's own lookup must end the search, or an answer from above would hide
    // it.
    if (status.isError()) return nullptr;
    return own || !_parent ? own : _parent->queryChannelAttributePtr(id, status);
}

void tAccessoryChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    if (_parent && !status.isError()) _parent->exportChannelAttributes(out, status);
}

void tAccessoryDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    _task = &task;
    _configuration = std::move(configuration);
}

void tAccessoryDeviceExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (status.isError()) return;
    _parent = &parent;
    auto* caps = castTo<iCapsProvider>(parent.queryExpertInterface(staticGetClass<iCapsProvider>(), status), status);
    // The parent stays set even when it offers no caps. The module and connector then keep their
    // values, which may be null.
    if (!caps) return;
    // A module that is already known is kept, but the connector is taken anew from each parent.
    if (!_module) _module = caps->getProductDescriptor(status);
    _connector = caps->getCapabilityRecord(status);
}

iChannelExpert* tAccessoryDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                      const tPhysicalChannelConfigurationItr& place, tStatus2& status)
{
    if (!_task || !_parent) report(status, statuses::missingObject);
    // The link above is made first, because the new link receives it in `initialize`.
    iChannelExpert* above = createParentChannel(_parent, name, place, status);
    if (status.isError()) return nullptr;

    auto channel = _newChannel(place.getPhysicalChannelConfigurationRef(), status);
    // After an error there may be no link to initialize.
    if (!status.isError()) channel->initialize(name, *_task, above, status);
    return keepChannel(_channels, std::move(channel), _parent, name, status);
}

void tAccessoryDeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (status.isError()) return;
    // Held here, the link lasts until the parent has disabled its own channel.
    const auto leaving = takeChannel(_channels, name);
    if (_parent) _parent->disableChannel(name, status);
}

void tAccessoryDeviceExpert::exportDeviceAttributes(iObjectWriter& out, tStatus2& status)
{
    if (_parent && !status.isError()) _parent->exportDeviceAttributes(out, status);
}

void tAccessoryDeviceExpert::compile(tStatus2& status)
{
    // After the first error the remaining links are not compiled.
    for (const auto& channel : _channels)
        if (!status.isError()) channel->compile(status);
}

iAttribute* tAccessoryDeviceExpert::queryDeviceAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel,
                                                            tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryDeviceAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tAccessoryDeviceExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryDeviceAttributePtr(id, status) : nullptr;
}

}
