#include "kvmior/reflector/tQuestion.h"
#include "kvmiorlp/moduleCaps.h"

namespace nKVMRX100::reflector
{
namespace
{

using enum tPortDirection;

// Null unless the device is a module with counters of its own.
const tModuleCounterCaps* ownCounters(const tQuestion& q)
{
    const tModuleCounterCaps* caps = q.device.counterCaps.module;
    return caps && caps->counters != 0 ? caps : nullptr;
}

// A module without counters can feed those of its chassis, if its slot is wired to them.
bool moduleReachesCounters(const tQuestion& q, tPortDirection direction)
{
    if (!q.slotCaps() || !q.slotCaps()->lendsCounters || !q.device.counterCaps) return false;
    const auto goesThatWay = [=](const tPort& port) { return port.direction == direction || port.direction >= both; };
    if (const tModuleDIOCaps* dio = q.device.dioCaps.module) return std::ranges::any_of(dio->ports, goesThatWay);
    // Counters of a module's own only measure.
    return direction == (ownCounters(q) ? input : output);
}

// The timing chip's library answers for the counters of the chassis.
template <tPortDirection direction> bool askTimingChip(const tQuestion& q)
{
    if (!q.isChassis() && !moduleReachesCounters(q, direction)) return false;
    if (!q.timingChip) return q.refuse(1208);
    withDroppedStatus([&](tStatus2& dropped) { q.timingChip->getAttribute(q.id, q.channel, q.receiver, dropped); });
    return true;
}

bool timebaseRateList(const tQuestion& q)
{
    return ownCounters(q) ? q.send(tVector{ownCounters(q)->timebaseRate}) : askTimingChip<input>(q);
}

template <auto field> bool ownOrTimingChips(const tQuestion& q)
{
    return ownCounters(q) ? q.send(ownCounters(q)->*field) : askTimingChip<input>(q);
}

bool timingTypes(const tQuestion& q)
{
    namespace type = values::sampleTimingType;
    const bool usesTimingChip = q.device.counterCaps && !ownCounters(q);
    return q.sendChoices({{type::sampleClock, true}, {type::onDemand, true}, {type::implicit, usesTimingChip}});
}

constexpr tAnswer answers[] = {
    {attributes::deviceCounterTimebaseRateList, timebaseRateList},
    {attributes::deviceCounterResolution, ownOrTimingChips<&tModuleCounterCaps::counterWidth>},
    {attributes::deviceCounterWidth, ownOrTimingChips<&tModuleCounterCaps::counterWidth>},
    {attributes::deviceCounterTimebaseRate, ownOrTimingChips<&tModuleCounterCaps::timebaseRate>},
    {attributes::deviceCounterTimingTypes, timingTypes},
    // Only the timing chip knows what these mean.
    {10634, askTimingChip<input>},
    {10654, askTimingChip<input>},
    {12254, askTimingChip<input>},
    {9506, askTimingChip<output>},
    {10635, askTimingChip<output>},
    {10657, askTimingChip<output>},
    {10658, askTimingChip<output>},
    {12123, askTimingChip<output>},
    {12138, askTimingChip<output>},
    {12255, askTimingChip<output>},
};

}

tAnswers counterAnswers()
{
    return answers;
}

}
