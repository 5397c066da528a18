// The ways of a digital task's clocks and triggers: through filters, into both segments, and out to terminals.
#include "digitalCases.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvtmx5ru/tFilterLineManager.h"
#include "sim/terminalLines.h"

using namespace attributes;
using namespace digitalCases;
using namespace nKVMRX100;
using namespace nSimulation;
namespace triggerType = values::triggerType;

namespace
{

// Checks how the filters, timebases and exported signals of a digital input task turn into routes.
// Tasks are verified or committed on a simulated chassis, and the checks then look at the filter
// and routing records, at the connections in the simulation or at the edges on a terminal. Several
// cases change a committed task and commit again, because a filter that is no longer used must
// also take its records and routes away. Filter attributes are partly reached by their distance
// from the enable attribute, so those IDs have to stay in sequence.
TEST(DigitalRoutes, aFilterGoesWithItsSignalAndLeavesWithTheClock)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, parallel};
        tTestTask task(u"mod1/port0", lineInputs);
        setAll(task.clock(1000, 5), startEdge).set(sampleClockSource, u"PFI1");
        task.set(startTriggerFilterEnable, 1).set(startTriggerFilterMinimumPulseWidth, 1e-5);
        task.set(sampleClockFilterEnable, 1).set(sampleClockFilterMinimumPulseWidth, 2e-5).commit();

        // Keyed by the source, so the order in which the filter lines are listed does not matter.
        std::map<std::string, double> widths;
        for (const auto& line : theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines)
            widths[asciiOf(line.source)] = line.minimumPulseWidth;
        EXPECT_EQ(widths, (std::map<std::string, double>{{"PFI0", 1e-5}, {"PFI1", 2e-5}}));
        std::vector<std::string> attached;
        for (const auto* record : task.records<tKMODDeferredFilterRouteSettings>())
            for (const auto& name : record->terminalNames) attached.push_back(asciiOf(name));
        // On a controller the names have "?" in the place where an engine would be named. On usb
        // no such record is expected.
        const std::vector<std::string> ofAnyEngine{"/rack1/?/StartTrigger", "/rack1/?/SampleClock"};
        EXPECT_EQ(attached, chassis == controller ? ofAnyEngine : std::vector<std::string>());

        // The filter of the start trigger is still enabled, but without a trigger it has no
        // signal, which leaves the one of the sample clock.
        task.set(startTriggerType, triggerType::none).commit();
        EXPECT_EQ(theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines.size(), 1u);
        // The clock's filter also stays enabled in the attributes. On-demand timing has no sample
        // clock to filter, so both kinds of records must be empty.
        setAll(task, onDemand).read();
        EXPECT_TRUE(task.records<nKVTMX5X100::tFilterLineSettings>().empty());
        EXPECT_TRUE(task.records<tKMODDeferredFilterRouteSettings>().empty());
    }
}

// Of all deferred routes, run together.
std::string passthroughGroupsOf(const tTestTask& task)
{
    // The names are joined without a separator, so a match with one name also shows that a single
    // route carries it, and an empty result that none does.
    std::string groups;
    for (const auto* record : task.records<tDeferredRoutingSettings>())
        for (const tSharedRoute& route : record->routes) groups += route->options.passthroughGroup.value.c_str();
    return groups;
}

// Combines four signals with three sources: one inside the chassis, the same one for a module in
// the second segment, and a PFI terminal. The inside source needs a pair of filter lines and a
// route in the passthrough group of its segment; the PFI source needs neither.
TEST(DigitalRoutes, onlyASignalFromInsideTheChassisIsRoutedThroughAFilterOfItsSegment)
{
    const struct
    {
        tSettings settings;
        uint32_t sourceID, filterID;
        std::string terminal;
    } signals[] = {{startEdge, startTriggerDigitalSource, startTriggerFilterEnable, "di/StartTrigger"},
                   {referenceEdge, referenceTriggerDigitalSource, referenceTriggerFilterEnable, "di/ReferenceTrigger"},
                   {pauseLevel, pauseTriggerDigitalSource, pauseTriggerFilterEnable, "di/PauseTrigger"},
                   {{}, sampleClockSource, sampleClockFilterEnable, "di/SampleClock"}};
    const struct
    {
        const char* chassis;
        size_t slot;
        tWideView source;
        std::string group;
    } cases[] = {{usb, 0, u"te0/StartTrigger", "FilterableInternalTrigger"},
                 {twoSegments, 8, u"te0/StartTrigger", "Segment2FilterableInternalTrigger"},
                 {usb, 0, u"PFI0", ""}};
    for (const auto& c : cases)
        for (const auto& signal : signals)
        {
            SCOPED_TRACE(signal.terminal + ", case " + std::to_string(&c - cases));
            tTestBench bench(chassisWith(c.chassis, parallel, {c.slot}));
            tTestTask task(u"mod1/port0", lineInputs);
            // Set after the signal's own settings, so that it replaces the source that they name.
            setAll(task.clock(1000, 100), signal.settings).set(signal.sourceID, tCaseInsensitiveWString(c.source));
            // The attribute after the enable one is the minimum pulse width.
            task.set(signal.filterID, 1).set(signal.filterID + 1, 1e-5).commit();

            const auto& lines = theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines;
            ASSERT_EQ(lines.size(), 1u);
            // For a PFI source both lines are noLine and therefore equal; for an inside source
            // both are real and differ. Together the three checks rule out a pair that is half
            // filled.
            EXPECT_EQ(lines[0].from.line != lines[0].to.line, !c.group.empty());
            EXPECT_EQ(lines[0].from.line != nKVTMX5X100::noLine, !c.group.empty());
            EXPECT_EQ(lines[0].to.line != nKVTMX5X100::noLine, !c.group.empty());
            EXPECT_EQ(passthroughGroupsOf(task), c.group);
            // Without the filter the signal must leave the passthrough group at the next commit,
            // although its source is the same.
            EXPECT_EQ(passthroughGroupsOf(task.set(signal.filterID, 0).commit()), "");
        }
}

// The width is rounded up to whole ticks of the timebase. At 1 MHz, 2.5 µs are 2.5 ticks and
// become 3 µs; at 100 kHz they are a quarter of a tick and become 10 µs. A PFI terminal needs a
// rate from the user, and a rate that contradicts a timebase known to the chassis is refused.
TEST(DigitalRoutes, aFilterCountsItsWidthInTheTimebaseThatTheUserNames)
{
    const std::pair<tSettings, uint32_t> signals[] = {
        {{{sampleClockSource, u"PFI0"}}, sampleClockFilterEnable},
        {startEdge, startTriggerFilterEnable},
        {referenceEdge, referenceTriggerFilterEnable},
        {pauseLevel, pauseTriggerFilterEnable},
    };
    const struct
    {
        const char16_t* timebase;
        double rate; // 0 for the one that the chassis knows
        double width;
        int32_t code;
    } cases[] = {{u"PFI3", 1e6, 3e-6, 0},
                 {u"100kHzTimebase", 0, 1e-5, 0},
                 {u"PFI3", 0, 0, statuses::timebaseMismatch},
                 {u"100kHzTimebase", 1e6, 0, statuses::timebaseMismatch},
                 {u"/nobody/PFI3", 1e6, 0, statuses::deviceNotFound}};
    tTestBench bench{parallel};
    for (const auto& [settings, enable] : signals)
        for (const auto& c : cases)
        {
            SCOPED_TRACE(std::to_string(enable) + ", case " + std::to_string(&c - cases));
            tTestTask task(u"mod1/port0", lineInputs);
            // Counted from the enable attribute, 1 is the width, 2 the source of the timebase and
            // 3 its rate.
            setAll(task.clock(1000, 100), settings).set(enable, 1).set(enable + 1, 2.5e-6).set(enable + 2, c.timebase);
            // Left unset instead of set to 0, so that these rows show what happens when the user
            // names no rate.
            if (c.rate != 0) task.set(enable + 3, c.rate);
            const tStatus2 refusal = task.verify().takeStatus();
            EXPECT_EQ(refusal.code(), c.code);
            // The width in the rows that are refused is a filler and must not be compared.
            if (refusal.isError()) continue;

            const nKVTMX5X100::tFilterLine line = theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines[0];
            EXPECT_NEAR(line.minimumPulseWidth, c.width, 1e-12);
            nSimulation::tDevice& rack = bench.device("rack1");
            // A line number means something only together with its device, so both are compared.
            EXPECT_EQ(std::pair(line.timebase.device, line.timebase.line),
                      std::pair(rack.guid, terminalLine(rack, asciiOf(c.timebase))));
        }
}

// No source is set here, so the filter is put on the chassis's own clock. The counts 0, 1 and 2
// show that the pulses still arrive a millisecond apart.
TEST(DigitalRoutes, aFilterOnTheOnboardClockLetsItsSamplesThrough)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, parallel};
        tTestTask task(u"mod1/port0", lineInputs);
        task.clock(1000, 3).set(sampleClockFilterEnable, 1).set(sampleClockFilterMinimumPulseWidth, 2e-5).commit();
        EXPECT_EQ(theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines.size(), 1u);
        tLineClock().showOn(bench.device("mod1"));
        EXPECT_EQ(task.read(3).at(0), (tValues{0, 1, 2}));
    }
}

// Counts the rising edges on PFI2. The sample clock gives five, the last at 4 ms, and a trigger
// gives one, when PFI0 rises at 20.5. The change cases give five, for the counts 1, 3, 5, 7 and 9;
// a count appears half a millisecond ahead of its time, which puts the last at 8.5.
TEST(DigitalRoutes, exportedSignalsShowOnTheirTerminals)
{
    const struct
    {
        tSettings settings;
        uint32_t exportID;
        uint64_t pulses;
        double last;
    } cases[] = {{{}, sampleClockExportTerminals, 5, 4},
                 {startEdge, startTriggerExportTerminals, 1, 20.5},
                 {referenceEdge, referenceTriggerExportTerminals, 1, 20.5},
                 {changeDetection, changeDetectionExportTerminals, 5, 8.5},
                 {changeDetection + unbuffered, changeDetectionExportTerminals, 5, 8.5}};
    for (const char* chassis : {usb, controller})
        for (const auto& c : cases)
        {
            // The row is recognized by its place in the table, so moving rows means changing the
            // index.
            if (chassis == controller && &c == &cases[4]) continue; // it has no changes without a buffer
            SCOPED_TRACE(std::string(chassis) + ", case " + std::to_string(&c - cases));
            tTestBench bench{chassis, parallel};
            tTestTask task(u"mod1/port0", lineInputs);
            setAll(task.clock(1000, 5), c.settings).set(c.exportID, nameList(u"PFI2")).commit();
            const tLineClock clock;
            clock.showOn(bench.device("mod1"));
            clock.toggle(bench.device("rack1"), "PFI0", {20.5});
            // Waits for the five samples, so that the pulses lie in the past when the edges are
            // counted up to now.
            task.read(5);
            const tEdges edges =
                terminalOf(bench.device("rack1"), "PFI2").signal().countEdges(tEdge::rising, clock.at(0), now(), 100);
            EXPECT_EQ(edges.count, c.pulses);
            EXPECT_NEAR(secondsOf(edges.last), secondsOf(clock.at(c.last)), 1e-6);
        }
}

// With slots 8 and 9 the routes belong to the second segment. With slots 0 and 9 the task spans
// both, and the outer timebase has to reach each of them; the same task therefore stands in two
// rows, one for each connection.
TEST(DigitalRoutes, timebaseAndExportsAreRoutedInTheSegmentsOfTheTask)
{
    // An outer timebase comes with its rate. Here 12 kHz divided by 12 gives the 1 kHz of the
    // task.
    const tSettings outerTimebase{{sampleClockTimebaseSource, u"PFI0"}, {sampleClockTimebaseRate, 12e3}};
    const struct
    {
        std::vector<size_t> slots;
        tSettings settings;
        std::string connection;
    } cases[] = {
        {{8, 9}, {{startTriggerExportTerminals, nameList(u"PFI1")}}, "/rack1/Segment2/di/StartTrigger -> /rack1/PFI1"},
        {{8, 9},
         outerTimebase + tSettings{{sampleClockTimebaseActiveEdge, values::edge::falling}},
         "/rack1/PFI0 -> /rack1/Segment2/di/SampleClockTimebase (2)"},
        {{0, 9}, outerTimebase, "/rack1/PFI0 -> /rack1/Segment1/di/SampleClockTimebase"},
        {{0, 9}, outerTimebase, "/rack1/PFI0 -> /rack1/Segment2/di/SampleClockTimebase"}};
    for (const auto& c : cases)
    {
        tTestBench bench(chassisWith(twoSegments, parallel, c.slots));
        tTestTask task(u"mod1/port0", lineInputs);
        setAll(task.add(u"mod2/port0", lineInputs).clock(1000, 5), c.settings).commit();
        EXPECT_TRUE(isConnected(c.connection));
    }
}

}
