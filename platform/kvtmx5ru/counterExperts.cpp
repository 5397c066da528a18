#include "kvtmx5ru/counterExperts.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvdvcu/storeObjects.h"
#include "kvfwku/parameterBlocks.h"
#include "kvrte2u/tTerminalUtilities.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"
#include "numbers/values.h"

#include <cmath>

using namespace nKVEXL200;
using namespace nKVTMX5R100;

namespace nKVSYN100
{
PLATFORM_CLASS_KEY(iTaskDoneAccessor);
static const tAbstractRegistration<iTaskDoneAccessor> registration{"nKVSYN100::iTaskDoneAccessor"};
}

namespace nKVTMX5R100
{
PLATFORM_CLASS_KEY(tCounterSettings);
static const tRegistration<tCounterSettings> registration{"nKVTMX5R100::tCounterSettings"};
}

namespace nKVTMX5X100
{

PLATFORM_CLASS_KEY(tCounterTimingExpert);
PLATFORM_CLASS_KEY(tCounterDeviceExpert);

namespace
{

using namespace attributes;
using tText = tCaseInsensitiveWString;

// The channels of the chip, by the number of their counter.
constexpr tWideView physicalNames[] = {u"_ctr0", u"_ctr1", u"_ctr2", u"_ctr3",    u"_ctr4",
                                       u"_ctr5", u"_ctr6", u"_ctr7", u"_freqout", u"_freqout1"};

}

// Makes the route's specifier if there is none yet, and gives the terminal that the user has named its device.
bool tCounterRoute::prepare(const tCounterChip& chip, tAttribute<tText>& named, tStatus2& status)
{
    tText full;
    if (const auto terminals = nKVRTE220::tTerminalUtilitiesFactory::createTerminalUtilities(*chip.task, status))
        terminals->qualifyTerminalName(named.userDesiredValue, chip.device, full, status);
    named.setValueIfChanged(full, status);
    if (_specifier || status.isError()) return !status.isError();
    _specifier = takeNew(new nKVRTE220::tRouteSpecifier(*chip.task, status), status);
    if (_specifier) _specifier->setDefaultDevice(chip.device, status);
    return !status.isError();
}

void tCounterRoute::leadIn(const tCounterChip& chip, tAttribute<tText>& source, bool inverted,
                           std::span<const tText> inputs, tStatus2& status)
{
    if (!prepare(chip, source, status)) return;
    _specifier->attachAttributeToSource(static_cast<int32_t>(source.getID()), status);
    _specifier->setSource(source.currentValue, status);
    _specifier->setDestinations(inputs, status);
    _specifier->setSignalModifiers(inverted ? signalModifier::inverted : 0, status);
    _specifier->compile(status);
}

void tCounterRoute::leadOut(const tCounterChip& chip, tWideView output, tAttribute<tText>& destination,
                            tStatus2& status)
{
    if (!prepare(chip, destination, status)) return;
    _specifier->attachAttributeToSource(static_cast<int32_t>(destination.getID()), status);
    _specifier->setSource(output, status);
    _specifier->setDestinations({&destination.currentValue, 1}, status);
    _specifier->setSignalModifiers(0, status);
    _specifier->compile(status);
}

void tCounterRoute::release(tStatus2& status)
{
    if (_specifier) _specifier->release(status);
}

void tCounterRoute::addCommitControlOperations(tOperations& list, tStatus2& status) const
{
    if (_specifier && _specifier->expectsCommitControlOperation(status))
        list.add(_specifier->getCommitControlOperation(status), status);
}

void tCounterRoute::addUncommitControlOperations(tOperations& list, tStatus2& status) const
{
    if (_specifier && _specifier->expectsUncommitControlOperation(status))
        list.add(_specifier->getUncommitControlOperation(status), status);
}

tCounterTimingExpert::tCounterTimingExpert() : tContainerlessTimingExpert({}) {}

void tCounterTimingExpert::initialize(const tCounterChip& chip, const tCounterChannels& channels, tStatus2& status)
{
    if (status.isError()) return;
    _chip = &chip;
    _channels = &channels;
    _table.add<int32_t>(*chip.task,
                        {sampleTimingType, acquisitionType, sampleClockActiveEdge, startTriggerType,
                         startTriggerDigitalEdge, armStartTriggerType, armStartTriggerDigitalEdge, pauseTriggerType,
                         pauseTriggerDigitalLevel},
                        status);
    _table.add<uint64_t>(*chip.task, {samplesPerChannel}, status);
    // The clock always comes from outside, so its rate is only kept for the user.
    _table.add<double>(*chip.task, {sampleClockRate}, status);
    _table.add<tText>(*chip.task,
                      {sampleClockSource, startTriggerDigitalSource, armStartTriggerDigitalSource,
                       pauseTriggerDigitalSource, sampleClockTerminal, startTriggerTerminal, armStartTriggerTerminal},
                      status);
    chip.counterValues->initializeTimingAttributes(*chip.caps, *this, status);
}

tCounterChannelExpert* tCounterTimingExpert::_findFirstChannel() const
{
    return _channels && !_channels->empty() ? _channels->front().get() : nullptr;
}

void tCounterTimingExpert::chooseTiming(tStatus2& status)
{
    namespace type = values::sampleTimingType;
    const auto isOn = [&](uint32_t triggerID) { return enumeration(triggerID) != values::triggerType::none; };
    const int32_t wanted = enumeration(sampleTimingType);
    _timing = {.pace = wanted == type::onDemand      ? counterPace::onDemand
                       : wanted == type::sampleClock ? counterPace::byClock
                                                     : counterPace::bySignal,
               .waitsForArm = isOn(armStartTriggerType),
               .waitsForStart = isOn(startTriggerType),
               .canPause = isOn(pauseTriggerType)};
    if (wanted == type::onDemand) return;

    if (wanted == type::sampleClock && _table.at<tText>(sampleClockSource).userDesiredValue.empty())
        report(status, statuses::sampleClockSourceUnresolved).attribute(reportItem::attributeID, sampleClockSource);
    if (enumeration(acquisitionType) != values::acquisitionType::finite) return;
    _timing.samples = _table.at<uint64_t>(samplesPerChannel).currentValue;
    if (_timing.samples == 0)
        report(status, statuses::valueOutOfRange).continuousRangeError<uint64_t>(samplesPerChannel, 0, 1, UINT64_MAX);
}

void tCounterTimingExpert::leadToCounters(tCounterRoute& route, bool isUsed, uint32_t sourceID, bool inverted,
                                          const char* terminal, tStatus2& status)
{
    if (!isUsed) return route.release(status);
    tVector<tText> inputs;
    for (const auto& channel : *_channels) inputs.append(channel->getTerminal(terminal, status));
    if (checkAllocation(inputs, status)) route.leadIn(*_chip, _table.at<tText>(sourceID), inverted, inputs, status);
}

// The signals for all counters come by four routes: the clock, the arm-start trigger, the start trigger and the pause
// trigger.
void tCounterTimingExpert::compile(tStatus2& status)
{
    const tCounterChannelExpert* first = _findFirstChannel();
    if (!first) report(status, statuses::noChannels);
    if (status.isError()) return;
    chooseTiming(status);

    const auto onEdge = [&](tCounterRoute& route, bool isUsed, uint32_t sourceID, uint32_t edgeID, uint32_t terminalID,
                            const char* terminal) {
        leadToCounters(route, isUsed, sourceID, enumeration(edgeID) == values::edge::falling, terminal, status);
        _table.at<tText>(terminalID).setValueIfChanged(first->getTerminal(terminal, status), status);
    };
    onEdge(_routes[0], _timing.pace == counterPace::byClock, sampleClockSource, sampleClockActiveEdge,
           sampleClockTerminal, counterTerminal::clock);
    onEdge(_routes[1], enumeration(armStartTriggerType) == values::triggerType::digitalEdge,
           armStartTriggerDigitalSource, armStartTriggerDigitalEdge, armStartTriggerTerminal, counterTerminal::arm);
    onEdge(_routes[2], enumeration(startTriggerType) == values::triggerType::digitalEdge, startTriggerDigitalSource,
           startTriggerDigitalEdge, startTriggerTerminal, counterTerminal::start);
    leadToCounters(_routes[3], _timing.canPause, pauseTriggerDigitalSource,
                   enumeration(pauseTriggerDigitalLevel) == values::level::high, counterTerminal::run, status);
}

void tCounterTimingExpert::addCommitControlOperations(tOperations& list, tStatus2& status)
{
    for (const tCounterRoute& route : _routes) route.addCommitControlOperations(list, status);
}

void tCounterTimingExpert::addStartControlOperations(tOperations& list, tStatus2& status)
{
    for (const auto& channel : *_channels)
        if (!status.isError()) list.add({channel->getPrimitiveID(), controls::supervisor::start}, status);
}

void tCounterTimingExpert::addStopControlOperations(tOperations& list, tStatus2& status)
{
    for (const auto& channel : *_channels)
        if (!status.isError()) list.add({channel->getPrimitiveID(), controls::supervisor::stop}, status);
}

void tCounterTimingExpert::addUncommitControlOperations(tOperations& list, tStatus2& status)
{
    for (size_t i = _routes.size(); i-- > 0;) _routes[i].addUncommitControlOperations(list, status);
}

void* tCounterDeviceExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iDeviceExpert, iControlProviderExpert, iTerminalProviderExpert, iTaskDoneAccessor>(this, key);
}

bool tCounterDeviceExpert::_isReady(tStatus2& status) const
{
    if (!_timing) report(status, statuses::internalFault);
    return !status.isError();
}

void tCounterDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (_chip.task) report(status, statuses::internalFault);
    if (status.isError()) return;
    const tProduct product = describeProduct();
    _chip.task = &task;
    _chip.caps = product.caps;
    if (!product.caps) report(status, statuses::missingObject);
    report(status, configuration.getGUID(_chip.device));
    _chip.counterValues = newInstanceOf<iCounterRVIInitializer>(product.counterInitializer, status);
    _chip.frequencyOutputValues = newInstanceOf<iFREQOUTRVIInitializer>(product.frequencyOutputInitializer, status);
    if (status.isError()) return;

    _chip.counterValues->initializeDeviceAttributes(nullptr, *this, status);
    std::unique_ptr<tCounterTimingExpert> timing = allocateTimingExpert(status);
    if (timing) timing->initialize(_chip, _channels, status);
    if (!status.isError()) _timing = std::move(timing);
}

std::unique_ptr<tCounterTimingExpert> tCounterDeviceExpert::allocateTimingExpert(tStatus2& status)
{
    return status.isError() ? nullptr : takeNew(new tCounterTimingExpert, status);
}

std::unique_ptr<tCounterChannelExpert> tCounterDeviceExpert::allocateChannelExpert(
    const tCounterChannelExpert::tParameters& parameters, tStatus2& status)
{
    return status.isError() ? nullptr : takeNew(new tCounterChannelExpert(parameters), status);
}

tObject* tCounterDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTimingExpert>()) return _timing.get();
    const bool isOwn = wanted == staticGetClass<iControlProviderExpert>() ||
                       wanted == staticGetClass<iTerminalProviderExpert>() ||
                       wanted == staticGetClass<iTaskDoneAccessor>();
    return isOwn ? this : nullptr;
}

void tCounterDeviceExpert::setParentExpert(iDeviceExpert&, tStatus2& status)
{
    report(status, statuses::notSupported);
}

void tCounterDeviceExpert::addChildExpert(iDeviceExpert& child, tStatus2& status)
{
    if (!status.isError() && !_children.tryAppend(&child)) report(status, statuses::outOfMemory);
}

iChannelExpert* tCounterDeviceExpert::createChannel(const tText& name, const tPhysicalChannelConfigurationItr& place,
                                                    tStatus2& status)
{
    const tVector<tText>& names = place.getPhysicalChannelConfigurationRef().getPhysicalChannelNameVtrRef();
    const tWideView* known =
        names.size() == 1 ? std::ranges::find(physicalNames, names.front().view()) : std::end(physicalNames);
    if (known == std::end(physicalNames)) report(status, statuses::physicalChannelNotFound);
    const auto counter = static_cast<uint32_t>(known - physicalNames);
    if (std::ranges::any_of(_channels, [&](const auto& channel) { return channel->getCounter() == counter; }))
        report(status, statuses::physicalChannelUsedTwice);
    if (!_isReady(status)) return nullptr;

    std::unique_ptr<tCounterChannelExpert> owned = allocateChannelExpert({_chip, counter}, status);
    tCounterChannelExpert* channel = owned.get();
    if (!channel) return nullptr;
    channel->initialize(name, *_chip.task, nullptr, status);
    if (channel->isFrequencyOutput())
    {
        const tFREQOUTTimingParameters parameters{_chip.caps};
        _chip.frequencyOutputValues->initializeTimingAttributes(&parameters, *_timing, status);
    }
    if (!status.isError() && !_channels.tryAppend(std::move(owned))) report(status, statuses::outOfMemory);
    return status.isError() ? nullptr : channel;
}

void tCounterDeviceExpert::disableChannel(const tText& name, tStatus2& status)
{
    if (!checkAllocation(name, status)) return;
    const auto* found =
        std::ranges::find_if(_channels, [&](const auto& channel) { return channel->getName() == name; });
    if (found != _channels.end()) _channels.erase(found);
}

void tCounterDeviceExpert::analyzeTiming(tStatus2& status)
{
    if (!_isReady(status)) return;
    for (iDeviceExpert* child : _children) child->analyzeTiming(status);
    _timing->analyzeTiming(status);
}

// The timing comes first, since each counter's record contains it.
void tCounterDeviceExpert::compile(tStatus2& status)
{
    if (!_isReady(status)) return;
    _timing->compile(status);
    for (const auto& channel : _channels) channel->compile(_timing->getTiming(), status);
}

void tCounterDeviceExpert::addCommitControlOperations(tOperations& list, tStatus2& status)
{
    if (!_isReady(status)) return;
    _timing->addCommitControlOperations(list, status);
    for (const auto& channel : _channels) channel->addCommitControlOperations(list, status);
}

void tCounterDeviceExpert::addStartControlOperations(tOperations& list, tStatus2& status)
{
    if (_isReady(status)) _timing->addStartControlOperations(list, status);
}

void tCounterDeviceExpert::addStopControlOperations(tOperations& list, tStatus2& status)
{
    if (_isReady(status)) _timing->addStopControlOperations(list, status);
}

void tCounterDeviceExpert::addUncommitControlOperations(tOperations& list, tStatus2& status)
{
    if (!_isReady(status)) return;
    for (size_t i = _channels.size(); i-- > 0;) _channels[i]->addUncommitControlOperations(list, status);
    _timing->addUncommitControlOperations(list, status);
}

void tCounterDeviceExpert::addTerminals(iItemAdder<const nKVEXS200::tTerminal*>& terminals, bool& handled,
                                        tStatus2& status)
{
    if (status.isError()) return;
    handled = true;
    for (const auto& channel : _channels)
        if (channel->isInput()) terminals.add(&channel->getStreamTerminal(), status);
}

void tCounterDeviceExpert::waitUntilDone(double timeoutSeconds, tStatus2& status)
{
    const double milliseconds = timeoutSeconds == -1 ? UINT32_MAX : std::ceil(timeoutSeconds * 1000);
    if (!(milliseconds >= 0 && milliseconds <= UINT32_MAX))
        report(status, statuses::invalidTimeout).item(reportItem::timeout, timeoutSeconds);
    if (!_isReady(status)) return;
    if (!_chip.task->isRuntimeAvailable(status)) report(status, statuses::notAvailableWhileStopped);
    for (const auto& channel : _channels)
    {
        nKVRTL100::tFixedSizeControlParameterBlock question(sizeof(uint32_t), status), answer(sizeof(uint32_t), status);
        if (status.isError()) return;
        question.writeU32(static_cast<uint32_t>(milliseconds), status);
        _chip.task->queryControlOperation({channel->getPrimitiveID(), waitUntilCounterIsDone}, &question, &answer,
                                          status);
        if (answer.readU32(status) == 0)
            report(status, statuses::sampleMissing).item(reportItem::timeout, timeoutSeconds);
    }
}

}
