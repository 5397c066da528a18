#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/ai/moduleClocks/multiplexedClocks.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMOD_MIOCartridgeAISampleClockSubExpert";

}

void tKMOD_MIOCartridgeAISampleClockSubExpert::initialize(tStatus2& status)
{
    static constexpr tRouteRow rows[] = {timerToInterrupt, clockToTimer};
    _convertClock.initialize(status);
    tTriggeredConverterClock::initialize(status);
    _module.attributes.addAttribute(_highestScanRate, status);
    _routes.initialize(*_module.context, rows, &_module.attributes, status);
}

void tKMOD_MIOCartridgeAISampleClockSubExpert::chooseADCTimingMode(tStatus2& status)
{
    const uint32_t conversions = _module.scanlist->getConversionCount(status);
    if (_module.caps().timingModes)
        _selectADCTimingMode(floorToUInt32(_module.timebase().baseRate / _rate.userDesiredValue / conversions), status);
}

void tKMOD_MIOCartridgeAISampleClockSubExpert::coerce(tStatus2& status)
{
    _convertClock.coerce(status);
    placeChannels(status);
    if (status.isError()) return;

    const double conversions = _module.scanlist->getConversionCount(status);
    const double delay = _convertClock.getDelay(values::timeUnits::seconds, status);
    const double addedTime = _module.caps().perScanTicks / _module.timebase().baseRate;
    // The conversions of a scan have to fit into its period. So have the delay, the added time and all convert periods
    // but the last, since the last conversion has to begin before the next clock.
    const auto scanRateAt = [&](double convertRate) {
        return std::min(convertRate / conversions, 1 / ((conversions - 1) / convertRate + delay + addedTime));
    };
    double present = scanRateAt(_convertClock.getConvertRate(status));
    double highest = scanRateAt(_convertClock.getHighestConvertRate(status));
    _scanMilliseconds = ceilToUInt32(1000 / present);
    if (_module.caps().isSlow) setCurrentValue<double>(_module.attributes, attributes::moduleScanRate, present, status);
    // A module that converts at its own pace doesn't limit the sample clock.
    if (_runsAtOwnPace(status)) present = highest = _highestRate.defaultValue;

    _highestRate.setValueIfChanged(highest, status);
    _highestScanRate.setValueIfChanged(_isOnDemand() ? std::numeric_limits<double>::infinity() : present, status);
    _singleConvert.setValueIfChanged(_wantsSingleConvert(), status);
    _qualifySource(status);
}

// The seconds from the convert clock to the moment when the result is there. While the ADC timing mode is left open,
// the fastest counts, since a higher rate would choose it.
double tKMOD_MIOCartridgeAISampleClockSubExpert::conversionDelay(tStatus2& status) const
{
    uint32_t ticks = _module.caps().conversionDelay;
    if (const tADCTimingModes modes{_module})
    {
        const tTimingMode* mode =
            modes.isLeftOpen(status) && !_isOnDemand() ? modes.fastest(status) : modes.current(status);
        if (mode) ticks = std::max(ticks, mode->conversionDelayTicks);
    }
    return ticks / _module.timebase().baseRate;
}

// Tells each channel when it is converted within the scan. Channels that only serve others have no time of their own
// when the ground is read only once, and those of a module that runs at its own pace never have.
void tKMOD_MIOCartridgeAISampleClockSubExpert::placeChannels(tStatus2& status)
{
    const bool zeroesOnce = _module.scanlist->autoZeroesOnce(status);
    const double delay = _convertClock.getDelay(values::timeUnits::seconds, status);
    const double convertRate = _convertClock.getConvertRate(status);
    const double sampleDelay = conversionDelay(status);
    const bool isUnpaced = _runsAtOwnPace(status);
    uint32_t place = 0;
    _module.scanlist->forEach(status, [&](tChannel& channel) {
        const bool isInScan = !(zeroesOnce && channel.isCompanionChannelNeeded(status));
        const bool isPaced = isInScan && !isUnpaced;
        _setChannelOffset(channel, isPaced ? sampleDelay + place / convertRate + delay : 0, status);
        channel.setChannelClockValue(isPaced ? place / convertRate + delay : 0, status);
        place += isInScan;
    });
}

void tKMOD_MIOCartridgeAISampleClockSubExpert::commit(tStatus2& status)
{
    _convertClock.commit(status);
    _routes.compile(status);
    if (status.isError()) return;
    _module.record->ratePeriodMilliseconds = _scanMilliseconds;
    if (_runsAtOwnPace(status)) _warnOfRateAboveSingleConvert(sourceFile, 497, status);
}

void tKMOD_MIOCartridgeAISampleClockSubExpert::release(tStatus2& status)
{
    tTriggeredConverterClock::release(status);
    _convertClock.release(status);
}

void tKMOD_MIOCartridgeAISampleClockSubExpert::addControlOperations(tStep step, tControlList& list,
                                                                    tStatus2& status) const
{
    addInTurn(step, list, status, _convertClock.routes(), _routes);
}

}
