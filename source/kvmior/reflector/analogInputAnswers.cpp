/*
 * Answers questions about a device's analog input by reading its capability records. The table at
 * the end pairs each attribute number with a function that takes the question, sends a value
 * through it and tells by its result whether there was an answer. The device's own limits come
 * from q.device, and those of the chassis that clocks it from q.carrier. The rate functions try
 * the kinds of converter in a fixed order: delta-sigma first, then modules paced by the chassis,
 * then a plain division of the timebase. The table is given out only for products with analog
 * input caps, and leastConvertTicks relies on that.
 */
#include "kvkiwano/numbers.h"
#include "kvmior/reflector/rangeLists.h"
#include "kvmiorlp/tModuleAICaps.h"

#include <numeric>

namespace nKVMRX100::reflector
{
namespace
{

// The shortest time between two conversions, in ticks of the device's timebase.
tConvertTicks leastConvertTicks(const tProductDescriptor& product)
{
    // With no chassis record the module record is followed untested, so one of the two has to be
    // there.
    const auto& [chassis, module] = product.aiCaps;
    return chassis ? chassis->leastConvertTicks : module->leastConvertTicks;
}

// Null for a device that isn't a delta-sigma module.
const tOversampleCaps* oversampleOf(const tProductDescriptor& product)
{
    const tModuleAICaps* ai = product.aiCaps.module;
    // The timebase is part of the test: a module with oversampling but no timebase counts as not
    // delta-sigma, and its callers go on to their other branches. The pointer leads into the
    // product's own record, so nothing is copied.
    return ai && ai->oversample && product.timebaseCaps ? &*ai->oversample : nullptr;
}

// Without a timebase or a divisor there is no rate, and no error either.
bool sendDividedTimebase(const tQuestion& q, uint32_t divisor)
{
    if (q.device.timebaseCaps && divisor != 0) q.send(q.device.timebaseCaps->baseRate / divisor);
    return true;
}

// A device without a rate answers 0, which a rate then replaces.
bool conversionRate(const tQuestion& q)
{
    q.send(0.0);
    const tOversampleCaps* oversample = oversampleOf(q.device);
    // The smallest divisor gives the highest rate. For other devices the single-channel time is
    // used, as the question is about conversions and not about scans.
    return sendDividedTimebase(q, oversample ? oversample->smallestDivisor : leastConvertTicks(q.device).oneChannel);
}

// The chassis adds delays of its own to each scan of a module that converts on the sample clock.
bool isPacedByChassis(const tProductDescriptor& product)
{
    return product.aiCaps.module && product.aiCaps.module->convertSource == convertSourceKind::sampleClock;
}

// All times are in seconds, but the module can only wait for whole ticks of its timebase.
bool sendModuleMaxRate(const tQuestion& q, uint32_t channels)
{
    const tProductDescriptor& chassis = q.carrier;
    // Each record that is followed below is tested here, except the module's own, which
    // isPacedByChassis has already found for both callers.
    if (!chassis.aiCaps.chassis || !chassis.timebaseCaps || !chassis.chassisCaps || !q.device.timebaseCaps)
        return false;
    // The chassis is held to its time for several channels even when only one is asked about.
    const double chassisRate = chassis.timebaseCaps->baseRate / leastConvertTicks(chassis).severalChannels;

    const tModuleAICaps& ai = *q.device.aiCaps.module;
    const double timebase = q.device.timebaseCaps->baseRate;
    // With channelTicks the scan grows with the channels: 4 channels of 100 ticks take 400.
    // Without it, one conversion time covers the scan whatever the count is.
    const uint32_t scanTicks = ai.channelTicks ? channels * *ai.channelTicks : ai.leastConvertTicks.oneChannel;
    const double overhead = chassis.chassisCaps->conversionOverhead;
    // Rounding goes up, because a wait of fewer ticks would end before the scan does. At a
    // timebase of 10 MHz, an overhead of 2.05 µs and 100 scan ticks make 120.5 ticks, so the
    // module waits for 121.
    const uint32_t ticks = nKVMEX100::ceilToUInt32((overhead + scanTicks / timebase) * timebase);
    // The overhead was only added for the rounding and comes off again here. In the same example
    // 12.1 µs less 2.05 µs leaves 10.05 µs, and a first conversion offset of 2.45 µs makes the
    // period 12.5 µs, or 80000 scans per second.
    const double moduleRate = 1 / (ticks / timebase - overhead + chassis.chassisCaps->firstConversionOffset);
    return q.send(std::min(moduleRate, chassisRate));
}

// The order of the tests decides the answer: a limit stated in the module's record beats one
// worked out from the chassis, and oversampling beats both. The last line is reached by a chassis
// and by modules that none of the tests has claimed.
bool singleChannelRate(const tQuestion& q)
{
    if (const tOversampleCaps* oversample = oversampleOf(q.device))
        return sendDividedTimebase(q, oversample->smallestDivisor);
    const tModuleAICaps* ai = q.device.aiCaps.module;
    if (ai && ai->mostScansPerSecond != 0) return q.send(ai->mostScansPerSecond);
    if (isPacedByChassis(q.device)) return sendModuleMaxRate(q, 1);
    return sendDividedTimebase(q, leastConvertTicks(q.device).oneChannel);
}

bool multiChannelRate(const tQuestion& q)
{
    if (const tOversampleCaps* oversample = oversampleOf(q.device))
        return sendDividedTimebase(q, oversample->smallestDivisor);
    // The rate is for a scan of all the module's channels. Following the module pointer is fine
    // here because isPacedByChassis is true only if there is one.
    if (isPacedByChassis(q.device)) return sendModuleMaxRate(q, q.device.aiCaps.module->channelCount);
    return sendDividedTimebase(q, leastConvertTicks(q.device).severalChannels);
}

bool minimumRate(const tQuestion& q)
{
    if (const tOversampleCaps* oversample = oversampleOf(q.device))
    {
        // After the report the next line sends nothing, since sendDividedTimebase passes over a
        // divisor of 0, but the question still counts as answered.
        if (oversample->largestDivisor == 0) report(q.status, statuses::internalFault, sourceFile, 405);
        return sendDividedTimebase(q, oversample->largestDivisor);
    }
    const tTimebaseCaps* timebases = q.carrier.timebaseCaps;
    const tChassisAICaps* chassis = q.carrier.aiCaps.chassis;
    if (!timebases || !chassis) return false;

    // The slowest rate needs the slowest timebase and the largest divisor. A chassis that is asked
    // about itself goes by its base rate instead.
    const double timebase = q.isChassis() ? timebases->baseRate : slowestTimebase(*timebases);
    uint32_t divisor = chassis->sampleClockDivisors.most;
    const tModuleAICaps* ai = q.device.aiCaps.module;
    // A module that scans several channels is also bound by its convert divisor, so the smaller of
    // the two limits holds. With a timebase of 100 kHz, a sample clock limit of 65536 and a
    // convert limit of 50000, the minimum is 2 scans per second.
    if (ai && ai->channelCount > 1 && ai->convertDivisors.most != 0)
        divisor = std::min(divisor, ai->convertDivisors.most);
    return q.send(timebase / divisor);
}

bool isMultiplexed(const tQuestion& q)
{
    q.send<int32_t>(0);
    // A chassis, or a module without a timebase, keeps the 0 sent above.
    if (q.device.timebaseCaps && q.device.aiCaps.module) q.send<int32_t>(q.device.aiCaps.module->multiplexed);
    return true;
}

bool resolution(const tQuestion& q)
{
    q.send<uint32_t>(0);
    if (q.device.aiCaps.module) q.send(q.device.aiCaps.module->resolution);
    return true;
}

bool hasSeveralChannels(const tQuestion& q)
{
    return q.device.aiCaps.module && q.sendFlag(q.device.aiCaps.module->channelCount > 1);
}

template <int16_t unit, uint8_t usageType> bool ranges(const tQuestion& q)
{
    // The channel check comes first because buildAIRangeList follows channelCaps without testing
    // it.
    return anyChannelOffers(q.device, &tChannelCapsBlock::analogInput, usageType) &&
           buildAIRangeList(q, unit, usageType);
}

bool resistanceRanges(const tQuestion& q)
{
    const tModuleAICaps* ai = q.device.aiCaps.module;
    return ai && ai->resistance && ranges<rangeUnit::ohms, usagePosition::resistance>(q);
}

template <tKFPXScaledQuantity tKFPXScaledRange::*end> bool rangeEnds(const tQuestion& q)
{
    return buildChannelRangeEnds(q, end);
}

template <int16_t unit, const tExcitationCapsEntry* tExcitationCaps::*limit> bool excitationValues(const tQuestion& q)
{
    const tExcitationCaps* caps = q.device.aiCaps.module ? q.device.aiCaps.module->excitation : nullptr;
    // A limit equal to the empty entry means that the module has no excitation of this kind, so
    // there is no list at all, not even one with a 0.
    if (!caps || tKFPXScaledQuantity::isEqual(*(caps->*limit), *excitations::empty, q.status)) return false;
    tVector<double> offered;
    for (const tExcitationCapsEntry* entry : caps->supported)
    {
        // No excitation is offered as the value 0, whichever unit is asked for. Entries of none,
        // 10 V, 2.5 V and 1 mA give 0, 2.5, 10 for volts.
        if (entry->kind == excitationKind::none) offered.append(0);
        if (entry->kind == excitationKind::fixedValue && entry->value.unit == unit)
            offered.append(valueToDouble(entry->value));
    }
    std::ranges::sort(offered);
    return q.send(std::move(offered));
}

bool couplingList(const tQuestion& q)
{
    if (!q.isModule() || !q.device.channelCaps) return false;
    uint32_t offered = 0;
    // The sets are united, so a coupling is listed if at least one channel has it. A single
    // channel may have fewer.
    for (const tChannelCaps& channel : q.device.channelCaps->analogInput) offered |= channel.couplingSet;
    return q.sendChoices({{values::coupling::ac, offered & couplings::ac},
                          {values::coupling::dc, offered & couplings::dc},
                          {values::coupling::ground, offered & couplings::ground}});
}

bool terminalConfigurations(const tQuestion& q)
{
    return sendTerminalConfigurations(q, findChannel(q, findAIChannelCaps, 1956));
}

bool inputSources(const tQuestion& q)
{
    const tModuleAICaps* ai = q.device.aiCaps.module;
    if (!ai || ai->inputSources.empty()) return false;
    tVector<tCaseInsensitiveWString> names;
    for (const tInputSource& source : ai->inputSources) names.append(source.name);
    return q.send(std::move(names));
}

bool maximumChannelCount(const tQuestion& q)
{
    return q.carrier.aiCaps.chassis && q.send<double>(q.carrier.aiCaps.chassis->maxChannels);
}

bool transferMechanisms(const tQuestion& q)
{
    // A device without chassis caps gets an empty list, which is an answer and not a refusal.
    if (!q.device.chassisCaps) return q.sendChoices({});
    namespace mode = values::dataTransferActiveTransferMode;
    return q.send(tVector{isOnUSB(q.device) ? mode::usbBulk : mode::dma, mode::programmedIO});
}

bool triggerKinds(const tQuestion& q)
{
    // A module sends an empty set of triggers here, whereas most other functions return false for
    // a record that isn't there.
    return q.sendTriggers(q.device.aiCaps.chassis ? q.device.aiCaps.chassis->triggers : tInputTriggers{});
}

bool acquisitionTypes(const tQuestion& q)
{
    return q.sendAcquisitionTypes(q.carrier.aiCaps.chassis && q.carrier.aiCaps.chassis->singlePoint);
}

bool taskIndices(const tQuestion& q)
{
    if (!q.carrier.chassisCaps) return false;
    tVector<uint32_t> indices;
    // A limit of 3 gives the indices 0, 1, 2, and a limit of 0 gives an empty list.
    indices.resize(q.carrier.chassisCaps->taskLimits.input);
    std::iota(indices.begin(), indices.end(), 0u);
    return q.send(std::move(indices));
}

// The template arguments make one function serve several attributes. Excited voltage and bridge
// ranges share the unit of volts per volt and differ only in the usage position.
constexpr tAnswer answers[] = {
    {attributes::deviceAIMaximumChannelCount, maximumChannelCount},
    {9018, [](const tQuestion& q) { return q.sendFlag(true); }},
    {9019, [](const tQuestion& q) { return q.send(tVector<tCaseInsensitiveWString>()); }},
    {attributes::deviceAIMaximumConversionRate, conversionRate},
    {attributes::deviceAIRangeHighEnds, rangeEnds<&tKFPXScaledRange::high>},
    {attributes::deviceAIRangeLowEnds, rangeEnds<&tKFPXScaledRange::low>},
    {attributes::deviceAIIsMultiplexed, isMultiplexed},
    {attributes::deviceAITerminalConfigurations, terminalConfigurations},
    {attributes::deviceAITransferMechanisms, transferMechanisms},
    {attributes::deviceAIResolution, resolution},
    {attributes::deviceAITriggerKinds, triggerKinds},
    {attributes::deviceAIMaximumRate, singleChannelRate},
    {attributes::deviceAIMaximumMultiChannelRate, multiChannelRate},
    {attributes::deviceAIMinimumRate, minimumRate},
    {attributes::deviceAIHasSeveralChannels, hasSeveralChannels},
    {attributes::deviceAIVoltageRanges, ranges<rangeUnit::volts, usagePosition::voltage>},
    {attributes::deviceAICurrentRanges, ranges<rangeUnit::amperes, usagePosition::current>},
    {attributes::deviceAICouplings, couplingList},
    {attributes::deviceAIVoltageExcitations, excitationValues<rangeUnit::volts, &tExcitationCaps::voltageLimit>},
    {attributes::deviceAICurrentExcitations, excitationValues<rangeUnit::amperes, &tExcitationCaps::currentLimit>},
    {attributes::deviceAIResistanceRanges, resistanceRanges},
    {attributes::deviceAIExcitedVoltageRanges, ranges<rangeUnit::voltsPerVolt, usagePosition::voltageWithExcitation>},
    {attributes::deviceAITaskIndices, taskIndices},
    {attributes::deviceAIBridgeRanges, ranges<rangeUnit::voltsPerVolt, usagePosition::bridge>},
    {attributes::deviceAITerminalNames, inputSources},
    {attributes::deviceAIAcquisitionTypes, acquisitionTypes},
    {attributes::deviceAIInputTaskLimit, sendTaskLimit<&tInputAndOutput<uint32_t>::input>},
    {attributes::deviceAIOutputTaskLimit, sendTaskLimit<&tInputAndOutput<uint32_t>::output>},
    {attributes::deviceHasPowerOutput, [](const tQuestion& q) { return q.device.powerCaps && q.sendFlag(true); }},
};

}

tAnswers analogInputAnswers(const tProductDescriptor& product)
{
    return product.aiCaps ? tAnswers(answers) : tAnswers();
}

}
