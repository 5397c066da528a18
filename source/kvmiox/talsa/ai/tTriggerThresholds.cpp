/*
 * Turns trigger levels and windows from channel units into codes, and tells which values those
 * codes really stand for. The constructor settles the source range, the scale and the reach once,
 * and the conversions then only read them. A level goes through checkedLevel, which undoes the
 * scale and checks the reach, then to a code, and the value of that code is scaled back for the
 * caller. Failures are told through the status alone; a result is returned even then.
 */
#include "kvmiox/talsa/ai/tTriggerThresholds.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/ai/inputCalibrationDataRetrievers.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

namespace nKVMEX100
{

using nKVMRX100::tLimits;

// Tells computeScaling that a value is neither end of a range.
static constexpr uint32_t noBound = 1;

// Keeps references to the module and its caps and a pointer to the channel, so it must not outlive
// them. Without a channel there is no scaler, and channel units equal input units.
tTriggerThresholds::tTriggerThresholds(const tExpertContext& module, tKMODCartridgeAIChannelExpert* channel,
                                       tStatus2& status)
    : _module(module), _caps(*module.product->aiCaps.module->analogTrigger),
      _channel(channel), _sourceRange{_caps.defaultRange.low, _caps.defaultRange.high}
{
    if (status.isError()) return;
    if (channel)
    {
        const tRangeAndScaling chosen = channel->computeRangeAndScaling(status);
        _chosenRange = chosen.range;
        _sourceRange = {chosen.interval.low, chosen.interval.high};
        _scaler = channel->getChildScaler(status);
    }
    // The last code lies one step below the upper end of the range. With 8 bits on -10 to 10 a
    // step is 20 / 256 = 0.078125, so code 255 stands for 9.921875 and _reach ends there.
    const double codeCount = std::ldexp(1.0, static_cast<int>(_caps.codeBits));
    _codes = {0.0, codeCount};
    _reach = {interpolate(0, _codes, _sourceRange, status), interpolate(codeCount - 1, _codes, _sourceRange, status)};
}

// Without a scaler, inverted keeps what the caller put there, so it has to be set to false
// beforehand.
double tTriggerThresholds::toInput(double value, bool& inverted, tStatus2& status) const
{
    return _scaler ? _scaler->computeScaling(value, noBound, scalingDirection::unscaleFromChild, 0, inverted, status)
                   : value;
}

double tTriggerThresholds::toChannelUnits(double value, tStatus2& status) const
{
    bool inverted = false;
    return _scaler ? _scaler->computeScaling(value, noBound, scalingDirection::scaleToChild, 0, inverted, status)
                   : value;
}

double tTriggerThresholds::limitInChannelUnits(double value, uint32_t kind, tStatus2& status) const
{
    bool inverted = false;
    return _scaler ? _scaler->computeScaling(value, kind, scalingDirection::scaleToChild, 1, inverted, status) : value;
}

// A scale with a negative slope swaps the ends, so they are sorted again: with y = -2x, a reach of
// -10 to 9 gives 20 and -18, answered as -18 to 20.
tLimits tTriggerThresholds::reachInChannelUnits(tStatus2& status) const
{
    const double ofLow = limitInChannelUnits(_reach.low, boundKind::low, status);
    const double ofHigh = limitInChannelUnits(_reach.high, boundKind::high, status);
    return {std::min(ofLow, ofHigh), std::max(ofLow, ofHigh)};
}

// Blames the user's scale for a value that is within reach in the channel's units, but not at the module's input.
void tTriggerThresholds::blameScale(const tRequest& request, tStatus2& status) const
{
    if (!_channel || std::isnan(request.desired)) return;
    auto* task = castTo<nKVEXL200::iChannelTaskFacade>(_module.task, status);
    nKVEXL200::iChannelExpert* lowest = task ? task->getChannelExpert(_channel->getName(), status) : nullptr;
    if (!lowest) return;
    const tLimits scaled = reachInChannelUnits(status);
    bool inverted = false;
    withDroppedStatus([&](tStatus2& own) { return toInput(request.desired, inverted, own); });
    checkScaledRange(request.id, request.current, request.desired,
                     {_reach.low, _reach.high, scaled.low, scaled.high, inverted}, *lowest, attributes::aiScaleName,
                     status);
}

void tTriggerThresholds::reportOutOfRange(const tRequest& request, tLimits allowed, tStatus2& status) const
{
    auto error = report(status, statuses::valueOutOfRange);
    error.continuousRangeError(request.id, request.desired, allowed.low, allowed.high);
    if (_channel) error.item(reportItem::channelName, _channel->getName());
}

double tTriggerThresholds::checkedLevel(const tRequest& level, bool& inverted, tStatus2& status) const
{
    const double atInput = toInput(level.desired, inverted, status);
    // Both comparisons are false for NaN, so a NaN at the input is reported as out of range too.
    if (status.isError() || (atInput >= _reach.low && atInput <= _reach.high)) return atInput;
    blameScale(level, status);
    reportOutOfRange(level, reachInChannelUnits(status), status);
    return atInput;
}

// Answers the level at the module's input to which a signal has to get back before it can trigger again.
double tTriggerThresholds::checkedHysteresisLevel(bool above, const tRequest& level, const tRequest& hysteresis,
                                                  double inputLevel, bool aboveAtInput, tStatus2& status) const
{
    bool inverted = false;
    // A rising trigger rearms below its level and a falling one above it: level 5 with hysteresis
    // 1 gives 4 or 6.
    const double offset = above ? -hysteresis.desired : hysteresis.desired;
    double atInput = 0;
    // A hysteresis set by the user is applied in channel units and then converted. The default is
    // applied at the input and held within reach: with a reach of -10 to 10, a fraction of 0.01
    // and a rising level of -9.95, the result is -10, not -10.05.
    if (hysteresis.isSetByUser || _caps.defaultHysteresisFraction <= 0)
        atInput = toInput(level.desired + offset, inverted, status);
    else if (const double usual = _reach.high * _caps.defaultHysteresisFraction; aboveAtInput)
        atInput = std::max(inputLevel - usual, _reach.low);
    else
        atInput = std::min(inputLevel + usual, _reach.high);

    const bool isWithinReach = aboveAtInput ? atInput >= _reach.low : atInput <= _reach.high;
    if (isWithinReach && toInput(hysteresis.desired, inverted, status) <= _caps.maximumHysteresis) return atInput;

    const tLimits reach = reachInChannelUnits(status);
    const double widest =
        limitInChannelUnits(std::min(_caps.maximumHysteresis, _reach.high - _reach.low), boundKind::high, status);
    const double room = above ? level.desired - reach.low : reach.high - level.desired;
    // When the width itself is allowed, it is the rearm level that fails, so that level is checked
    // against the scale.
    if (widest >= hysteresis.desired)
        blameScale({hysteresis.id, level.desired + offset, level.current + offset, hysteresis.isSetByUser}, status);
    reportOutOfRange(hysteresis, {0, std::min(widest, room)}, status);
    return atInput;
}

// Finds the code next to a value. The comparator sees the signal before it is corrected, so its thresholds are given
// the same errors as the signal.
tTriggerThresholds::tStep tTriggerThresholds::nearestComparatorStep(double value, tStatus2& status) const
{
    if (!_channel) report(status, statuses::wrongInterface);
    if (status.isError()) return {};
    tVector<double> constants;
    if (auto* retriever = castTo<tKFPX_PCalCalibrationDataRetriever>(_channel->getCalibrationDataRetriever()))
        retriever->retrieve(constants, _chosenRange, status);

    const int resolution = static_cast<int>(_module.product->aiCaps.module->resolution);
    const double weight = std::ldexp(f64kDifference(_sourceRange, status), -resolution);
    // Without two constants the offset is 0 and the gain equals the weight, so the correction
    // cancels out.
    const double offset = constants.size() >= 2 ? constants[0] : 0;
    const double gain = constants.size() >= 2 ? constants[1] : weight;
    if (gain == 0) report(status, statuses::internalFault);

    const double high = _sourceRange.high.getValue(status);
    if (status.isError()) return {};
    const tF64kRange span = _caps.rawRange ? _sourceRange : tF64kRange{-high, high};
    // Adding 0.5 picks the nearest code. On -10 to 10 with 256 codes and no correction, 1.0 lies
    // at 140.8 and gets code 141, which stands for 1.015625.
    const auto code = clampedCast<uint16_t>(interpolate(value * weight / gain - offset, span, _codes, status) + 0.5);
    return {code, (interpolate(code, _codes, span, status) + offset) * gain / weight};
}

// Finds the codes of both levels for a module that compares samples, and changes the levels to those that the codes
// stand for.
void tTriggerThresholds::toSampleCodes(double& level, double& hysteresisLevel, tCoercedLevel& coerced,
                                       tStatus2& status) const
{
    tVector<double> line;
    if (_channel)
        if (auto* retriever = castTo<tBaseKFPX_AICalibrationDataRetriever>(_channel->getCalibrationDataRetriever()))
            retriever->getScalingCoefficients(line, *_channel, status);
    if (line.size() != 2 || line[1] == 0) report(status, statuses::internalFault);
    if (status.isError()) return;

    const double offset = line[0], gain = line[1];
    // The hysteresis code holds only a distance, so the side is noted while both levels are still
    // as requested.
    const double side = hysteresisLevel <= level ? -1 : 1;
    coerced.sampleCode = clampedCast<int16_t>(std::round((level - offset) / gain));
    coerced.hysteresisCode = clampedCast<uint16_t>(std::abs(hysteresisLevel - level) / gain + 0.5);
    // Must follow both codes, which need the requested levels. With offset 0 and gain 0.01, levels
    // 1.004 and 0.906 give codes 100 and 10, and become 1.00 and 0.90.
    level = coerced.sampleCode * gain + offset;
    hysteresisLevel = level + side * coerced.hysteresisCode * gain;
}

tCoercedLevel tTriggerThresholds::coerceLevel(bool above, const tRequest& level, const tRequest& hysteresis,
                                              tStatus2& status) const
{
    if (status.isError()) return {};
    bool inverted = false;
    double trigger = checkedLevel(level, inverted, status);
    // With y = -2x, a rising level of 4 is a falling one of -2 at the input. Hysteresis 1 then
    // rearms at 3, which is -1.5 there and so on the proper side.
    tCoercedLevel coerced{.above = above != inverted};
    double rearm = checkedHysteresisLevel(above, level, hysteresis, trigger, coerced.above, status);

    if (_caps.sampleCompare)
        toSampleCodes(trigger, rearm, coerced, status);
    else
    {
        const tStep first = nearestComparatorStep(trigger, status), second = nearestComparatorStep(rearm, status);
        coerced.comparatorCode = first.code;
        coerced.hysteresisCode = second.code;
        trigger = first.value;
        rearm = second.value;
    }
    coerced.level = toChannelUnits(trigger, status);
    // Measured between the values of the codes, so it includes the rounding of both.
    const double distance = coerced.level - toChannelUnits(rearm, status);
    coerced.hysteresis = std::max(0.0, above ? distance : -distance);
    return coerced;
}

tCoercedWindow tTriggerThresholds::coerceWindow(int32_t condition, const tRequest& top, const tRequest& bottom,
                                                tStatus2& status) const
{
    // Negated so that equal levels and NaN are refused as well.
    if (!(top.desired > bottom.desired))
        withSetting(report(status, statuses::minimumNotBelowMaximum), top.id, top.desired)
            .setting(bottom.id, bottom.desired);
    if (status.isError()) return {};

    bool inverted = false, bottomInverted = false;
    const double topAtInput = checkedLevel(top, inverted, status);
    const double bottomAtInput = checkedLevel(bottom, bottomInverted, status);
    const tStep ofTop = nearestComparatorStep(topAtInput, status);
    const tStep ofBottom = nearestComparatorStep(bottomAtInput, status);
    // A negative slope puts the top below the bottom at the input, so the codes change places,
    // while top and bottom stay as the channel sees them. With y = -2x, 4 and -4 become -2 and 2,
    // and upperCode comes from the bottom.
    return {.condition = condition,
            .upperCode = inverted ? ofBottom.code : ofTop.code,
            .lowerCode = inverted ? ofTop.code : ofBottom.code,
            .top = toChannelUnits(ofTop.value, status),
            .bottom = toChannelUnits(ofBottom.value, status)};
}

}
