// PLACEHOLDERS (see drafts.h): counters, ports and rates of counter and digital modules.
#pragma once

#include "kvmiorlp/catalogue/placeholderChassis.h"
#include "kvmiorlp/catalogue/placeholderModules.h"

namespace nKVMRX100::catalogue::placeholder
{

inline constexpr uint32_t counterSampleClockDivisor = 2;

inline constexpr const char* moduleCounterExpert = "nKVMEX100::tKMODCartridgeCIDeviceExpert";
inline constexpr auto q195Counter = channelType(channelCapsKind::counter, moduleCounterExpert, edgesFrequencyAndPeriod);
inline constexpr auto q197Counter = channelType(channelCapsKind::counter, moduleCounterExpert, everyMeasurement);

// The counters of a module, and behind them the channel that tells their status.
template <tRun counters>
constexpr auto ownCounters = [] {
    auto records = channelTable<runDrafts<true, byPosition, counters, tRun{u"_ctrStatus", counters.type}>>;
    for (size_t i = 0; i + 1 < records.size(); ++i) records[i].parentName = carriedCounterNames[i];
    return records;
}();

// The counters of the chassis as a parallel module offers them. In the second half of the largest chassis, other
// counters stand behind the same names.
inline constexpr const char* borrowingExpert = "nKVMEX100::tKMODCartridgeParallelCtrDeviceExpert";
inline constexpr auto borrowedCounter = channelType(channelCapsKind::counter, borrowingExpert, chipUsages);
inline constexpr auto borrowedOutput = channelType(channelCapsKind::counter, borrowingExpert, pulseFrequency);

inline constexpr auto borrowedCounters = [] {
    const char16_t* inSecondSegment[] = {u"_ctr4", u"_ctr5", u"_ctr6", u"_ctr7", u"_freqout1"};
    auto records =
        channelTable<runDrafts<true, byPosition, run(u"ctr0-ctr3", borrowedCounter), run(u"freqout", borrowedOutput)>>;
    for (size_t i = 0; i < records.size(); ++i) records[i].secondSegmentParentName = inSecondSegment[i];
    return records;
}();

inline constexpr tInputAndOutput<uint32_t> digitalRates{10'000'000, 10'000'000};
inline constexpr tPort eightInputs{8, tPortDirection::input};
inline constexpr tPort eightOutputs{8, tPortDirection::output};
inline constexpr tPort eightLinesWithoutTristate{8, tPortDirection::bothWithoutTristate};
inline constexpr tPort serialInputs{32, tPortDirection::input};
inline constexpr tPort serialOutputs{32, tPortDirection::output};
inline constexpr tPortDirection bothWays = tPortDirection::both;
inline constexpr bool q217TellsFaultyChannels = false;

// It is inferred which digital modules are parallel, and that each of those borrows counters.
constexpr void makeParallel(tModuleDraft& m)
{
    m.dio->portKind = portKind::parallelModule;
    m.counter = tModuleCounterCaps{};
    m.channels.counter = borrowedCounters;
    m.module.functionType = moduleFunction::parallelDigital;
    m.module.kindEnumeration = kindEnumeration::parallel;
}

constexpr void makeSerial(tModuleDraft& m)
{
    m.dio->portKind = portKind::serialModule;
    m.dio->rates = {1'000'000, 500'000};
    m.module.functionType = moduleFunction::serialDigital;
    m.module.kindEnumeration = kindEnumeration::serial;
}

}
