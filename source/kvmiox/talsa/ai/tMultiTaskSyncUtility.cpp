#include "kvmiox/talsa/ai/tMultiTaskSyncUtility.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/timingModes.h"
#include "kvmiox/talsa/ai/timingCapsJSON.h"

namespace nKVMEX100::tMultiTaskSyncUtility
{
namespace
{

using namespace nKVMRX100;

constexpr uint32_t noUpperLimit = std::numeric_limits<uint32_t>::max();

tCaseInsensitiveWString terminalName(const tChassisClock& chassis, tWideView timebase)
{
    return tCaseInsensitiveWString::joined({u"/", chassis.deviceName, u"/", timebase});
}

// A timebase isn't offered when the user has chosen another.
bool takesPart(const tChassisClock& chassis, uint32_t rate)
{
    const bool isChosen = chassis.timebaseRate.isSetByUser() || chassis.timebaseSource.isSetByUser();
    return !isChosen || std::abs(chassis.timebaseRate.currentValue - rate) <= defaultTolerance;
}

template <class tTimebase> void append(tVector<tTimebase>& list, tTimebase timebase, tStatus2& status)
{
    if (!checkAllocation(timebase, status)) return;
    list.append(std::move(timebase));
    checkAllocation(list, status);
}

uint32_t divisorOfTimingMode(const tModuleScan& scan, tStatus2& status)
{
    const tTimingModes& modes = *scan.product.aiCaps.module->timingModes;
    const tTimingMode* mode = findCapsEntryByID(modes.entries, scan.adcTimingMode, status);
    return mode ? mode->divisor : 0;
}

// How long the module needs for one scan, in ticks of 80 MHz.
uint32_t ticksOfScan(const tModuleScan& scan, tStatus2& status)
{
    const tModuleAICaps& ai = *scan.product.aiCaps.module;
    if (ai.channelTicks)
    {
        // The converter goes through its channels in order, up to the last that is wanted.
        const tChannelList channels = scan.product.channelCaps->analogInput;
        auto count = static_cast<uint32_t>(channels.size());
        while (count > 0 &&
               std::count(scan.channelNames.begin(), scan.channelNames.end(), channels[count - 1].name) == 0)
            --count;
        return count * *ai.channelTicks;
    }
    if (ai.replicationTicks != 0 && ai.timingModes) return divisorOfTimingMode(scan, status);
    if (scan.channelCount == 1) return ai.leastConvertTicks.oneChannel;
    return ai.leastConvertTicks.severalChannels * (ai.multiplexed ? scan.channelCount : 1);
}

// The divisors that make a sample period of at least these ticks of 80 MHz, without exceeding the highest sample rate.
// An undivided timebase is never offered.
tDivisorRange divisorsThatLast(uint32_t ticks, uint32_t rate, double maximumSampleRate)
{
    const double seconds = static_cast<double>(ticks) / clockRate::timebase80MHz;
    return {std::max({ceilToUInt32(seconds * rate), ceilToUInt32(rate / maximumSampleRate), 2u}), noUpperLimit};
}

// Adds the timebases for a module that isn't delta-sigma. It takes any clock that leaves it time for a scan, so each
// timebase has a least divisor. The framework also wants to know the divisors that leave time for the module's
// replicationTicks.
void addRangeDivisorTimebases(tVector<tRangeDivisorTimebase>& list, const tChassisClock& chassis,
                              const tModuleScan& scan, tStatus2& status)
{
    const uint32_t ticks = ticksOfScan(scan, status);
    const uint32_t replicationTicks = scan.product.aiCaps.module->replicationTicks;
    const auto add = [&](const char16_t* name, uint32_t rate) {
        if (status.isError() || !takesPart(chassis, rate)) return;
        append(list,
               {terminalName(chassis, name), rate, divisorsThatLast(ticks, rate, chassis.maximumSampleRate),
                divisorsThatLast(replicationTicks != 0 ? replicationTicks : ticks, rate, chassis.maximumSampleRate)},
               status);
    };
    const tTimebaseCaps& divided = *chassis.product.timebaseCaps;
    for (size_t i = 0; i < divided.names.size(); ++i)
        add(divided.names[i], floorToInteger(divided.baseRate / divided.divisors[i] + 0.5));
    for (const tReferenceClock& clock : chassis.product.chassisCaps->referenceClocks)
        add(clock.name, floorToInteger(clock.rate));
    std::ranges::sort(list, {}, &tRangeDivisorTimebase::rate);
}

// The lowest and the highest sample rate of a delta-sigma module, in hertz.
tLimits sampleRatesOf(const tProductDescriptor& module)
{
    const tOversampleCaps& caps = *module.aiCaps.module->oversample;
    return {module.timebaseCaps->baseRate / caps.largestDivisor, module.timebaseCaps->baseRate / caps.smallestDivisor};
}

// The divisors that bring the timebase down to a rate at which the module can run, in ascending order. A delta-sigma
// module can divide only by a factor of one of its modes, and by a further step.
tVector<uint32_t> selectDiscreteDivisors(const tProductDescriptor& module, double rate)
{
    const tOversampleCaps& caps = *module.aiCaps.module->oversample;
    const tLimits sampleRates = sampleRatesOf(module);
    tVector<uint32_t> divisors;
    for (const tOversampleMode& mode : caps.modes)
    {
        const tCountLimits steps = mode.divisors.most != 0 ? mode.divisors : tCountLimits{1, caps.largestDivisor};
        for (uint64_t step = steps.least; step <= steps.most; ++step)
        {
            const auto divisor = static_cast<uint32_t>(mode.factor * step);
            if (rate / divisor + defaultTolerance <= sampleRates.low) break;
            if (rate / divisor - defaultTolerance < sampleRates.high) divisors.append(divisor);
        }
    }
    makeAscendingSet(divisors);
    return divisors;
}

// Adds the timebases for a delta-sigma module that takes its own from outside. It can run from the reference clocks of
// the chassis.
void addDiscreteDivisorTimebases(tVector<tDiscreteDivisorTimebase>& list, const tChassisClock& chassis,
                                 const tModuleScan& scan, tStatus2& status)
{
    for (const tReferenceClock& clock : chassis.product.chassisCaps->referenceClocks)
    {
        const uint32_t rate = floorToInteger(clock.rate);
        if (status.isError() || !takesPart(chassis, rate)) continue;
        const tVector<uint32_t> divisors = selectDiscreteDivisors(scan.product, rate);
        append(list, {terminalName(chassis, clock.name), rate, divisors, divisors}, status);
    }
    std::ranges::sort(list, {}, &tDiscreteDivisorTimebase::rate);
}

// Adds the timebases that a delta-sigma module makes from a reference clock. Each oversample mode offers the highest
// rate that it gives as a timebase, and a module with ADC timing modes has only the one that fits its present mode.
void addSingleRefClkTimebases(tVector<tRangeDivisorSingleRefClkTimebase>& list, const tChassisClock& chassis,
                              const tModuleScan& scan, tStatus2& status)
{
    const tModuleAICaps& ai = *scan.product.aiCaps.module;
    const tTimebaseCaps& timebase = *scan.product.timebaseCaps;
    const uint32_t requiredFactor = ai.timingModes ? divisorOfTimingMode(scan, status) : 0;
    for (const tOversampleMode& mode : ai.oversample->modes)
    {
        if (status.isError() || (requiredFactor != 0 && requiredFactor != mode.factor)) continue;
        const tDivisorRange divisors{1, ai.oversample->largestDivisor / mode.factor};
        const uint32_t rate = floorToInteger(sampleRatesOf(scan.product).high / mode.factor);
        const auto refClkRate = static_cast<uint32_t>(clampedCast<int32_t>(timebase.referenceClockRate.value_or(0)));
        append(list,
               {{terminalName(chassis, timebase.referenceClockNames.front()), rate, divisors, divisors}, refClkRate},
               status);
    }
}

}

void fillModuleCaps(tTaskTimingCaps& caps, const tChassisClock& chassis, const tModuleScan& scan, tStatus2& status)
{
    const tModuleAICaps* ai = scan.product.aiCaps.module;
    if (!ai || !chassis.product.chassisCaps) report(status, statuses::missingObject);
    if (status.isError()) return;

    const bool singleReference = ai->oversample && scan.product.timebaseCaps->singleReference;
    if (singleReference)
        addSingleRefClkTimebases(caps.rangeDivisorSingleRefClkTimebases, chassis, scan, status);
    else if (ai->oversample)
        addDiscreteDivisorTimebases(caps.discreteDivisorTimebases, chassis, scan, status);
    else
        addRangeDivisorTimebases(caps.rangeDivisorTimebases, chassis, scan, status);
    if (!status.isError()) caps.refClkNarrowed = singleReference;
}

void mergeModuleCaps(std::span<const tTaskTimingCaps> modules, tTaskTimingCaps& merged, tStatus2& status)
{
    withPlainStatus(status, [&](tPlainStatus& record) { intersectTimingCaps(modules, merged, record); });
}

void writeCapsJSON(std::span<const tTaskTimingCaps> modules, tCaseInsensitiveWString& json, tStatus2& status)
{
    tTaskTimingCaps merged;
    mergeModuleCaps(modules, merged, status);
    withPlainStatus(status, [&](tPlainStatus& record) {
        if (!merged.discreteDivisorTimebases.empty())
            writeDiscreteDivisorCapsJSON(merged.discreteDivisorTimebases, json, record);
        else if (!merged.rangeDivisorTimebases.empty())
            writeRangeDivisorCapsJSON(merged.rangeDivisorTimebases, json, record);
        else
            writeSingleRefClkCapsJSON(merged.rangeDivisorSingleRefClkTimebases, json, record);
    });
}

}
