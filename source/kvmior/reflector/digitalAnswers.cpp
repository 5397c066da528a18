/*
 * Answers questions about digital input and output, most of them by first finding out whether the
 * lines can be clocked. That comes down to isTimedPort, which reads the chassis's record of a
 * port, and isTimed chooses the port to look up. isDIOKindTimed asks this for a whole device and
 * isDIOChannelTimed for the channel in the question, and both refuse a direction that isn't there.
 * Rates, triggers and single points are then taken from the carrier's timing caps.
 */
#include "kvmior/reflector/tQuestion.h"
#include "kvmiorlp/moduleCaps.h"

namespace nKVMRX100::reflector
{
namespace
{

// Most questions come in a pair, one for each direction.
constexpr uint8_t input = lineCapability::canInput;
constexpr uint8_t output = lineCapability::canOutput;

// Whether a port can be clocked. This goes by the record that the digital experts go by, so that a task can do what the
// device has promised.
bool isTimedPort(const tProductDescriptor& chassis, uint32_t port)
{
    const tChannelCapsBlock* channels = chassis.channelCaps;
    // The port is compared with the size before it is used as an index, so an unknown port is
    // simply not timed.
    return channels && port < channels->subdevices.size() && channels->subdevices[port].hardwareTimed;
}

bool isTimed(const tQuestion& q, const tChannelCaps& channel)
{
    // Outside a module each line goes by its own port. All lines of a module go by the one chassis
    // port that its slot is wired to, and without slot caps they aren't timed.
    if (!q.isModule()) return isTimedPort(q.device, channel.port);
    return q.slotCaps() && isTimedPort(q.carrier, q.slotCaps()->chassisPort);
}

// Whether some channel of this direction can be clocked. A direction that isn't there is refused.
bool isDIOKindTimed(const tQuestion& q, uint8_t direction)
{
    if (!anyChannelOffers(q.device, &tChannelCapsBlock::digital, direction)) return q.refuse(2208);
    return std::ranges::any_of(q.device.channelCaps->digital, [&](const tChannelCaps& channel) {
        // Both conditions must hold for the same channel: a clocked input doesn't make the outputs
        // timed.
        return channel.usageTypeList->contains(direction) && isTimed(q, channel);
    });
}

// Whether the question's channel can be clocked. A direction that it doesn't have is refused.
bool isDIOChannelTimed(const tQuestion& q, uint8_t direction)
{
    const tChannelCaps* channel = findChannel(q, findOtherChannelCaps, 2083);
    if (!channel) return false;
    return channel->usageTypeList->contains(direction) ? isTimed(q, *channel) : q.refuse(2100);
}

// A module is timed by its chassis.
bool hasSinglePoint(const tQuestion& q)
{
    return q.carrier.cdioCaps && q.carrier.cdioCaps->singlePoint;
}

bool inputTriggerKinds(const tQuestion& q)
{
    const tCDIOCaps* timing = q.carrier.cdioCaps;
    // The timing caps are tested first, so a carrier without them gives false before
    // isDIOKindTimed can refuse the question.
    return timing && isDIOKindTimed(q, input) && q.sendTriggers(timing->inputTriggers);
}

bool outputTriggerKinds(const tQuestion& q)
{
    const tCDIOCaps* timing = q.carrier.cdioCaps;
    return timing && isDIOKindTimed(q, output) &&
           q.sendTriggers({.start = timing->outputTriggers.start, .pause = timing->outputTriggers.pause});
}

template <uint8_t direction> bool maximumRate(const tQuestion& q)
{
    // Here the direction is tested first, so one that isn't there is refused even if the carrier
    // has no timing caps.
    if (!isDIOKindTimed(q, direction) || !q.carrier.cdioCaps) return false;
    const auto of = [](const auto& rates) -> double { return direction == input ? rates.input : rates.output; };
    const double chassisRate = of(q.carrier.cdioCaps->rates);
    const tModuleDIOCaps* module = q.device.dioCaps.module;
    // The slower of the two sets the rate: a module of 1 MHz in a chassis of 10 MHz gives 1 MHz.
    // The rates of a module that lists no ports are ignored.
    return q.send(module && !module->ports.empty() ? std::min(of(module->rates), chassisRate) : chassisRate);
}

template <uint8_t direction> bool lineCount(const tQuestion& q)
{
    const tChannelCaps* port = findChannel(q, findOtherChannelCaps, 2227);
    if (!port) return false;
    // The question has to be about a port. A single line is refused, and so is a port that lacks
    // the direction.
    if (!port->isPort || !port->usageTypeList->contains(direction)) return q.refuse(2243);
    // The port has an entry of its own in the same list, which must not be counted: a port with 8
    // lines has 9 entries and answers 8. The direction of the lines isn't looked at.
    const auto isItsLine = [&](const tChannelCaps& channel) { return !channel.isPort && channel.port == port->port; };
    return q.send(static_cast<uint32_t>(std::ranges::count_if(q.device.channelCaps->digital, isItsLine)));
}

template <uint8_t direction> bool channelIsTimed(const tQuestion& q)
{
    return q.sendFlag(isDIOChannelTimed(q, direction));
}

bool isTimedParallelInput(const tQuestion& q)
{
    // A chassis answers true without a look at the channel.
    if (q.isChassis()) return q.sendFlag(true);
    const tModuleDIOCaps* module = q.device.dioCaps.module;
    // A serial module answers false even if its channel is timed.
    return q.sendFlag(isDIOChannelTimed(q, input) && module && module->portKind != portKind::serialModule);
}

template <uint8_t direction> bool acquisitionTypes(const tQuestion& q)
{
    return isDIOChannelTimed(q, direction) && q.sendAcquisitionTypes(hasSinglePoint(q));
}

template <uint8_t direction> bool channelHasSinglePoint(const tQuestion& q)
{
    // An untimed channel makes this flag false, whereas acquisitionTypes sends nothing for one.
    return q.sendFlag(isDIOChannelTimed(q, direction) && hasSinglePoint(q));
}

// A module, which has no chassis caps, has an answer too.
template <uint16_t tChassisCaps::*engines> bool engineCount(const tQuestion& q)
{
    return sendEngineCount<engines>(q) || q.send(uint32_t{1});
}

constexpr tAnswer answers[] = {
    {attributes::deviceDITriggerKinds, inputTriggerKinds},
    {attributes::deviceDOTriggerKinds, outputTriggerKinds},
    {attributes::deviceDIMaximumRate, maximumRate<input>},
    {attributes::deviceDOMaximumRate, maximumRate<output>},
    {attributes::deviceDILineCount, lineCount<input>},
    {attributes::deviceDOLineCount, lineCount<output>},
    {attributes::deviceDIIsTimed, channelIsTimed<input>},
    {attributes::deviceDOIsTimed, channelIsTimed<output>},
    {10662, isTimedParallelInput},
    {attributes::deviceDIAcquisitionTypes, acquisitionTypes<input>},
    {attributes::deviceDOAcquisitionTypes, acquisitionTypes<output>},
    {attributes::deviceDIHasSinglePoint, channelHasSinglePoint<input>},
    {attributes::deviceDOHasSinglePoint, channelHasSinglePoint<output>},
    {attributes::deviceDITimingEngineCount, engineCount<&tChassisCaps::inputEngines>},
    {attributes::deviceDOTimingEngineCount, engineCount<&tChassisCaps::outputEngines>},
};

}

tAnswers digitalAnswers(const tProductDescriptor& product)
{
    return product.dioCaps ? tAnswers(answers) : tAnswers();
}

}
