#include "kvkiwano/numbers.h"
#include "kvmiorlp/timingModes.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/talsa/ai/moduleClocks/deltaSigmaClocks.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMOD_DSARefClockCartridgeAISampleClockSubExpert";

constexpr tRouteRow slotRow[] = {{.deferred = true,
                                  .source = chosenBy(attributes::sampleClockSource),
                                  .destination = inSlot(u"Interrupt"),
                                  .polarity = polarityChosenBy(attributes::sampleClockActiveEdge)}};

}

void tKMOD_DSARefClockCartridgeAISampleClockSubExpert::initialize(tStatus2& status)
{
    tKMOD_DSABaseCartridgeAISampleClockSubExpert::initialize(status);
    _routes.initialize(*_module.context, slotRow, &_module.attributes, status);
}

void tKMOD_DSARefClockCartridgeAISampleClockSubExpert::coerce(tStatus2& status)
{
    _usesCartridgeTimer = valueOfAttribute<int32_t>(_module.scanlist->front(), attributes::aiTransferCondition,
                                                    status) == values::inputDataTransferCondition::cartridgeTimer;
    _timebase.prepare(status);
    const tOversampleCaps* caps = _oversampleCaps(sourceFile, 162, status);
    if (!caps) return;
    _oversampleRate = _module.timebase().baseRate;
    returnToWish(_rate, status);
    if (!_chosen.mode) _chosen.mode = &caps->modes[0];
    selectADCTimingMode(status);

    const double factor = _chosen.mode->factor;
    // A sample period has to be long enough to send a scan, in whole periods of the oversample mode.
    const double leastDivisor = std::max(std::ceil(scanTicks() / factor), 1.0);
    const double highest = std::min({_oversampleRate / (leastDivisor * factor), _oversampleRate / caps->smallestDivisor,
                                     _highestRate.userDesiredValue});
    _updateRateLimits(_oversampleRate / caps->largestDivisor / factor, highest, status);
    _chosen.divisor = findDivisorForRate(*_chosen.mode, _oversampleRate, _rate.getValue(status));
    _finalizeClock(status);

    const tDelayCounts counts = _computeDelayCounts(status);
    _updateInputDelays(converterDelay(status), counts, status);
    _updateChannelDelays(status);
}

// A module on its own timer keeps the samples, and sends them later. So only a task without it is limited by the time
// for sending.
uint32_t tKMOD_DSARefClockCartridgeAISampleClockSubExpert::scanTicks() const
{
    if (_usesCartridgeTimer) return 0;
    return _module.caps().channelTicks.value_or(0) * static_cast<uint32_t>(_module.scanlist->size());
}

tKMOD_DSARefClockCartridgeAISampleClockSubExpert::tFilterWishes tKMOD_DSARefClockCartridgeAISampleClockSubExpert::
    gatherFilterWishes(tStatus2& status) const
{
    tFilterWishes wishes;
    tDoubleAttribute* cutoff = nullptr;
    bool agree = true;
    _module.scanlist->forEach(status, [&](tChannel& channel) {
        const tU32Attribute* enable = typedAttribute<uint32_t>(channel, attributes::aiFilterEnable, status);
        cutoff = typedAttribute<double>(channel, attributes::aiFilterDelay, status);
        if (status.isError() || !enable->isSetByUser()) return;
        if (enable->userDesiredValue == 0) wishes.isOneOff = true;
        if (enable->userDesiredValue == 0 || !cutoff->isSetByUser()) return;
        if (!wishes.cutoff) wishes.cutoff = cutoff->userDesiredValue;
        agree = agree && *wishes.cutoff == cutoff->userDesiredValue;
    });
    if (!_module.caps().timingModes->filterFollowsMode) wishes.cutoff.reset();
    if (wishes.cutoff && !agree && !status.isError()) reportChannelsDiffer(*cutoff, __FILE__, __LINE__, status);
    return wishes;
}

// A mode that the user has named comes first. Next, a channel without a filter needs the mode that has none. Then comes
// the default mode, unless the user leaves the choice to the module, or asks for the filter of a certain mode, or a
// controller wants the module to keep up. In those cases the rate decides.
const tTimingMode* tKMOD_DSARefClockCartridgeAISampleClockSubExpert::findADCTimingMode(tStatus2& status)
{
    const tADCTimingModes modes(_module);
    const tFilterWishes wishes = gatherFilterWishes(status);
    const int32_t desired = modes.desiredCode(status);
    if (_module.scanlist->isADCTimingModeSet(status) && desired != adcModeCode::automatic)
    {
        if (desired == adcModeCode::fastest && wishes.isOneOff)
            report(status, statuses::conflictingSettings, sourceFile, 448)
                .attribute(reportItem::firstAttributeID, attributes::aiFilterEnable)
                .item(reportItem::firstAttributeValue, uint32_t{0})
                .attribute(reportItem::conflictingAttributeID, attributes::adcTimingMode)
                .valueOf(reportItem::attributeValue, attributes::adcTimingMode, values::adcTimingMode::timingMode5);
        return modes.find(desired, status);
    }
    if (wishes.isOneOff) return modes.find(adcModeCode::unfiltered, status);
    if (!wishes.cutoff && desired != adcModeCode::automatic &&
        (_module.scanlist->hasADCTimingMode(status) || !_module.context->numbersEngines()))
        return modes.find(_module.caps().timingModes->defaultMode, status);

    const uint32_t period = floorToUInt32(_oversampleRate / _rate.getValue(status));
    const uint32_t least =
        scanTicks() != 0 ? std::max(scanTicks(), ceilToUInt32(_oversampleRate / _highestRate.userDesiredValue)) : 1;
    if (!wishes.cutoff) return modes.slowestWithin(period, least, status);
    const tTimingMode* fitting = withDroppedStatus([&](tStatus2& noneFits) {
        return findEntryForRateAndDivisor(modes.entries(), period, least, *wishes.cutoff, noneFits);
    });
    return fitting ? fitting : modes.fastest(status);
}

void tKMOD_DSARefClockCartridgeAISampleClockSubExpert::selectADCTimingMode(tStatus2& status)
{
    const tTimingMode* mode = _module.caps().timingModes ? findADCTimingMode(status) : nullptr;
    if (!mode || status.isError()) return;
    _module.scanlist->forEach(status, [&](tChannel& channel) {
        if (tU32Attribute* enable = typedAttribute<uint32_t>(channel, attributes::aiFilterEnable, status))
            enable->setValueIfChanged(mode->mode == adcModeCode::fastest || enable->userDesiredValue != 0, status);
    });
    tADCTimingModes(_module).select(mode, status);

    const auto& oversampleModes = _module.caps().oversample->modes;
    const tOversampleMode* matching = std::ranges::find(oversampleModes, mode->divisor, &tOversampleMode::factor);
    if (matching != oversampleModes.end()) _chosen.mode = matching;
}

double tKMOD_DSARefClockCartridgeAISampleClockSubExpert::converterDelay(tStatus2& status) const
{
    const tADCTimingModes modes(_module);
    const int32_t code = modes.currentCode(status);
    const tTimingMode* mode =
        code == adcModeCode::none || code == adcModeCode::automatic ? nullptr : modes.find(code, status);
    return mode ? mode->conversionDelayTicks / _chassisRate() : 0;
}

// The module also waits for slower ones, so that all samples are taken together. It waits less than one sample period,
// because whole periods don't shift its samples.
tKMOD_DSARefClockCartridgeAISampleClockSubExpert::tDelayCounts tKMOD_DSARefClockCartridgeAISampleClockSubExpert::
    _computeDelayCounts(tStatus2& status)
{
    tDelayCounts counts = _countDelay(0, sourceFile, 351, status);
    const double own = converterDelay(status);
    // The delay of the slowest module is what the chassis has asked for. The current value is only what an earlier
    // round has arrived at, perhaps in a slower mode.
    const double wanted = _ownDelay.userDesiredValue;
    const double period = 1 / _rate.getValue(status);
    if (status.isError() || !(wanted > own && own > 0)) return counts;

    const double remainder = std::fmod(wanted - own, period) * _chassisRate();
    const uint32_t waited = tTolerantDouble{remainder} == period * _chassisRate() ? 0 : ceilToUInt32(remainder);
    const uint32_t largest = _module.context->chassisCaps().largestDelayCount;
    if (uint64_t{counts.total} + waited <= largest)
        counts.total += waited;
    else if (!_ownDelay.isSetByUser())
        report(status, statuses::moduleDelaysTooLong, sourceFile, 380);
    else
        report(status, statuses::delayTooLongForChassis, sourceFile, 376)
            .attribute(reportItem::requestedValue, _addedDelay.getID())
            .item(reportItem::maximum, (static_cast<double>(largest) - waited) / _chassisRate());
    return counts;
}

void tKMOD_DSARefClockCartridgeAISampleClockSubExpert::commit(tStatus2& status)
{
    if (status.isError()) return;
    _module.record->convertDelayTicks = 0;
    tKMOD_DSABaseCartridgeAISampleClockSubExpert::commit(status);

    const tExpertContext& context = *_module.context;
    tRoute& slot = _routes[0];
    // A module on its own timer must hear no sample clock, so its slot's line is held low.
    slot.setInverted(!_usesCartridgeTimer && _activeEdge.getValue(status) == values::edge::falling, status);
    slot.setSource(_usesCartridgeTimer ? fullTerminalName(context, context.chassis, u"Low", status)
                                       : _source.getValue(status),
                   status);
    slot.compile(status);
}

}
