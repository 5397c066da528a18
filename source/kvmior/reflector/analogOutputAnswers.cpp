/*
 * Answers questions about a device's analog output from its capability records, through a table of
 * attributes and functions like the one for analog input. Much depends on updateRate: an empty
 * result means that the output can't be clocked, and the timing types, the timed flag and the
 * acquisition types follow from it. Questions about converters go through convertersOf, so a
 * chassis needs no branch of its own there. What the chassis decides for its modules, such as
 * single points and the slowest timebase, is read from q.carrier.
 */
#include "kvmior/reflector/tQuestion.h"
#include "kvmiorlp/moduleCaps.h"

namespace nKVMRX100::reflector
{
namespace
{

// A chassis has no converters. Asked about them, it tells what an empty record does.
constexpr tModuleAOCaps noConverters;

// The reference is to a record that outlives the call in both cases: the product's own, or the
// constant above.
const tModuleAOCaps& convertersOf(const tQuestion& q)
{
    return q.device.aoCaps.module ? *q.device.aoCaps.module : noConverters;
}

// The answer is empty for an output that can't be clocked.
std::optional<double> updateRate(const tQuestion& q)
{
    const auto& [chassis, module] = q.device.aoCaps;
    // Without a chassis record the module record is followed untested. This holds because
    // analogOutputAnswers gives the table only to products with output caps.
    const uint32_t divisor = chassis ? chassis->leastUpdateDivisors.updateRate : module->updateTicks;
    if (!q.device.timebaseCaps || divisor == 0) return std::nullopt;
    return q.device.timebaseCaps->baseRate / divisor;
}

bool timingTypes(const tQuestion& q)
{
    namespace type = values::sampleTimingType;
    // Software timing is always listed, while the sample clock is listed only if there is a rate.
    return q.sendChoices({{type::onDemand, true}, {type::sampleClock, updateRate(q).has_value()}});
}

bool maximumUpdateRate(const tQuestion& q)
{
    q.send(0.0);
    // Without a rate the 0 stands. maximumRate differs here: it returns false and sends nothing.
    if (const auto rate = updateRate(q)) q.send(*rate);
    return true;
}

bool maximumRate(const tQuestion& q)
{
    // A fast update time takes precedence over the usual one, but it also needs the timebase to
    // become a rate.
    const uint32_t fastTicks = convertersOf(q).fastUpdateTicks;
    if (q.device.timebaseCaps && fastTicks != 0) return q.send(q.device.timebaseCaps->baseRate / fastTicks);
    const auto rate = updateRate(q);
    return rate && q.send(*rate);
}

bool minimumRate(const tQuestion& q)
{
    const auto& [chassis, module] = q.device.aoCaps;
    // These modules state their minimum outright, so no divisor or carrier is needed.
    if (module && module->soundAndVibration) return q.send(module->soundAndVibration->minimumRate);
    const uint32_t divisor = chassis ? chassis->largestUpdateDivisor : module->slowestTicks;
    const tTimebaseCaps* timebases = q.carrier.timebaseCaps;
    // The device needs a timebase of its own even though the division uses the carrier's. A module
    // without one gets no minimum.
    if (!q.device.timebaseCaps || !timebases || divisor == 0) return false;
    // Unlike analog input, this goes by the carrier's family: a module in a chassis gets the undivided timebase too.
    const bool undivided = q.carrier.familyTag == tFamilyTag::chassis;
    // The choice of timebase matters a great deal: with a divisor of 40000, a base rate of 80 MHz
    // gives 2000 updates per second, but a slowest timebase of 100 kHz gives 2.5.
    return q.send((undivided ? timebases->baseRate : slowestTimebase(*timebases)) / divisor);
}

// Delta-sigma converters need a sync pulse, which doesn't go with single points.
bool acquisitionTypes(const tQuestion& q)
{
    const tChassisAOCaps* chassis = q.carrier.aoCaps.chassis;
    const bool singlePoint = chassis && chassis->singlePoint && !convertersOf(q).soundAndVibration;
    // An output without a rate returns false before anything is sent.
    return updateRate(q) && q.sendAcquisitionTypes(singlePoint);
}

template <auto list> bool converterList(const tQuestion& q)
{
    return q.send(tVector<double>(convertersOf(q).*list));
}

template <double tLimits::*end> bool outputLimit(const tQuestion& q)
{
    q.send(0.0);
    // Only a module has limits to replace the 0, so a chassis answers 0 for both ends.
    if (q.device.aoCaps.module) q.send(q.device.aoCaps.module->outputLimits.*end);
    return true;
}

bool offers(const tQuestion& q, uint8_t usageType)
{
    return anyChannelOffers(q.device, &tChannelCapsBlock::analogOutput, usageType);
}

bool voltageRanges(const tQuestion& q)
{
    const tModuleAOCaps& ao = convertersOf(q);
    // A usage type without references, or references without the usage type, gives no list.
    if (!offers(q, usagePosition::voltageOutput) || ao.references.empty()) return false;
    tVector<double> ends;
    // The ends go into one flat list, low before high. References of 5 and 10 give -5, 5, -10, 10,
    // or 0, 5, 0, 10 if unipolar output is allowed.
    for (const double reference : ao.references)
        ends.appendAll(std::array{ao.unipolarAllowed ? 0 : -reference, reference});
    return q.send(std::move(ends));
}

bool currentRange(const tQuestion& q)
{
    const auto& range = convertersOf(q).currentOutput;
    // The range is tested before it is followed, so a module without current output ends at false.
    return offers(q, usagePosition::currentOutput) && range && q.send(tVector{range->low, range->high});
}

bool terminalConfigurations(const tQuestion& q)
{
    return sendTerminalConfigurations(q, findChannel(q, findAOChannelCaps, 1985));
}

bool channelCount(const tQuestion& q)
{
    return q.carrier.aoCaps.chassis && q.send<double>(q.carrier.aoCaps.chassis->channelCount);
}

bool transferMechanisms(const tQuestion& q)
{
    namespace mode = values::dataTransferActiveTransferMode;
    // Only a chassis record makes this true, so a module is left with programmed I/O alone.
    const bool streams = q.device.aoCaps.chassis;
    const bool overUSB = isOnUSB(q.device);
    // USB rules out DMA even if the bus caps allow it, so at most one of the two is listed.
    const bool byDMA = !overUSB && q.device.busCaps && q.device.busCaps->outputByDMA;
    return q.sendChoices({{mode::programmedIO, true},
                          {mode::byRequests, streams},
                          {mode::usbBulk, streams && overUSB},
                          {mode::dma, streams && byDMA}});
}

bool triggerKinds(const tQuestion& q)
{
    const tOutputTriggers triggers = q.device.aoCaps.chassis ? q.device.aoCaps.chassis->triggers : tOutputTriggers{};
    return q.sendChoices({{values::triggerKind::start, triggers.start}, {values::triggerKind::pause, triggers.pause}});
}

constexpr tAnswer answers[] = {
    {attributes::deviceAOChannelCount, channelCount},
    {attributes::deviceAOTimingTypes, timingTypes},
    {attributes::deviceAOMaximumUpdateRate, maximumUpdateRate},
    {attributes::deviceAOResolution, [](const tQuestion& q) { return q.send(int32_t(convertersOf(q).resolution)); }},
    {attributes::deviceAOGains, converterList<&tModuleAOCaps::offsets>},
    {attributes::deviceAORanges, converterList<&tModuleAOCaps::references>},
    {attributes::deviceAOTransferMechanisms, transferMechanisms},
    {attributes::deviceAOLowLimit, outputLimit<&tLimits::low>},
    {attributes::deviceAOHighLimit, outputLimit<&tLimits::high>},
    {attributes::deviceAOTriggerKinds, triggerKinds},
    {attributes::deviceAOIsTimed, [](const tQuestion& q) { return q.sendFlag(updateRate(q).has_value()); }},
    {attributes::deviceAOMaximumRate, maximumRate},
    {attributes::deviceAOMinimumRate, minimumRate},
    {attributes::deviceAOVoltageRanges, voltageRanges},
    {attributes::deviceAOCurrentRange, currentRange},
    {attributes::deviceAOTerminalConfigurations, terminalConfigurations},
    {attributes::deviceAOAcquisitionTypes, acquisitionTypes},
    {attributes::deviceAOTimingEngineCount, sendEngineCount<&tChassisCaps::outputEngines>},
    {attributes::deviceAOOutputTaskLimit, sendTaskLimit<&tInputAndOutput<uint32_t>::output>},
};

}

tAnswers analogOutputAnswers(const tProductDescriptor& product)
{
    return product.aoCaps ? tAnswers(answers) : tAnswers();
}

}
