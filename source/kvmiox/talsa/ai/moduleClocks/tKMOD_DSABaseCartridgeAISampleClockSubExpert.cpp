/*
 * Does the work of a delta-sigma sample clock that is the same however the oversample mode was
 * picked. The pick is held in _chosen and _oversampleRate; the sample rate, the channel delays and
 * much of the module's timing record are derived from these two, so a mode must be in place before
 * commit. Commit brings up the timebase first, then asks the derived class for its delay counts,
 * fills the record and compiles the routes of the sync pulse last. Delays are counted in ticks of
 * the chassis's timebase and published in seconds.
 */
#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/ai/moduleClocks/deltaSigmaClocks.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

using namespace nKVMRX100;
using nKVMRXLP100::tDiscreteSampleRateCaps;

namespace nKVMEX100
{
namespace
{

// The pulse travels in two hops: from the source named by the attribute, inverted, to the slot's
// ConvertPulse line, and from there to the module's own sync pulse terminal.
constexpr tRouteRow syncRows[] = {
    {.deferred = true,
     .defaultsToChassis = true,
     .source = valueOf(attributes::syncPulseSource),
     .destination = inSlot(u"ConvertPulse"),
     .polarity = alwaysInverted},
    {.deferred = true, .source = inSlot(u"ConvertPulse"), .destination = onDevice(terminalNames::syncPulse)}};

}

void tKMOD_DSABaseCartridgeAISampleClockSubExpert::initialize(tStatus2& status)
{
    _timebase.initialize(status);
    tModuleSampleClock::initialize(status);
    _module.attributes.addAttributes(listOf(&_lowestRate, &_totalDivisor, &_clockDelay, &_syncPulseSource,
                                            &_delayWithAdded, &_ownDelay, &_addedDelay),
                                     status);
    // The first row reads its source from the syncPulseSource attribute, so that attribute is
    // added to the module before the routes are set up.
    _syncRoutes.initialize(*_module.context, syncRows, &_module.attributes, status);
}

// The file and line are those of the caller, so that an error points there. The answer is also
// null when the status already held an error on entry, even if the module has modes.
const tOversampleCaps* tKMOD_DSABaseCartridgeAISampleClockSubExpert::_oversampleCaps(const char* sourceFile,
                                                                                     uint32_t line,
                                                                                     tStatus2& status) const
{
    const auto& caps = _module.caps().oversample;
    if (!caps || caps->modes.empty()) report(status, statuses::missingObject, sourceFile, line);
    return status.isError() ? nullptr : &*caps;
}

// The chassis may have proposed a limit below the module's own. The module then answers with the highest rate that it
// can do within that.
void tKMOD_DSABaseCartridgeAISampleClockSubExpert::_updateRateLimits(double lowest, double highest, tStatus2& status)
{
    const double asked = _highestRate.userDesiredValue;
    // A proposal that equals the module's own limit within the tolerance doesn't count as lower,
    // so rounding alone doesn't lead into this branch.
    if (isSet(_highestRate) && tTolerantDouble{asked, toleranceOf(_oversampleRate)} < highest)
    {
        _highestRate.setValueIfChanged(highestRateWithin(*_module.caps().oversample, _oversampleRate, asked), status);
        return;
    }
    _highestRate.setValueIfChanged(highest, status);
    _lowestRate.setValueIfChanged(lowest, status);
}

void tKMOD_DSABaseCartridgeAISampleClockSubExpert::_finalizeClock(tStatus2& status)
{
    _qualifySource(status);
    // A divisor of 0 means that no division has been chosen; the rate then keeps its value.
    // Otherwise a timebase of 12.8 MHz with a total divisor of 256 gives 50 kHz.
    if (_chosen.divisor != 0) _rate.setValueIfChanged(_oversampleRate / _chosen.totalDivisor(), status);
    _totalDivisor.setValueIfChanged(_chosen.totalDivisor(), status);
}

// For example, with a chassis timebase of 80 MHz and a module timebase of 12.8 MHz, the period is
// 6.25 ticks, rounded up to 7. Settling for 10 periods takes 62.5 ticks, and the wait of 7 - 2
// brings the module's own share to 67.5. An added delay of 1 microsecond is 80 ticks, so the total
// is 147.5, cut to 147.
tKMOD_DSABaseCartridgeAISampleClockSubExpert::tDelayCounts tKMOD_DSABaseCartridgeAISampleClockSubExpert::_countDelay(
    double settlingPeriods, const char* sourceFile, uint32_t line, tStatus2& status)
{
    const double chassisRate = _chassisRate();
    const double timebase = _timebase.getTimebaseRate(status);
    tDelayCounts counts{.timebasePeriod = clampedCast<int32_t>(std::ceil(chassisRate / timebase)),
                        .added = ceilToInteger(chassisRate * _addedDelay.getValue(status))};
    // Besides settling, every module waits one period of its timebase, less the 2 ticks that the sync pulse takes to
    // get through.
    const double own = settlingPeriods * chassisRate / timebase + (counts.timebasePeriod - 2.0);
    const double largest = _module.context->chassisCaps().largestDelayCount;
    // A sum equal to the largest count is refused too, and the negated comparison also catches a
    // NaN. The maximum in the error is the added delay that still fits beside the module's own
    // share.
    if (!(largest > counts.added + own))
        report(status, statuses::delayTooLongForChassis, sourceFile, line)
            .attribute(reportItem::requestedValue, _addedDelay.getID())
            .item(reportItem::maximum, (largest - own) / chassisRate)
            .attributeWithValue(attributes::sampleClockTimebaseRate, timebase);
    counts.total = floorToUInt32(counts.added + own);
    return counts;
}

// With a total of 147, a period of 7 and 80 added ticks, 142 ticks are told with the added delay
// and 62 without it. The arithmetic is signed, so a total smaller than the period gives a negative
// number and doesn't wrap around.
void tKMOD_DSABaseCartridgeAISampleClockSubExpert::_updateInputDelays(double converterDelay, const tDelayCounts& counts,
                                                                      tStatus2& status)
{
    // The period of the timebase, less 2 ticks, isn't told to the chassis as a delay.
    const int64_t ticks = int64_t{counts.total} - counts.timebasePeriod + 2;
    _delayWithAdded.setValueIfChanged(converterDelay + static_cast<double>(ticks) / _chassisRate(), status);
    _ownDelay.setValueIfChanged(converterDelay + static_cast<double>(ticks - counts.added) / _chassisRate(), status);
}

void tKMOD_DSABaseCartridgeAISampleClockSubExpert::_updateChannelDelays(tStatus2& status)
{
    // Without a divisor the rate is 0, and channelDelay, which needs a chosen mode and divides by
    // the rate, isn't called.
    const double rate = _chosen.divisor != 0 ? _oversampleRate / _chosen.totalDivisor() : 0;
    _module.scanlist->forEach(status, [&](tChannel& channel) {
        _setChannelOffset(channel, _ticksUntilConverted(channel) / _module.timebase().baseRate, status);
        channel.setChannelClockValue(0, status);
        const double seconds = _chosen.divisor != 0 ? channelDelay(channel, rate, status) : 0;
        const bool inSamples = valueOfAttribute<int32_t>(channel, attributes::aiChannelDelayUnits, status) ==
                               values::digitalWidthUnits::sampleClockPeriods;
        // A delay of 0.8 ms at 50 kHz is stored as 40 when the channel counts in sample clock
        // periods, and as 0.0008 otherwise.
        setCurrentValue<double>(channel, attributes::aiChannelDelay, inSamples ? rate * seconds : seconds, status);
    });
}

// Answers the delay from the channel's terminals through its filters, in seconds.
double tKMOD_DSABaseCartridgeAISampleClockSubExpert::channelDelay(tChannel& channel, double rate,
                                                                  tStatus2& status) const
{
    const auto& rates = _chosen.mode->sampleRates;
    // Takes the first entry whose rate isn't below that of the clock. The tolerance lets an entry
    // match a rate that differs from it only by rounding.
    const tDiscreteSampleRateCaps* entry = std::ranges::find_if(rates, [&](const tDiscreteSampleRateCaps& candidate) {
        return tTolerantDouble{candidate.sampleRate, toleranceOf(_oversampleRate)} >= rate;
    });
    if (entry == rates.end())
        report(status, statuses::internalFault,
               "source\\kvmiox\\talsa\\ai\\tKMOD_DSABaseCartridgeAISampleClockSubExpert", 700);
    const auto condition =
        static_cast<uint32_t>(valueOfAttribute<int32_t>(channel, attributes::aiTransferCondition, status));
    const bool isFiltered = valueOfAttribute<uint32_t>(channel, attributes::aiFilterEnable, status) != 0;
    const auto measurement = static_cast<int32_t>(channel.getMeasurementTypeIndex(status));
    // This must stay ahead of the first use of the entry, which points past the end of the list
    // when the search has failed.
    if (status.isError()) return 0;
    double delay =
        tDiscreteSampleRateCaps::getRate(entry, channel.getChosenRange(), measurement, condition, isFiltered, status);

    // The catalogue has the delay of a filter in timebase periods, in seconds or in samples. Only in the last case are
    // the delays of converter and decimation added to it.
    const tFilterSettingsBlock& filter = channel.getFilterSettings();
    const auto rows = _module.caps().filters;
    // A row index outside the table means that there are no lists to look at, and the delay is
    // then taken in samples further down.
    if (filter.rowIndex < rows.size())
    {
        const auto& lists = rows[filter.rowIndex].valuesAtCutoff;
        if (!lists[1].empty()) return delay + filter.valuesAtCutoff[1] / _oversampleRate;
        if (!lists[2].empty()) return delay + filter.valuesAtCutoff[2];
    }
    // The index into delayTicks is 0 for a divisor of 1, 1 for an even divisor and 2 for any other
    // odd one: 4 gives 1, and 3 gives 2.
    if (!_module.timebase().singleReference)
        delay += entry->delaySamples / rate +
                 entry->delayTicks[_chosen.divisor == 1 ? 0 : _chosen.divisor % 2 + 1] / _oversampleRate;
    const tDecimation* decimation = _chosen.decimation();
    return delay + (filter.valuesAtCutoff[0] + (decimation ? decimation->delaySamples : 0)) / rate;
}

void tKMOD_DSABaseCartridgeAISampleClockSubExpert::setCollectors(tDeferredRoutingSettings& clock,
                                                                 tDeferredRoutingSettings& syncPulse)
{
    _routes.setCollector(clock);
    _syncRoutes.setCollector(syncPulse);
}

void tKMOD_DSABaseCartridgeAISampleClockSubExpert::commit(tStatus2& status)
{
    if (!_chosen.mode) report(status, statuses::missingObject);
    _timebase.commit(status);
    // Leaves before the mode is used below, as it may be null here.
    if (status.isError()) return;
    const tDelayCounts counts = _computeDelayCounts(status);
    const double highestRate = _highestRate.getValue(status);
    // The record is written only after the delays and the highest rate have been obtained without
    // error, so a failure up to here leaves it as it was.
    if (status.isError()) return;

    tTimingEngineRecord& record = *_module.record;
    // The converters run freely, so there is no convert clock to divide.
    record.convertDivisor = 0;
    record.decimationDivisor = _chosen.divisor;
    record.oversampleFactor = _chosen.mode->factor;
    // Rounded up to whole milliseconds: 300 Hz gives 4, and any rate of 1 kHz or more gives 1.
    record.ratePeriodMilliseconds = ceilToInteger(1000 / highestRate);
    record.delayedStart = 1;
    record.timebaseTicks = counts.timebasePeriod;
    record.totalDelayCount = counts.total;
    _syncRoutes.compile(status);
}

// Runs in the reverse order of initialize: the sync pulse goes first, and the timebase, on which
// the clock rests, goes last.
void tKMOD_DSABaseCartridgeAISampleClockSubExpert::release(tStatus2& status)
{
    _syncRoutes.release(status);
    tModuleSampleClock::release(status);
    _timebase.release(status);
}

// The routes of the sync pulse are all deferred, and so have no operations.
void tKMOD_DSABaseCartridgeAISampleClockSubExpert::addControlOperations(tStep step, tControlList& list,
                                                                        tStatus2& status) const
{
    addInTurn(step, list, status, _timebase.routes(), _routes);
}

}
