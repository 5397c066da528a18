// The channel's lines, their analysis and their places in a raw scan. Who answers for which attribute stands in
// tKMODCartridgeDIOChannelExpert_attributes.cpp.
#include "kvmiox/talsa/dio/tKMODCartridgeDIOChannelExpert.h"

#include "kvaqxfu/tItemList.h"
#include "kvdgxu/tDigChannelExpert.h"
#include "kvkiwano/format.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/moduleChannels.h"
#include "numbers/values.h"

using namespace nKVMRX100;
using namespace nKVEXL200;
using namespace nKVEXS200;
using nKVDGX100::tDigChannelExpert;
using nKVDGX100::tPlacement;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODCartridgeDIOChannelExpert> registration{"nKVMEX100::tKMODCartridgeDIOChannelExpert"};

// How many lines the module has in the ports before this one.
uint8_t firstLineOfPort(const tModuleDIOCaps& caps, uint32_t port)
{
    uint8_t lines = 0;
    // With ports of 8 lines each, port 2 gives 16.
    for (uint32_t before = 0; before < port; ++before) lines += caps.ports[before].lines;
    return lines;
}

// Leaves 0 as the only value, for a line that can't let go.
void forbidTristate(tU32Attribute& tristate, tStatus2& status)
{
    // Both are static because the attribute keeps the address of the range, which has to stay
    // valid after this function returns.
    static constexpr uint32_t off[] = {0};
    static constexpr tDiscreteRangeFlyweight<uint32_t> range{off, 1};
    tristate.range = tRangeFactory::getRangeInstancePtr(range, status);
    tristate.flyweight = &range;
}

}

uint32_t bitOfLine(const tModuleDIOCaps& caps, const tChannelCaps& line)
{
    return 1u << (firstLineOfPort(caps, line.port) + line.line) % 32;
}

void* tKMODCartridgeDIOChannelExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tChannelExpert, iChannelExpertMultiAttributeAccessor, iInputProviderExpert, iOutputProviderExpert>(
        this, key);
}

tObject* tKMODCartridgeDIOChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2&)
{
    // These are the interfaces that the cast above lists beside tChannelExpert. For other classes
    // the answer is null.
    const bool isOwn = wanted == staticGetClass<iChannelExpertMultiAttributeAccessor>() ||
                       wanted == staticGetClass<iInputProviderExpert>() ||
                       wanted == staticGetClass<iOutputProviderExpert>();
    return isOwn ? this : nullptr;
}

void tKMODCartridgeDIOChannelExpert::setUp(const tDigitalModule& module, const tLineNames& ofModule,
                                           const tLineNames& ofChassis, tStatus2& status)
{
    // The parent is the chassis's channel. Nearly everything below reads from it or writes to it,
    // so nothing can be set up without one.
    if (!_parent) report(status, statuses::missingObject);
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_name, status);
    _module = &module;
    for (iAttribute* attribute : ownAttributes()) attribute->owner = _task;
    _names.setAllValues(ofModule, status);
    filterEnable.setAllValues(0, status);
    filterPulseWidth.setAllValues(0, status);
    // Runs after the plain defaults above, so what the installer sets for the product isn't
    // overwritten by them.
    if (caps().channelOutputAttributes)
        runProductInstaller(tableColumn::dioChannel, *module.context.product, *this, status);
    linePeriod.committal = module.periodCommittal;

    // The type and the flag are optional. Later code takes a channel without a type for an input,
    // and leaves out what depends on a missing flag.
    _type = optionalAttribute<int32_t>(*_parent, attributes::channelType, status);
    _inputFlag = optionalAttribute<uint32_t>(*_parent, attributes::dioChannelFlag, status);
    _chassisLines = castTo<iChannelExpertMultiAttributeAccessor>(_parent->queryChannelExpertInterfaceChainToParent(
        staticGetClass<iChannelExpertMultiAttributeAccessor>(), status));
    tItemList<iAttribute*> tristates;
    if (_chassisLines) _chassisLines->queryChannelAttributePtr(attributes::tristate, tristates, status);
    // Lines are paired by index below, so both name lists need the same length. The chassis has
    // either one tristate attribute for each line or none at all, in which case the lines get
    // null.
    if (ofChassis.size() != ofModule.size() || (!tristates.items.empty() && tristates.items.size() != ofModule.size()))
        report(status, statuses::internalFault);
    for (size_t i = 0; i < ofModule.size() && !status.isError(); ++i)
        addLine(ofModule[i], ofChassis[i], tristates.items.empty() ? nullptr : tristates.items[i], status);

    // Replaces the placeholders that the chassis's channel has held since its own initialize.
    setByExpert<uint32_t>(*_parent, attributes::dioSPISettingsID, module.spiID, status);
    setByExpert<uint32_t>(*_parent, attributes::slotNumber, module.context.slotIndex, status);
}

void tKMODCartridgeDIOChannelExpert::addLine(const tCaseInsensitiveWString& name,
                                             const tCaseInsensitiveWString& chassisName, iAttribute* tristate,
                                             tStatus2& status)
{
    const tChannelCaps* record = findDigitalChannelRecord(*_module->context.product, name, status);
    // A channel is made of single lines here, so names of whole ports have to be resolved before
    // setUp gets them.
    if (record && record->isPort) report(status, statuses::internalFault);
    std::unique_ptr<tDIOLine> line = status.isError() ? nullptr : takeNew(new tDIOLine, status);
    if (!line) return;

    line->record = record;
    line->bit = bitOfLine(caps(), *record);
    line->firstLineOfPort = firstLineOfPort(caps(), record->port);
    line->name = name;
    line->chassisName = chassisName;
    line->chassisTristate = tristate ? castTo<tU32Attribute>(tristate, status) : nullptr;
    line->directions = _module->directions;
    line->tristate.owner = _task;
    line->tristate.setAllValues(0, status);
    // Only a port that goes both ways with tristate lets the user set the attribute. The line
    // itself is then the committal, so a change arrives in tDIOLine::commit. Other lines accept
    // nothing but 0.
    if (caps().ports[record->port].direction == tPortDirection::both)
        line->tristate.committal = line.get();
    else
        forbidTristate(line->tristate, status);

    // Collects the bits of all lines, which compile later reports as inputs or outputs in one go.
    _lineMask |= line->bit;
    // A string that could not be copied doesn't fail by itself, so both names are checked before
    // the line is kept.
    if (lacksMemory(line->name) || lacksMemory(line->chassisName) || !_lines.tryAppend(std::move(line)))
        report(status, statuses::outOfMemory);
}

void tKMODCartridgeDIOChannelExpert::tDIOLine::commit(iAttribute& attribute, tStatus2& status)
{
    if (&attribute != &tristate) report(status, statuses::internalFault);
    const bool isWanted = tristate.currentValue != 0;
    // Nothing is sent when the module's record already has the wanted state. A module without such
    // a record has nothing to compare with, so its chassis is told each time.
    if (status.isError() || (directions && isWanted == ((directions->getTristatedLines() & bit) != 0))) return;
    copyToChassis(status);
    // The line's bit goes into one mask and 0 into the other: bit 8 gives (8, 0) to tristate and
    // (0, 8) to drive.
    if (directions) directions->updateTristate(isWanted ? bit : 0, isWanted ? 0 : bit, status);
}

void tKMODCartridgeDIOChannelExpert::tDIOLine::copyToChassis(tStatus2& status)
{
    // Any value other than 0 arrives at the chassis as 1. Lines without a chassis attribute are
    // passed over.
    if (chassisTristate) chassisTristate->set(attributeState::setByExpert, tristate.currentValue != 0, status);
}

bool tKMODCartridgeDIOChannelExpert::isOutput(tStatus2& status)
{
    const int32_t type = _type ? _type->getValue(status) : values::channelType::digitalInput;
    // Other channel types are an error, and the answer is then false, so callers have to look at
    // the status before they trust it.
    if (type != values::channelType::digitalInput && type != values::channelType::digitalOutput)
        report(status, statuses::internalFault);
    return type == values::channelType::digitalOutput;
}

void tKMODCartridgeDIOChannelExpert::analyze(tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_name, status);
    checkLinesCanServe(status);
    // The module keeps this setting, so a stored task has to bring it even at its default.
    if (caps().channelOutputAttributes && !moduleValueEnable.isSetByUser())
        moduleValueEnable.set(attributeState::setByUser, moduleValueEnable.currentValue, status);
    tellChassisOfLines(status);
    for (const auto& line : _lines) line->copyToChassis(status);
}

// An output can be read back, unless the flag asks for a true input.
void tKMODCartridgeDIOChannelExpert::checkLinesCanServe(tStatus2& status)
{
    const bool drives = isOutput(status);
    // Without the flag attribute nothing is checked. An input whose flag is 0 passes on any line,
    // even one that can only drive, since it may read back an output. Outputs, and inputs with
    // another flag value, are checked line by line.
    if (!_inputFlag || (!drives && _inputFlag->getValue(status) == 0)) return;
    for (const auto& line : _lines)
        if (!line->record->usageTypeList->contains(drives ? lineCapability::canOutput : lineCapability::canInput))
            report(status, drives ? statuses::lineCannotOutput : statuses::lineCannotInput)
                .item(reportItem::deviceGUID, _module->context.name)
                .item(reportItem::physicalChannelName, line->name);
}

void tKMODCartridgeDIOChannelExpert::tellChassisOfLines(tStatus2& status)
{
    tLineNames names;
    for (const auto& line : _lines) names.append(line->chassisName);
    // Checked before the list is handed over, so that the chassis never gets one that lost names
    // for want of memory.
    if (checkAllocation(names, status))
        setByExpert<tLineNames>(*_parent, attributes::physicalChannelName, names, status);
}

// Adds this channel's lines to masks that the caller passes in, and wraps or adjusts the chassis's
// expressions so that they fit the module. The masks are only added to, so the caller can use one
// set for several channels.
void tKMODCartridgeDIOChannelExpert::compile(bool isOnDemand, tLineDirections& lines, tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_name, status);
    const bool drives = isOutput(status);
    tDigChannelExpert* ofChassis = castTo<tDigChannelExpert>(_parent, status);
    if (status.isError()) return;

    _input = ofChassis->getInputExpression(_inputIsNew, status);
    _output = ofChassis->getOutputExpression(_outputIsNew, status);
    // Whatever the chassis answered, the expressions count as new after each compile, because the
    // steps below may change what they lead to.
    _inputIsNew = _outputIsNew = true;
    // Only a parallel module has a record of directions. All others are treated as serial.
    if (_module->directions)
        splitPorts(*ofChassis, isOnDemand, status);
    else
        placeSerialWord(*ofChassis, isOnDemand, status);

    (drives ? lines.outputs : lines.inputs) |= _lineMask;
    for (const auto& line : _lines)
    {
        // Lines of an input are always in the mask, those of an output only when their attribute
        // says so. An output on bits 0x07 whose second line is tristated adds 0x07 to the outputs
        // and 0x02 here.
        if (!drives || line->tristate.currentValue != 0) lines.tristated |= line->bit;
        markVerified(listOf(&line->tristate), status);
    }
    // Becomes 1 as soon as one channel has a flag of 0, and later channels can't clear it.
    if (_inputFlag) lines.channelFlag |= _inputFlag->getValue(status) == 0;
    markVerified(ownAttributes(), status);
}

// Lines that the timing chip's own FIFO drives have moved into a port that has a byte for each of several slots.
void tKMODCartridgeDIOChannelExpert::splitPorts(tDigChannelExpert& ofChassis, bool isOnDemand, tStatus2& status)
{
    const tExpertContext& context = _module->context;
    bool sharesPort = false;
    if (isOutput(status))
    {
        iChannelExpert& channel = ofChassis;
        const bool staysOnBoard = valueOfAttribute<uint32_t>(channel, attributes::doUseOnlyOnboardMemory, status) != 0;
        // Inputs keep false and so use byte 0. For outputs, the use of onboard memory alone
        // decides on a chassis that numbers its engines; on others, each output that isn't on
        // demand shares a port.
        sharesPort = context.numbersEngines() ? staysOnBoard : !isOnDemand;
    }
    // With 32-bit words there are 4 bytes, so the module with slot index 5 has byte 5 % 4 = 1. The
    // lower limit of 1 keeps the division valid for words of less than 8 bits.
    const uint32_t byte = sharesPort ? context.slotIndex % std::max(_module->wordBits / 8, 1u) : 0;

    // Raw scans look alike for both directions.
    for (auto* split : std::initializer_list<tKMODCartridgeParallelDIOScaleExpression*>{&_splitInput, &_splitOutput})
    {
        *split = {};
        for (const auto& line : _lines)
            split->addLine(byte, static_cast<uint8_t>(1u << line->record->line), line->firstLineOfPort, status);
        split->waveformBitOffsets = waveformPlaces(status);
    }
    _splitInput.ofChassis = _input;
    _splitOutput.ofChassis = _output;
    // A direction that the chassis has no expression for stays null, so no wrapper is handed out
    // around nothing.
    if (_input) _input = &_splitInput;
    if (_output) _output = &_splitOutput;
}

// A clocked scan has a word for each serial module, in the order of their slots.
void tKMODCartridgeDIOChannelExpert::placeSerialWord(tDigChannelExpert& ofChassis, bool isOnDemand, tStatus2& status)
{
    tDigitalDataSpecification& output = ofChassis.getOutputDataSpecification();
    if (_output && !isOnDemand && !output.portByteOffsets.empty())
    {
        const uint32_t first = std::max(_module->wordBits / 8, 1u) * _module->position;
        // Has to be read before the loop overwrites it, as the bit offsets below are still
        // relative to the old place.
        const uint32_t before = output.portByteOffsets.front();
        for (uint32_t i = 0; i < output.portByteOffsets.size(); ++i) output.portByteOffsets[i] = first + i;
        // With 32-bit words, position 2 starts at byte 8. If the port was at byte 4, its bit 35
        // becomes 35 - 32 + 64 = 67, which is again bit 3 of the port's first byte.
        for (uint32_t& bit : output.lineBitOffsets) bit = bit - 8 * before + 8 * first;
    }

    const auto namesPort = [&](const tCaseInsensitiveWString& name) { return linesNamed(name).size() > 1; };
    // When each name stands for a single line, the chassis's own waveform places already fit and
    // are kept.
    if (std::ranges::none_of(_names.currentValue, namesPort)) return;
    ofChassis.getInputDataSpecification().waveformBitOffsets = waveformPlaces(status);
    if (_output) output.waveformBitOffsets = waveformPlaces(status);
}

// In a waveform a port shows its highest line first.
tVector<uint32_t> tKMODCartridgeDIOChannelExpert::waveformPlaces(tStatus2& status) const
{
    tVector<uint32_t> places;
    for (const tCaseInsensitiveWString& name : _names.currentValue)
    {
        const auto first = static_cast<uint32_t>(places.size());
        // Counts down within a name, while the names keep their order. A port of 4 lines followed
        // by a single line gives 3, 2, 1, 0, 4.
        for (auto count = static_cast<uint32_t>(linesNamed(name).size()); count > 0; --count)
            places.append(first + count - 1);
    }
    // One check after the loop covers all the appends.
    checkAllocation(places, status);
    return places;
}

const iInputExpression* tKMODCartridgeDIOChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // The flag is cleared by the first call after compile, so only that caller learns of the
    // change. changed is never reset, which lets a caller gather the answers of several channels.
    // After an error the flag stays for the next call.
    changed |= std::exchange(_inputIsNew, false);
    return _input;
}

const iOutputExpression* tKMODCartridgeDIOChannelExpert::getOutputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    changed |= std::exchange(_outputIsNew, false);
    return _output;
}

void tKMODCartridgeDIOChannelExpert::routeLines(tWideView source, nKVDGX100::iDigControlProviderExpert& collector,
                                                tStatus2& status)
{
    const tExpertContext& context = _module->context;
    for (const auto& line : _lines)
    {
        // The route is initialized once, but compiled for the given source at each call.
        if (!line->route.isInitialized()) line->route.initialize(context, {.defaultsToChassis = true}, status);
        char16_t wire[32];
        nKVKIWANO_1_0::formatWide(wire, "_slot%u/port0/line%u", context.slotNumber(), uint32_t{line->record->line});
        line->route.compile(source, fullTerminalName(context, context.chassis, +wire, status), status);

        // Routes are connected in the front part of the commit and taken down in the end part of
        // the uncommit.
        auto up = collector.commitBlock(tPlacement::front);
        auto down = collector.uncommitBlock(tPlacement::end);
        line->route.addControlOperations(tStep::commit, up, status);
        line->route.addControlOperations(tStep::uncommit, down, status);
    }
}

void tKMODCartridgeDIOChannelExpert::releaseLineRoutes(tStatus2& status)
{
    // The counterpart of routeLines. It goes over all lines without asking whether they were ever
    // routed.
    for (const auto& line : _lines) line->route.release(status);
}

}
