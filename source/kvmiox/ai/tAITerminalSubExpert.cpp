/*
 * Finds one analog input channel in the module's catalogue and turns its attributes into what the
 * rest of the channel needs: a measurement class, a position in the table of measurement types and
 * the codes for the multiplexer. Initialization sets the catalogue entry and the flags derived
 * from it, and the later methods read these without checking them, so it has to succeed first. The
 * codes are made in steps: the terminal configuration picks the negative terminal, the bank layout
 * gives the compressed index, and a named input source may then replace both terminals.
 */
#include "kvmiox/ai/tAITerminalSubExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/capabilityRecords.h"
#include "kvmiox/tExpertContext.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

namespace terminals = values::terminalConfiguration;
namespace usage = values::usageTypeAI;

// Inputs come in banks of eight, and every second bank holds the negative terminals of the one before.
constexpr int32_t bankSize = 8;

// Closes the gaps that the banks of negative terminals leave in the numbering. Channel 17 is in
// bank 2, which is even, so it becomes 2 / 2 * 8 + 1 = 9. Channel 8 is in bank 1, which holds
// negative terminals, and gets 0. The highest channel counted is 55, which becomes 31.
uint32_t compressedIndexOf(int32_t channel)
{
    // The four cold junction sensors are numbered 0 to 3 by themselves. They have to be tested
    // first, since the bank arithmetic below knows nothing of them.
    const int32_t sensor = channel - firstColdJunctionIndex;
    if (sensor >= 0 && sensor < 4) return static_cast<uint32_t>(sensor);
    const int32_t bank = channel / bankSize;
    // The sign needs a test of its own: division rounds toward zero, so channel -1 would land in
    // bank 0 and pass as positive.
    const bool isPositive = channel >= 0 && bank < 8 && bank % 2 == 0;
    return isPositive ? static_cast<uint32_t>(bank / 2 * bankSize + channel % bankSize) : 0;
}

}

bool tMeasurement::accessoryHasShunt() const
{
    return accessory == accessory::q229L || accessory == accessory::q229D || accessory == accessory::q229F;
}

void tAITerminalSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                      const nKVEXL200::tPhysicalChannelConfiguration& physical, tStatus2& status)
{
    // An empty list has to stop here, because the first name is taken from it below. Further names
    // in the list are not looked at.
    if (physical.names.empty()) report(status, statuses::internalFault);
    if (status.isError()) return;
    _context = &context;
    _map = &map;
    map.addAttributes(listOf(&terminalConfiguration, &inputSource, &physicalChannelName, &usageType), status);

    _channelName = physical.names.front();
    checkAllocation(_channelName, status);
    physicalChannelName.setAllValues(
        physical.isEndpoint() ? tCaseInsensitiveWString::joined({physical.endpointDevice, u"/", _channelName})
                              : tCaseInsensitiveWString(),
        status);

    const tChannelCapsBlock& channels = *context.product->channelCaps;
    _caps = findAIChannelCaps(channels, _channelName, status);
    if (!_caps)
        report(status, statuses::physicalChannelNotFound)
            .item(reportItem::deviceGUID, physical.endpointDevice)
            .item(reportItem::physicalChannelName, _channelName);
    // Entries are compared by address, so the lookup has to answer a pointer into this very table
    // and not a copy. If the channel wasn't found, the pointer is null and matches no entry, which
    // leaves all three flags false.
    _isInternal = std::ranges::any_of(channels.internalInput, [&](const tChannelCaps& caps) { return &caps == _caps; });
    _measuresGround = _isInternal && _channelName == internalChannelNames::groundReference;
    _measuresColdJunction = _isInternal && _channelName.startsWith(internalChannelNames::coldJunction);
}

// Sorts the usage type into the few classes for which excitation and range are chosen. A built-in
// temperature sensor is a cold junction whatever usage type was asked for, so that test comes
// before the switch.
uint32_t tAITerminalSubExpert::getMeasurementClass(tStatus2& status) const
{
    if (status.isError()) return measurementClass::other;
    if (_measuresColdJunction) return measurementClass::coldJunction;
    switch (usageType.userDesiredValue)
    {
    case usage::current: return measurementClass::current;
    case usage::resistance:
    case 10301:
    case 10302: return measurementClass::resistance;
    case usage::strainGage:
    case 15899:
    case 15902:
    case 15905:
    case 15908: return measurementClass::bridge;
    case 10323:
    {
        // Twelve volts only feed the sensor: its output doesn't depend on them.
        const bool isSupply = _context->product->aiCaps.module->accessoryPerChannel &&
                              valueOfAttribute<double>(*_map, attributes::excitationValue, status) == 12.0;
        return isSupply ? measurementClass::other : measurementClass::bridge;
    }
    default: return measurementClass::other;
    }
}

// The end of the list stands for "no position". It is answered without a new report if the status
// already holds an error, and with one if the table lacks the usage type.
uint32_t tAITerminalSubExpert::getMeasurementTypeIndex(tStatus2& status) const
{
    if (status.isError()) return listEnd::measurementTypes;
    if (_measuresColdJunction) return usagePosition::builtInSensor;
    const uint32_t index = measurementPositionOf(values::channelType::analogInput, usageType.userDesiredValue);
    if (index == listEnd::measurementTypes) report(status, statuses::valueNotInTable);
    return index;
}

tScanlistCodes tAITerminalSubExpert::getScanlistChannelCodes(tStatus2& status)
{
    if (status.isError()) return {};
    tScanlistCodes codes{_caps->index, negativeTerminal(status)};
    // Without banks the index stays 0. It has to be set before the input source is applied, which
    // carries it over into the new codes.
    if (_context->product->aiCaps.module->inputsInBanks) codes.compressedIndex = compressedIndexOf(_caps->index);
    applyInputSource(codes, status);
    return codes;
}

int32_t tAITerminalSubExpert::negativeTerminal(tStatus2& status)
{
    const tModuleAICaps& ai = *_context->product->aiCaps.module;
    const int32_t configuration = terminalConfiguration.getValue(status);
    // A channel wired to one negative terminal ignores the configuration; -1 means that it has
    // none. The configuration is read before this, so an error in reading it is reported for such
    // channels too.
    if (_caps->fixedTerminalCode != -1) return _caps->fixedTerminalCode;
    switch (configuration)
    {
    case terminals::referencedSingleEnded: return terminalCode::ground;
    case terminals::differential:
    case terminals::differential2:
        // With banks, the partner is the same place in the next bank: channel 17 is measured
        // against 25. Other modules give the distance in their capabilities.
        return _caps->index + (ai.inputsInBanks ? bankSize : static_cast<int32_t>(ai.differentialOffset));
    case terminals::nonReferencedSingleEnded:
    {
        if (_caps->nrseTerminalCode == -1) return -1;
        const tConnectorCaps* connector = getConnector(_context->configuration, *_context->product, status);
        // On some connectors this configuration is measured against ground. If there is no
        // connector record, the channel's own code is used.
        return connector && connector->nrseAgainstGround ? int32_t{terminalCode::ground} : _caps->nrseTerminalCode;
    }
    default: return -1;
    }
}

void tAITerminalSubExpert::applyInputSource(tScanlistCodes& codes, tStatus2& status)
{
    const std::span<const tInputSource> sources = _context->product->aiCaps.module->inputSources;
    const tCaseInsensitiveWString& name = inputSource.getValue(status);
    // A module without a table of sources keeps the codes of the channel's terminals.
    if (sources.empty() || status.isError()) return;

    const auto source = std::ranges::find_if(sources, [&](const tInputSource& entry) { return name == entry.name; });
    if (source == sources.end())
        report(status, statuses::internalFault);
    else if (source->physicalChannel != -1 || source->terminalCode != -1)
        codes = {source->physicalChannel, source->terminalCode, codes.compressedIndex};
}

void tAITerminalSubExpert::coerceTerminalConfiguration(tStatus2& status)
{
    const std::optional<int32_t> substitute = _context->product->aiCaps.module->inPlaceOfDifferential;
    // Only a differential configuration that the user set is replaced. A default stays as it is,
    // and so does the second differential value.
    if (substitute && terminalConfiguration.isSetByUser() &&
        terminalConfiguration.userDesiredValue == terminals::differential)
        terminalConfiguration.setValueIfChanged(*substitute, status);

    if (physicalChannelName.isSetByUser())
        report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, physicalChannelName.getID());
}

// This compares what was asked for. The current value won't do, since that of the channels before this one may have
// followed a grounded bridge.
void tAITerminalSubExpert::getOrVerifyInputSource(bool isFirst, tCaseInsensitiveWString& common, tStatus2& status) const
{
    if (status.isError()) return;
    const tCaseInsensitiveWString& own = inputSource.userDesiredValue;
    // The caller has to pass the same string for all channels and begin with the first, since the
    // others are compared with what that one stored.
    if (isFirst)
        common = own;
    else if (common != own)
        report(status, statuses::inputSourcesDiffer)
            .attributeWithValue(inputSource.getID(), common)
            .attributeWithValue(inputSource.getID(), own);
    checkAllocation(common, status);
}

}
