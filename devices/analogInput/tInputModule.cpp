#include "analogInput/tInputModule.h"

#include "analogInput/comparator.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "sim/resources.h"
#include "tConversions.h"

#include <cmath>

using namespace nKVMRX100;
using nKVRTL100::iDriverProxyProvider;

namespace nSimulation
{
namespace
{

// The ways in which the trigger circuit can compare, by their codes in its record. All others go high above the level.
namespace comparatorMode
{
constexpr int32_t below = 0;
constexpr int32_t window = 2;
constexpr int32_t belowWithHysteresis = 4;
}

// Rounds to the nearest code, and stops at the ends of the converter's range.
int64_t quantize(double code, double lowest, double highest)
{
    return std::isnan(code) ? 0 : std::llround(std::clamp(code, lowest, highest));
}

// Writes a number with its least significant byte first.
void put(int64_t code, std::span<uint8_t> place)
{
    for (uint8_t& byte : place)
    {
        byte = static_cast<uint8_t>(code);
        code >>= 8;
    }
}

bool isSameRange(const tKFPXScaledRange& a, const tKFPXScaledRange& b)
{
    return a.high.unit == b.high.unit && valueToDouble(a.low) == valueToDouble(b.low) &&
           valueToDouble(a.high) == valueToDouble(b.high);
}

std::string channelName(const tChannelCapsBlock& channels, int32_t index)
{
    for (const tChannelList list : {channels.analogInput, channels.internalInput})
        if (const auto found = std::ranges::find(list, index, &tChannelCaps::index); found != list.end())
            return nameOf(*found);
    return {};
}

// Makes a signal that goes high beyond one code of the channel's converter, and low again beyond the other.
tDigitalSignal thresholdComparator(const tInputChannel& channel, bool isHighAbove, double upper, double lower)
{
    return comparatorFromNow([=](tTime time, bool wasHigh) {
        const double code = channel.input->convert(time, channel.weight);
        return code > upper ? isHighAbove : code < lower ? !isHighAbove : wasHigh;
    });
}

}

void tInputChannel::sample(tTime time, std::span<uint8_t> place) const
{
    if (current)
    {
        put(quantize(current->convert(time, currentWeight), lowestCode, highestCode), place.first(place.size() / 2));
        place = place.subspan(place.size() / 2);
    }
    put(quantize(input->convert(time, weight) + leadOffset / weight, lowestCode, highestCode), place);
}

void tModuleSampler::sample(tTime tick, std::span<uint8_t> place) const
{
    // Two clocks of one rate may round their edges apart, so a conversion that seems to come just behind the tick
    // belongs to it.
    constexpr tTime slack = std::chrono::nanoseconds(1);
    const tTime time = conversions ? conversions->countEdges(tEdge::rising, {}, tick + slack, countless).last : tick;
    for (size_t i = 0; i < channels.size(); ++i) channels[i].sample(time, place.subspan(i * sampleBytes, sampleBytes));
}

tInputModule::tInputModule(tDevice& chassis, iDriverProxyProvider& runtime, uint32_t frontEndID, tStatus2& status)
    : _chassis(&chassis)
{
    tAIScanningFrontEndSettings record;
    if (readRecordOf(runtime, frontEndID, record, status))
        _device = tSimulation::inUse()->findDevice(record.module.resource.getGUID());
    _product = _device && _device->parent == chassis.guid ? productOf(*_device) : nullptr;
    if (!_product || !_product->aiCaps.module) report(status, statuses::unknownPrimitive);
    if (status.isError()) return;

    _place = slotPlaceOf(chassis, *_device);
    _readBlocks(runtime, record.module, status);
    for (const auto& channel : record.frontEnd.channels) _addChannel(channel);
    if (!_product->aiCaps.module->multiplexed) _sortChannels();
}

// A module with a converter for each channel sends them by their own numbers, not in the order of the task. The ground
// isn't such a channel: whatever measures it keeps its place.
void tInputModule::_sortChannels()
{
    const auto isGround = [&](const tInputChannel& channel) {
        return std::ranges::count(_product->aiCaps.module->inputSources, channel.index,
                                  &tInputSource::physicalChannel) != 0;
    };
    std::vector<tInputChannel> others;
    std::ranges::remove_copy_if(_channels, std::back_inserter(others), isGround);
    std::ranges::stable_sort(others, {}, &tInputChannel::index);
    auto next = others.begin();
    for (tInputChannel& channel : _channels)
        if (!isGround(channel)) channel = *next++;
}

// The blocks of its slot are whoever holds them, and the front end has to name the same.
void tInputModule::_readBlocks(iDriverProxyProvider& runtime, const tModulePartAddress& named, tStatus2& status)
{
    const auto holder = [&](std::string_view block) {
        return holderOf(*_chassis, block, static_cast<int32_t>(_place.position));
    };
    const auto primitive = [&](uint32_t id) {
        return castTo<tSimulatedPrimitive>(runtime.getPrimitiveSupervisor(id, status));
    };
    const auto ifHolds = [&](uint32_t id, std::string_view block) {
        return id == holder(block) ? id : noRuntimePrimitiveID;
    };
    using namespace resourceNames;

    const auto subsystemID = holderOf(*_device, inputSubsystem, 0);
    _hasSubsystem = runtime.getPrimitiveSupervisor(subsystemID, status) != nullptr;
    tKMODCartridgeMiscSettings misc;
    tKMODCartridgeFIFOSettings fifo;
    _fifo = readRecordOf(runtime, holder(cartridgeDataMemory), fifo, status);
    _blocks = {_fifo, readRecordOf(runtime, ifHolds(named.miscID, cartridgeMiscellaneous), misc, status),
               primitive(ifHolds(named.processorID, cartridgeProcessor)),
               primitive(named.usesSPI ? ifHolds(named.spiID, cartridgeSPI) : holder(cartridgeHSI))};
    _resolution = misc.resolutionBits;
    _frameBytes = fifo.frameBytes;

    tAnalogTriggerSettings trigger;
    const auto* circuit = readRecordOf(runtime, holderOf(*_device, analogTrigger, 0), trigger, status);
    if (circuit && trigger.enabled) _comparator = {circuit, trigger.mode, trigger.upperCode, trigger.lowerCode};
}

void tInputModule::_addChannel(const tAIScanningFrontEndSettings::tFrontEndChannel& record)
{
    const std::string name = channelName(*_product->channelCaps, record.physicalChannel);
    tInputChannel& channel =
        _channels.emplace_back(tInputChannel{&analogInputOf(*_device, name), record.physicalChannel});
    if (record.leadOffsetSwitch) channel.leadOffset = channel.input->leadOffset;
    if (const tPowerCaps* power = _product->powerCaps)
    {
        channel.current = &analogInputOf(*_device, name + "Current");
        channel.weight = 1 / std::exp2(power->fractionBits.voltage);
        channel.currentWeight = 1 / std::exp2(power->fractionBits.current);
        channel.lowestCode = INT32_MIN;
        channel.highestCode = INT32_MAX;
        return;
    }
    const auto isChosen = [&](const tKFPXScaledRange& range) { return isSameRange(range, record.range); };
    if (std::ranges::none_of(_product->aiCaps.module->ranges, isChosen)) _hasItsRanges = false;

    const double low = valueToDouble(record.range.low);
    const double codes = std::exp2(std::min(_resolution, 32u));
    // A device that says it is simulated has two codes less, and the library reckons with that.
    channel.weight = (valueToDouble(record.range.high) - low) / (_device->saysItIsSimulated ? codes - 2 : codes);
    channel.lowestCode = low < 0 ? -codes / 2 : 0;
    channel.highestCode = channel.lowestCode + codes - 1;
}

void tInputModule::takeTiming(const tInputTimingControllerSettings& record)
{
    // The delay is counted without what the sync pulse itself takes to get through.
    constexpr uint32_t syncLatency = 2;
    if (record.resource.getGUID() != _device->guid) return;
    const tTimingEngineRecord& engine = record.timing.engine;
    _timing = {engine.convertEnabled ? engine.convertDivisor : 0,
               uint64_t{engine.oversampleFactor} * engine.decimationDivisor,
               std::max(engine.totalDelayCount + syncLatency, static_cast<uint32_t>(engine.timebaseTicks)) -
                   static_cast<uint32_t>(engine.timebaseTicks),
               {engine.triggerChannels.begin(), engine.triggerChannels.end()}};
    if (engine.recordCount != 0)
        _timing->ownPlan = tRunPlan{
            .ticks = engine.postTriggerCount, .pretriggerTicks = engine.pretriggerCount, .records = engine.recordCount};
}

tSimulatedTerminal& tInputModule::_slotTerminal(const char* name) const
{
    return terminalOf(*_chassis, _place.name + "/" + name);
}

const char* tInputModule::whySilent(const tEngineTerminals& engine, uint32_t widestSampleBytes) const
{
    using namespace controls::supervisor;
    for (const tSimulatedPrimitive* block : _blocks)
        if (!block || !block->hasAccepted(commit)) return "a block of its slot isn't committed";
    if (!_fifo->hasAccepted(prepareStart)) return "its FIFO isn't started";
    if (!_hasSubsystem) return "its subsystem wasn't claimed";
    if (!_timing) return "it has no timing controller";
    if (!_hasItsRanges) return "it lacks the range of a channel";
    const uint32_t sampleBytes = _product->powerCaps ? sizeof(uint64_t) : widestSampleBytes;
    if (_channels.empty() || _frameBytes != _channels.size() * sampleBytes)
        return "its frame isn't that of its channels";
    return _whyNotClocked(engine);
}

// A module that is paced by its own timer needs the task's trigger. That comes on the line which brought the sync pulse
// before.
bool tInputModule::_hearsTriggerThroughTimer(const tEngineTerminals& engine) const
{
    const tSimulatedTerminal* timer = _slotTerminal("ConvertPulse").source();
    const tSimulatedTerminal& trigger =
        _timing->ownPlan->pretriggerTicks != 0 ? engine.referenceTrigger : engine.startTrigger;
    return timer && (timer->isFedBy(trigger) || timer->isFedBy(engine.referenceTrigger));
}

// Follows the routes from the engine to the module's converters, which differ with the kind of module.
const char* tInputModule::_whyNotClocked(const tEngineTerminals& engine) const
{
    const tSimulatedTerminal& sampleClock = engine.sampleClock;
    if (_timing->ownPlan)
    {
        if (!_hearsTriggerThroughTimer(engine)) return "the trigger doesn't reach it through a timer";
    }
    else if (!_slotTerminal("Interrupt").isFedBy(sampleClock))
        return "the sample clock doesn't reach its slot";
    if (_product->timebaseCaps->deltaSigma)
    {
        const tSimulatedTerminal& line = _slotTerminal("ConvertPulse");
        if (!line.source() || !terminalOf(*_device, "SyncPulse").isFedBy(line)) return "no sync pulse is routed to it";
        const bool hasTimebase = terminalOf(*_device, "ai/SampleClockTimebase").signal().frequencyAt(now()) > 0;
        return hasTimebase && _timing->oversampleDivisor != 0 ? nullptr : "its converters have no clock";
    }
    if (_slotTerminal("TimerTimebase").signal().frequencyAt(now()) <= 0) return "its slot's timer has no timebase";

    const bool isMultiplexed = _product->aiCaps.module->multiplexed;
    const tSimulatedTerminal& converter = terminalOf(*_device, isMultiplexed ? "ai/ConvertClock" : "ai/SampleClock");
    const bool isPaced = converter.isFedBy(sampleClock) || converter.isFedBy(terminalOf(*_chassis, "Software"));
    return isPaced && (!isMultiplexed || _timing->convertDivisor != 0) ? nullptr : "its converters have no clock";
}

uint32_t tInputModule::syncDelayTicks() const
{
    return _timing && _product->timebaseCaps->deltaSigma ? _timing->delayTicks : 0;
}

tModuleSampler tInputModule::start(uint32_t syncDelayTicks, std::vector<tTerminalHold>& holds) const
{
    tModuleSampler sampler{_channels, _frameBytes / static_cast<uint32_t>(_channels.size()), nullptr};
    if (_product->timebaseCaps->deltaSigma)
    {
        const long double timebase = terminalOf(*_device, "ai/SampleClockTimebase").signal().frequencyAt(now());
        const long double chassisRate = productOf(*_chassis)->timebaseCaps->baseRate;
        sampler.conversions =
            std::make_shared<tConversions>(terminalOf(*_device, "SyncPulse").signal(),
                                           timebase / _timing->oversampleDivisor, timeOf(syncDelayTicks / chassisRate));
        holds.push_back(terminalOf(*_device, "ai/SampleClock").drive(sampler.conversions));
    }
    if (const tAnalogTriggerCaps* trigger = _product->aiCaps.module->analogTrigger)
        holds.push_back(terminalOf(*_device, "AnalogComparisonEvent")
                            .drive(trigger->sampleCompare ? _sampleComparison() : _comparatorOutput()));
    return sampler;
}

// The trigger circuit watches the first channel of the scan. Its codes are coarser than the converter's, and start at
// the low end of the range.
tDigitalSignal tInputModule::_comparatorOutput() const
{
    if (!_comparator || !_comparator->primitive->hasAccepted(controls::supervisor::prepareStart)) return nullptr;
    const tInputChannel& channel = _channels.front();
    const double step = std::exp2(_resolution) / std::exp2(_product->aiCaps.module->analogTrigger->codeBits);
    const double upper = channel.lowestCode + _comparator->upperCode * step;
    const double lower = channel.lowestCode + _comparator->lowerCode * step;

    using namespace comparatorMode;
    const int32_t mode = _comparator->mode;
    if (mode != window) return thresholdComparator(channel, mode != below && mode != belowWithHysteresis, upper, lower);
    return comparatorFromNow([=](tTime time, bool) {
        const double code = channel.input->convert(time, channel.weight);
        return code >= lower && code <= upper;
    });
}

// Modules that compare samples have no trigger circuit. Their output goes low for an instant whenever one of the listed
// channels crosses its level.
tDigitalSignal tInputModule::_sampleComparison() const
{
    std::vector<tDigitalSignal> crossings;
    for (const tTriggerChannelEntry& entry : _timing->triggerChannels)
    {
        const auto channel = std::ranges::find(_channels, static_cast<int32_t>(entry.scanCode), &tInputChannel::index);
        if (channel == _channels.end()) continue;
        const double level = static_cast<int32_t>(entry.levelCode);
        const double band = entry.hysteresisCode;
        crossings.push_back(entry.slope == values::edge::rising
                                ? thresholdComparator(*channel, true, level, level - band)
                                : thresholdComparator(*channel, false, level + band, level));
    }
    return inverted(anyRisingEdge(std::move(crossings)));
}

}
