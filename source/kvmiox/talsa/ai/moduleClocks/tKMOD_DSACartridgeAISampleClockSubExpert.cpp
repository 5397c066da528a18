#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/ai/moduleClocks/deltaSigmaClocks.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

// The slot's timer counts the clock delay at this rate.
constexpr double timerRate = clockRate::timebase80MHz;

}

void tKMOD_DSACartridgeAISampleClockSubExpert::initialize(tStatus2& status)
{
    static constexpr tRouteRow rows[] = {timerToInterrupt, clockToTimer, timerTimebase};
    tKMOD_DSABaseCartridgeAISampleClockSubExpert::initialize(status);
    _routes.initialize(*_module.context, rows, &_module.attributes, status);
}

void tKMOD_DSACartridgeAISampleClockSubExpert::coerce(tStatus2& status)
{
    _timebase.prepare(status);
    const tOversampleCaps* caps =
        _oversampleCaps("source\\kvmiox\\talsa\\ai\\tKMOD_DSACartridgeAISampleClockSubExpert", 191, status);
    if (!caps) return;
    _oversampleRate = _timebase.getTimebaseRate(status);
    _updateRateLimits(_oversampleRate / caps->largestDivisor, highestRate(*caps), status);
    returnToWish(_rate, status);
    _chosen = chooseOversampling(*caps, _oversampleRate, _rate.getValue(status));
    _finalizeClock(status);

    const tDelayCounts counts = _computeDelayCounts(status);
    _updateInputDelays(converterDelay(status), counts, status);
    _clockDelay.setValueIfChanged(std::ceil(_clockDelay.userDesiredValue * timerRate - defaultTolerance) / timerRate,
                                  status);
    _updateChannelDelays(status);
}

// A module may take a timebase that is faster than its converter's own. The rate then stops at the limit of the
// converter.
double tKMOD_DSACartridgeAISampleClockSubExpert::highestRate(const tOversampleCaps& caps) const
{
    if (!caps.limitedByRate) return _oversampleRate / caps.smallestDivisor;
    const double factor = caps.modes[0].factor;
    const double converterLimit = _module.timebase().secondRate / caps.smallestDivisor;
    return _oversampleRate /
           (factor * ceilToUInt32(_oversampleRate / converterLimit / factor, toleranceOf(_oversampleRate)));
}

tKMOD_DSACartridgeAISampleClockSubExpert::tDelayCounts tKMOD_DSACartridgeAISampleClockSubExpert::_computeDelayCounts(
    tStatus2& status)
{
    const tOversampleCaps& caps = *_module.caps().oversample;
    double periods = (caps.settlesForFixedDelay ? _chosen.fixedDelay() : 0) + _chosen.delayOfDivisor();
    const tTolerantDouble rate{_rate.getValue(status), toleranceOf(_oversampleRate)};
    if (rate == _oversampleRate / caps.smallestDivisor) periods = caps.settlingAtSmallestDivisor.value_or(periods);
    return _countDelay(periods, "source\\kvmiox\\talsa\\ai\\tKMOD_DSABaseCartridgeAISampleClockSubExpert", 530, status);
}

// Answers the seconds from the start of the converter to its first sample, with the slowest of the channels' filters.
double tKMOD_DSACartridgeAISampleClockSubExpert::converterDelay(tStatus2& status)
{
    const double rate = _rate.getValue(status);
    if (_module.caps().filters.empty())
        return _chosen.mode->delaySamples / rate + _chosen.fixedDelay() / _chassisRate();

    double filterSamples = 0;
    _module.scanlist->forEach(status, [&](tChannel& channel) {
        tFilterSettingsBlock filter;
        // The rate may still be the default, and not the task's. So a filter that doesn't fit is no error here, but
        // only when it is compiled.
        tStatus2 trial;
        channel.getFilterSubExpert().coerceDigitalFilter(rate, filter, trial);
        if (trial.code() != statuses::valueOutOfRange) status.merge(trial);
        filterSamples = std::max(filterSamples, filter.valuesAtCutoff[3]);
    });
    return _chosen.mode->delaySamples / rate + filterSamples / rate + _chosen.fixedDelayOfDecimation() / _chassisRate();
}

double tKMOD_DSACartridgeAISampleClockSubExpert::getInputGain() const
{
    const tDecimation* decimation = _chosen.mode ? _chosen.decimation() : nullptr;
    return decimation ? decimation->gain : 1;
}

void tKMOD_DSACartridgeAISampleClockSubExpert::commit(tStatus2& status)
{
    if (status.isError()) return;
    _module.record->convertDelayTicks = floorToInteger(_clockDelay.getValue(status) * timerRate + 0.5);
    tKMOD_DSABaseCartridgeAISampleClockSubExpert::commit(status);
    _routes.compile(status);
}

}
