/*
 * Runs the digital channels of a module in a slot, each built on a channel that the parent, the
 * chassis's expert, creates for the same lines. setParentExpert has to come first, since creating,
 * disabling and analyzing channels all stop without the parent's control interface. The analysis
 * turns the users' periods, output value and filter width into whole ticks or steps, keeps these
 * for the module, and writes the rounded values back to the channels. In a task, commit sends
 * changed line periods to the module, and retrieve reads its status, both as control operations on
 * the module's port.
 */
#include "kvmiox/talsa/dio/tKMODCartridgeDIODeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvdgxu/iDigControlProviderExpert.h"
#include "kvdiagu/tStatus2Description.h"
#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/moduleChannels.h"

using namespace nKVMRX100;
using namespace nKVEXL200;
using nKVRTL100::tFixedSizeControlParameterBlock;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODCartridgeDIODeviceExpert> registration{"nKVMEX100::tKMODCartridgeDIODeviceExpert"};

// _setUp gives these rows to _clockRoutes only when the module isn't serial.
constexpr tRouteRow clockRows[] = {
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"DIConvert")},
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"ActionBitZero")},
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"DOUpdate")},
    {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"ActionBitOne")}};

// One tick lasts 0.02 s.
constexpr double periodTicksPerSecond = 50;
constexpr double valueStepsPerUnit = 100000;

// Any period that isn't 0 lasts at least one tick. A period that lacks less than a twentieth of a tick counts as whole.
uint32_t ticksOfPeriod(double seconds)
{
    // 0.03 s makes 1.55 and so 1 tick, 0.0395 s makes 2.025 and so 2 ticks, and 0.001 s is raised
    // from 0 to 1 tick. A period too long for 32 bits is clamped.
    return seconds == 0 ? 0 : std::max(clampedCast<uint32_t>(seconds * periodTicksPerSecond + 0.05), 1u);
}

// Compares what the users asked for, not the coerced values. The path and line are the ones to be
// reported, and come from the caller.
template <class T>
void checkSame(const tAttribute<T>& first, const tAttribute<T>& later, const char* path, uint32_t line,
               tStatus2& status)
{
    if (first.userDesiredValue != later.userDesiredValue)
        report(status, statuses::channelsDiffer, path, line).attribute(reportItem::attributeID, later.getID());
}

}

void tKMODCartridgeDIODeviceExpert::_setUp(tStatus2& status)
{
    if (!_context.product->dioCaps.module) report(status, statuses::missingObject);
    _blocks.initialize(_context, status);
    // Also ends the set-up for a product without digital capabilities, which was reported above
    // but not yet acted on.
    if (status.isError()) return;

    const tKMODCartridgeCaps& module = *_context.product->moduleCaps;
    const tChassisDIOCaps* chassis = _context.chassisProduct->dioCaps.chassis;
    // The filter takes both sides: a chassis whose smallest filter width isn't 0 ticks, and a
    // module of one of the two digital kinds.
    _forChannels.filtersLines = chassis && chassis->lineFilterTicks != 0 &&
                                (module.functionType == moduleFunction::parallelDigital ||
                                 module.functionType == moduleFunction::serialDigital);
    if (_forChannels.filtersLines)
    {
        _filter.initialize(*_context.task, nKVRTL100::tEnvironmentID::kernelMode(), module.supervisors->lineFilter,
                           status);
        // The filter is a resource of the chassis, and the slot index says which module it serves.
        _filter.settings.resource.assign(_context.chassis, resourceNames::cartridgeLineFilter,
                                         static_cast<int32_t>(_context.slotIndex), status);
    }
    _forChannels.spiID = _blocks.spi.getSettingsID();
    // A line period that changes on a channel is thereby committed through commit below, which
    // sees all channels of the module.
    _forChannels.periodCommittal = this;
    installAttributes(status);

    if (isSerial())
        _serial.initialize(_context, _blocks, status);
    else
    {
        _clockRoutes.initialize(_context, clockRows, nullptr, status);
        _directions.initialize(_context, _blocks, status);
        _forChannels.directions = &_directions;
    }
}

void tKMODCartridgeDIODeviceExpert::installAttributes(tStatus2& status)
{
    for (iAttribute* attribute : ownAttributes()) attribute->owner = _context.task;
    _periodTicks.setAllValues({}, status);
    _valueSteps.setAllValues(0, status);
    runProductInstaller(tableColumn::dioDevice, *_context.product, *this, status);
    _slot.setValueIfChanged(_context.slotIndex, status);
    _position.setAllValues(0, status);
    _fifoID.setAllValues(noRuntimePrimitiveID, status);
    // The values of these two come from the module: retrieve fetches them, and ignores any other
    // attribute.
    _faultyChannels.retrieval = _status.retrieval = this;
}

bool tKMODCartridgeDIODeviceExpert::hasParent(tStatus2& status) const
{
    // This looks at the control interface and not at _parent, so a parent that lacks the interface
    // counts as none. An error that was there before also gives false.
    if (!_collector) report(status, statuses::missingObject);
    return !status.isError();
}

void tKMODCartridgeDIODeviceExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    using nKVDGX100::iDigControlProviderExpert;
    if (status.isError()) return;
    _parent = &parent;
    _collector = castTo<iDigControlProviderExpert>(
        parent.queryExpertInterface(staticGetClass<iDigControlProviderExpert>(), status), status);
}

iChannelExpert* tKMODCartridgeDIODeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                             const tPhysicalChannelConfigurationItr& place,
                                                             tStatus2& status)
{
    if (!_isReady(status) || !hasParent(status)) return nullptr;
    const tPhysicalChannelConfigurationItr onChassis = place.getParentPhysicalChannelConfigurationItr();
    // The chassis's share comes first because the module's share is initialized with it as its
    // parent.
    iChannelExpert* parent = _parent->createChannel(name, onChassis, status);
    // This has to stand before the return, or the refusal would leave with the chassis's names in
    // it.
    if (status.code() == statuses::lineCreationRefused) nameModuleLines(status);
    if (status.isError()) return nullptr;

    std::unique_ptr<tChannel> channel = takeNew(new tChannel, status);
    if (channel)
    {
        channel->initialize(name, *_context.task, parent, status);
        // Both lists come from the same place in the configuration, one from its module level and
        // one from the chassis level above it.
        channel->setUp(_forChannels, place.getPhysicalChannelConfigurationRef().names,
                       onChassis.getPhysicalChannelConfigurationRef().names, status);
    }
    return keepChannel(_channels, std::move(channel), _parent, name, status);
}

// The chassis has refused lines under names of its own, which the user doesn't know.
void tKMODCartridgeDIODeviceExpert::nameModuleLines(tStatus2& refusal) const
{
    using tTexts = nKVDIAG100::tIntrinsicTypeReportable<tCaseInsensitiveWString>;
    nKVDIAG100::tStatus2Description* description = refusal.editDescription();
    const auto index = description ? description->findMatchingUsageType(reportItem::physicalChannelName) : std::nullopt;
    const tTexts* ofChassis = index ? std::get_if<tTexts>(&description->entries()[*index].item) : nullptr;
    // Without a description, or without a list of names in it, the refusal stays as it is.
    if (!ofChassis) return;

    tStatus2 dropped;
    // The copy gives the list its length; the loop then has each entry mapped. Errors on the way
    // go to the dropped status, so that the refusal remains what is reported.
    tTexts ofModule = *ofChassis;
    uint32_t slot = 0;
    for (size_t i = 0; i < ofModule.values.size(); ++i)
        mapChassisLineToModuleLine(*_context.chassisProduct, ofChassis->values[i], ofModule.values[i], slot, dropped);
    if (checkAllocation(ofModule, dropped))
        description->replaceReportItemAtIndex(*index, reportItem::physicalChannelName, std::move(ofModule), dropped);
}

void tKMODCartridgeDIODeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    if (!_isReady(status) || !hasParent(status) || !checkAllocation(name, status)) return;
    // The parent is told only when the name was among this module's channels. The module's share
    // stays in scope until the parent's call has returned.
    if (const auto leaving = takeChannel(_channels, name)) _parent->disableChannel(name, status);
}

void tKMODCartridgeDIODeviceExpert::_analyzeChannels(tStatus2& status)
{
    // coerceModuleValue and coerceFilter take the first channel without a test, and rely on this
    // one.
    if (!hasParent(status) || _channels.empty()) return;
    iTimingExpert* timing = _timingOfParent(status);
    for (const auto& channel : _channels) channel->analyze(status);
    if (status.isError()) return;

    if (hasLinePeriods())
    {
        _periodTicks.set(attributeState::setByExpert, coerceLinePeriods(status), status);
        coerceModuleValue(status);
    }
    // coerceFilter sets the ticks only when the filter is enabled. Without this reset, a filter
    // that has been switched off would keep the ticks of the last analysis.
    _filterTicks = 0;
    // The direction of the first channel decides for the whole module. Outputs leave the ticks at
    // 0.
    if (_forChannels.filtersLines && !_channels.front()->isOutput(status))
        coerceFilter(valueOfAttribute<int32_t>(*timing, attributes::sampleTimingType, status), status);
}

// Answers the ticks of each line of the module, in the order of the lines.
tVector<uint32_t> tKMODCartridgeDIODeviceExpert::coerceLinePeriods(tStatus2& status)
{
    tVector<uint32_t> ticksOfLines;
    // The entries count the lines of the first port, and their number is also what commit tells
    // the module.
    ticksOfLines.resize(caps().ports[0].lines);
    if (!checkAllocation(ticksOfLines, status)) return {};
    for (const auto& channel : _channels)
    {
        const uint32_t ticks = ticksOfPeriod(channel->linePeriod.userDesiredValue);
        // The user reads back what the module can do: 0.03 s becomes 1 tick and reads as 0.02 s.
        channel->linePeriod.setValueIfChanged(ticks / periodTicksPerSecond, status);
        for (size_t line = 0; line < ticksOfLines.size(); ++line)
            if (channel->getLineMask() >> line & 1) ticksOfLines[line] = ticks;
    }
    return ticksOfLines;
}

void tKMODCartridgeDIODeviceExpert::coerceModuleValue(tStatus2& status)
{
    const tChannel& first = *_channels.front();
    // The first channel's value goes to all. 0.123456 becomes 12346 steps and reads back as
    // 0.12346.
    const uint32_t steps = roundToNearestUInt32(first.moduleValue.userDesiredValue * valueStepsPerUnit);
    for (const auto& channel : _channels)
    {
        checkSame(first.moduleValueEnable, channel->moduleValueEnable, sourceFile, 757, status);
        checkSame(first.moduleValue, channel->moduleValue, sourceFile, 764, status);
        channel->moduleValue.setValueIfChanged(steps / valueStepsPerUnit, status);
    }
    // The module gets 0 steps while the value is disabled, although the channels still show the
    // coerced value.
    _valueSteps.set(attributeState::setByExpert, first.moduleValueEnable.currentValue ? steps : 0, status);
}

// A module has one filter for all its lines.
void tKMODCartridgeDIODeviceExpert::coerceFilter(int32_t timingType, tStatus2& status)
{
    tChannel& first = *_channels.front();
    const double rate = _context.chassisProduct->timebaseCaps->baseRate;
    if (first.filterEnable.userDesiredValue)
    {
        // The width is rounded down to whole ticks of the chassis's base rate. At a rate of
        // 1000000, a width of 0.00000256 s gives 2 ticks.
        _filterTicks = floorToUInt32(first.filterPulseWidth.userDesiredValue * rate);
        // Checking the first channel is enough, since the loop below reports any other that
        // differs from it.
        checkFilter(first, timingType, status);
    }
    for (const auto& channel : _channels)
    {
        if (channel.get() != &first)
        {
            checkSame(first.filterEnable, channel->filterEnable, sourceFile, 838, status);
            checkSame(first.filterPulseWidth, channel->filterPulseWidth, sourceFile, 845, status);
        }
        // With the filter off the ticks are 0, so the pulse width of every channel reads 0.
        channel->filterPulseWidth.setValueIfChanged(_filterTicks / rate, status);
    }
}

void tKMODCartridgeDIODeviceExpert::checkFilter(tChannel& channel, int32_t timingType, tStatus2& status) const
{
    if (timingType == values::sampleTimingType::onDemand)
        report(status, statuses::conflictingSettings, sourceFile, 814)
            .conflictingAttribute(attributes::sampleTimingType, timingType)
            .conflictingAttribute(attributes::diFilterEnable, channel.filterEnable.userDesiredValue);
    // A default width isn't accepted: whoever enables the filter must also set its width.
    if (!channel.filterPulseWidth.isSetByUser())
        report(status, statuses::filterWithoutPulseWidth, sourceFile, 821)
            .attribute(reportItem::attributeID, attributes::diFilterEnable);
    // The rounded ticks are compared, so with a minimum of 10 ticks a width of 9.99 counts as 9
    // and is refused.
    if (_filterTicks < _context.chassisProduct->dioCaps.chassis->lineFilterTicks)
        report(status, statuses::valueOutOfRange, sourceFile, 830)
            .attribute(reportItem::attributeID, attributes::diFilterMinimumPulseWidth);
}

void tKMODCartridgeDIODeviceExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    using controls::primitive::readLineStatus, controls::primitive::readModuleStatus;
    if (&attribute != &_faultyChannels && &attribute != &_status) return;
    // Both questions are answered with a single 32-bit word. It starts as 0.
    uint8_t word[sizeof(uint32_t)] = {};
    tFixedSizeControlParameterBlock answer(word, sizeof word, status);
    _context.task->queryControlOperation(
        {_portID.currentValue, &attribute == &_status ? readModuleStatus : readLineStatus}, nullptr, &answer, status);
    const uint32_t told = answer.readU32(status);
    if (&attribute == &_status)
    {
        _status.setValueIfChanged(told, status);
        return;
    }
    tVector<tCaseInsensitiveWString> names;
    // The word has a bit for each line, in the order of the line masks. One faulty line is enough
    // to name its channel: 0x10 names a channel with mask 0xF0, but not one with 0x0F.
    for (const auto& channel : _channels)
        if (channel->getLineMask() & told) names.append(channel->getName());
    if (checkAllocation(names, status)) _faultyChannels.setValueIfChanged(names, status);
}

void tKMODCartridgeDIODeviceExpert::commit(iAttribute& attribute, tStatus2& status)
{
    if (attribute.getID() != attributes::doLinePeriod || !hasLinePeriods()) return;
    // The request replaces the periods of the whole module, so those of all channels are gathered,
    // not just the one that changed.
    const tVector<uint32_t> ticksOfLines = coerceLinePeriods(status);
    // The first word is the number of lines, and a word of ticks for each line follows. Eight
    // lines take nine words, or 36 bytes.
    tFixedSizeControlParameterBlock request((ticksOfLines.size() + 1) * sizeof(uint32_t), status);
    request.writeU32(static_cast<uint32_t>(ticksOfLines.size()), status);
    for (const uint32_t ticks : ticksOfLines) request.writeU32(ticks, status);
    _context.task->queryControlOperation({_portID.currentValue, controls::primitive::writeLinePeriods}, &request,
                                         nullptr, status);
}

iAttribute* tKMODCartridgeDIODeviceExpert::getAttributePtr(uint32_t id, tStatus2& status)
{
    // Finds the attribute whether or not it applies at the moment; _queryAttribute adds those
    // conditions.
    return attributeWithID(ownAttributes(), id, status);
}

iAttribute* tKMODCartridgeDIODeviceExpert::_queryAttribute(uint32_t id, tStatus2& status)
{
    const bool isInUse = !_channels.empty();
    // Null without an error means that the attribute doesn't apply: no channel is in use, the
    // module isn't serial, or it can't tell its faulty channels. The order matters, as serial may
    // be null.
    if (id == _faultyChannels.getID() && !(isInUse && caps().serial && caps().serial->tellsFaultyChannels))
        return nullptr;
    if (id == _status.getID() && !(isInUse && hasLinePeriods())) return nullptr;
    return getAttributePtr(id, status);
}

}
