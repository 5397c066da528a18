#include "kvdgxu/tDigDeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvdgru/digitalStreams.h"
#include "kvdgxu/tDigChannelExpert.h"

using namespace nKVEXL200;

namespace nKVDGX100
{

PLATFORM_CLASS_KEY(tDigDeviceExpert);

void tDigDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (_parts.task) report(status, statuses::internalFault);
    if (status.isError()) return;
    _initialize(task, std::move(configuration), status);
    _isInitialized = !status.isError();
}

bool tDigDeviceExpert::_isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, statuses::missingObject);
    return !status.isError();
}

void tDigDeviceExpert::_initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    _parts.task = &task;
    _parts.capabilities = _createDeviceCapabilities(status);
    if (!status.isError()) _parts.capabilities->initialize(task, std::move(configuration), status);
    if (!status.isError()) _parts.lineTree = _createLineTree(status);
    if (!status.isError()) _parts.lineTree->initialize(*_parts.capabilities, status);
    if (!status.isError()) _parts.tristateHelper = takeNew(new tTristateHelper(task), status);
    if (!status.isError()) _parts.collector = takeNew(new iDigControlProviderExpert, status);
    if (!status.isError()) _parts.channelGroup = _createChannelGroup(status);
    if (!status.isError()) _parts.channelGroup->initialize(_parts, status);
    if (!status.isError()) _immediateBuilder = _createImmedSettingsBuilder(status);
    if (!status.isError()) _immediateBuilder->initialize(_parts, nKVDGR100::kImmedDigPrimName, status);
    _useStreamBuilder(createOnDemandStreamBuilder(status), status);
}

void tDigDeviceExpert::addChildExpert(iDeviceExpert& child, tStatus2& status)
{
    if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory);
}

iChannelExpert* tDigDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                const tPhysicalChannelConfigurationItr& place, tStatus2& status)
{
    std::unique_ptr<tDigChannelExpert> made = _isReady(status) ? _createChannelExpert(status) : nullptr;
    tDigChannelExpert* channel = made.get();
    if (!channel) return nullptr;
    channel->initialize(_parts, name, place.getPhysicalChannelConfigurationRef().getPhysicalChannelNameVtrRef(),
                        status);
    _parts.channelGroup->add(std::move(made), status);
    return status.isError() ? nullptr : channel;
}

void tDigDeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (_isReady(status) && checkAllocation(name, status)) _parts.channelGroup->remove(name);
}

void tDigDeviceExpert::analyzeChannels(tStatus2& status)
{
    if (_isReady(status)) _analyzeChannels(status);
}

void tDigDeviceExpert::analyzeTiming(tStatus2& status)
{
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
}

void tDigDeviceExpert::compile(tStatus2& status)
{
    if (!_isReady(status)) return;
    _removeUnusedSubdevices(status);
    _compile(status);
}

void tDigDeviceExpert::_compile(tStatus2& status)
{
    _compileChannels(nullptr, status);
    if (status.isError()) return;
    _parts.channelGroup->setCoercedAndMarkVerified(status);
    _immediateBuilder->compile(status);
    _streamBuilder->compile(status);
}

tObject* tDigDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iControlProviderExpert>() || wanted == staticGetClass<iDigControlProviderExpert>())
        return _parts.collector.get();
    if (wanted == staticGetClass<nKVEXS200::iTerminalProviderExpert>()) return _streamBuilder.get();
    const bool isSelf = wanted == staticGetClass<iDeviceExpert>() || wanted == staticGetClass<iDeviceExpertAccessor>();
    return isSelf ? this : nullptr;
}

std::unique_ptr<tDigChannelExpert> tDigDeviceExpert::_createChannelExpert(tStatus2& status)
{
    return takeNew(new tDigChannelExpert, status);
}

std::unique_ptr<tLineTree> tDigDeviceExpert::_createLineTree(tStatus2& status)
{
    return takeNew(new tLineTree, status);
}

std::unique_ptr<tChannelGroup> tDigDeviceExpert::_createChannelGroup(tStatus2& status)
{
    return takeNew(new tChannelGroup, status);
}

void tDigDeviceExpert::_removeUnusedSubdevices(tStatus2& status)
{
    if (status.isError()) return;
    for (const auto& port : _parts.lineTree->subdevices())
        if (port->lineMask == 0) _immediateBuilder->removeSubdevice(*port, status);
    if (!status.isError()) _parts.lineTree->removeUnusedSubdevices();
}

void tDigDeviceExpert::_compileChannels(iControlProviderExpert* provider, tStatus2& status)
{
    _parts.collector->clear(status);
    if (provider) _parts.collector->registerProvider(*provider, tNesting::inner, tNesting::inner, status);
    _parts.channelGroup->compile(status);
}

void tDigDeviceExpert::_useStreamBuilder(std::unique_ptr<iDigStreamBuilder> builder, tStatus2& status)
{
    if (!builder) report(status, statuses::missingObject);
    if (status.isError()) return;
    builder->initialize(_parts, status);
    if (!status.isError()) _streamBuilder = std::move(builder);
}

}
