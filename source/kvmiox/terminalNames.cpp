/*
 * Builds the terminal names of the timing engines at compile time and picks one by signal and
 * engine index. The two public lookups choose a table by the chassis's scheme, cut it down to the
 * engines that have the signal, and leave the choice of name to lookUp. The group name for
 * filtered triggers is chosen separately, by segment.
 */
#include "kvmiox/terminalNames.h"

#include "kvdiagu/tReport.h"
#include "kvmior/records/timingEngineNames.h"

#include <span>

namespace nKVMEX100
{
namespace
{

namespace engines = nKVMRX100::timingEngineNames;

// The endings of the names, in the order of tEngineSignal.
constexpr std::u16string_view signals[] = {u"",
                                           u"/SampleClock",
                                           u"/SampleClockTimebase",
                                           u"/StartTrigger",
                                           u"/PauseTrigger",
                                           u"/ReferenceTrigger",
                                           u"/SamplePulse",
                                           u"/SampleStart",
                                           u"/ScanInProgress"};

// The names of all signals of one engine. They are put together by the compiler, since views of them are handed out.
struct tEngineTerminals
{
    constexpr tEngineTerminals() = default;
    constexpr explicit tEngineTerminals(std::u16string_view engine)
    {
        for (size_t i = 0; i < std::size(signals); ++i)
            std::ranges::copy(signals[i], std::ranges::copy(engine, names[i]).out);
    }

    // The zeros end each name. The longest ending, "/SampleClockTimebase", has 20 characters, so
    // an engine name of three letters makes 23 and leaves one zero. A longer engine name needs a
    // larger array.
    char16_t names[std::size(signals)][24] = {};
};

template <size_t count> constexpr auto terminalsOf(const std::u16string_view (&names)[count])
{
    std::array<tEngineTerminals, count> terminals;
    for (size_t i = 0; i < count; ++i) terminals[i] = tEngineTerminals(names[i]);
    return terminals;
}

constexpr auto namedInputs = terminalsOf(engines::namedInput);
constexpr auto namedOutputs = terminalsOf(engines::namedOutput);
constexpr auto numberedInputs = terminalsOf(engines::numberedInput);
constexpr auto numberedOutputs = terminalsOf(engines::numberedOutput);
constexpr tEngineTerminals wildcards(engines::wildcard);

using tEngines = std::span<const tEngineTerminals>;

// Of the engines that have the signal.
tWideView lookUp(tEngines candidates, tEngineSignal signal, uint32_t engine, tStatus2& status)
{
    // The plus turns the array into a pointer, so the view isn't built from the whole array of 24
    // characters.
    if (engine < candidates.size()) return +candidates[engine].names[static_cast<size_t>(signal)];
    // anyEngine is too large to pass the index test above. It still fails when no engine has the
    // signal, since the candidates are then empty.
    if (engine == anyEngine && !candidates.empty()) return +wildcards.names[static_cast<size_t>(signal)];
    report(status, statuses::internalFault);
    return {};
}

}

tWideView inputEngineTerminal(tEngineSignal signal, uint32_t engineScheme, uint32_t engine, tStatus2& status)
{
    const bool numbered = engineScheme == chassisKind::controller;
    tEngines candidates = numbered ? tEngines(numberedInputs) : tEngines(namedInputs);
    // From samplePulse on, only the first three named engines remain: index 2 finds a name, index
    // 3 reports a fault. This relies on the order of namedInput.
    if (signal >= tEngineSignal::samplePulse) candidates = candidates.first(numbered ? 0 : 3);
    return lookUp(candidates, signal, engine, status);
}

tWideView outputEngineTerminal(tEngineSignal signal, uint32_t engineScheme, uint32_t engine, tStatus2& status)
{
    tEngines candidates = engineScheme == chassisKind::controller ? tEngines(numberedOutputs) : tEngines(namedOutputs);
    // Emptying the candidates makes lookUp report the fault, for anyEngine too.
    if (signal >= tEngineSignal::referenceTrigger) candidates = {};
    return lookUp(candidates, signal, engine, status);
}

tNarrowView terminalGroups::filterableInternalTrigger(uint32_t segmentCount, uint32_t segment, tStatus2& status)
{
    constexpr tNarrowView ofSegment[] = {"Segment1FilterableInternalTrigger", "Segment2FilterableInternalTrigger"};
    // With two segments, segment 1 gives the "Segment2" name and segment 2 is a fault. With a
    // single segment the number is ignored.
    if (segmentCount > 1 && segment >= std::size(ofSegment)) report(status, statuses::internalFault);
    if (status.isError()) return {};
    return segmentCount > 1 ? ofSegment[segment] : "FilterableInternalTrigger";
}

}
