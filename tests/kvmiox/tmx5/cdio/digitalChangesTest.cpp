// Digital input that takes a sample whenever a watched line changes.
#include "digitalCases.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvmior/records/digitalLineRecords.h"
#include "sim/routing.h"

using namespace attributes;
using namespace digitalCases;
using namespace nKVMRX100;
using namespace nSimulation;

namespace
{

// Runs digital input tasks on simulated chassis and checks that an edge on a watched line, not a
// clock, takes the samples. Most cases build a bench, make a task, lay the change detection
// settings over it with setAll and commit, then let a tLineClock drive the module's lines and
// read. The port shows a running millisecond count, so the value of a sample tells which change
// took it. Other cases stop at verification and compare records or refusals.
TEST(DigitalChanges, aChangeOfAnyWatchedLineInEitherSegmentGivesOneSample)
{
    const struct
    {
        const char* chassis;
        tSettings settings;
    } cases[] = {{usb, {}},         {usb, unbuffered},         {timeKeeping, unbuffered}, {controller, {}},
                 {twoSegments, {}}, {twoSegments, unbuffered}, {controller, singlePoint}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        // The names are compared as pointers, so a row has to hold the shared constant and not a
        // literal with the same text.
        const bool hasOneSlot = c.chassis == timeKeeping;
        // Slot 9 puts the second module of the two-segment chassis into the other segment, so the
        // two watched lines lie in different ones.
        tTestBench bench(chassisWith(c.chassis, parallel,
                                     hasOneSlot ? std::vector<size_t>{0}
                                                : std::vector<size_t>{0, c.chassis == twoSegments ? 9u : 5u}));
        tTestTask task(u"mod1/port0", lineInputs);
        if (!hasOneSlot) task.add(u"mod2/port0/line0:1", lineInputs);
        setAll(task, changeDetection + c.settings).set(risingEdgeLines, nameList(u"mod1/port0/line3"));
        task.set(fallingEdgeLines, nameList(hasOneSlot ? u"mod1/port0/line4" : u"mod2/port0/line4")).commit();
        const tLineClock clock;
        clock.showOn(bench.device("mod1"));
        if (!hasOneSlot) clock.showOn(bench.device("mod2"));
        tValues seen;
        for (int n = 0; n < 5; ++n) seen.push_back(task.read().at(0).at(0));
        EXPECT_EQ(seen, (tValues{8, 24, 32, 40, 56}));
    }
}

// Takes one task through changing lists of watched lines. A slot dropped from the list must lose
// its record, and a slot with a whole port watched still gets a single one.
TEST(DigitalChanges, onlyTheSlotsThatAreWatchedNowHaveRecordsAndEachIsNamedOnce)
{
    for (const tSettings& settings : {changeDetection, changeDetection + unbuffered})
    {
        tTestBench bench{parallel, parallel, parallel, serialInput};
        tTestTask task(u"mod1/port0", lineInputs);
        const auto expectWatched = [&](const char16_t* lines, const std::vector<int32_t>& slots, size_t ports) {
            // Verifying twice would show duplicates if records were added to those of the pass
            // before instead of replacing them.
            task.set(risingEdgeLines, nameList(lines)).verify().verify();
            std::vector<int32_t> found;
            for (const auto* record : task.records<tTMX5ChangeDetectionSettings>())
                found.push_back(record->resource.getIndex());
            EXPECT_EQ(found, slots);
            EXPECT_EQ(theRecord<tKMODMultiCartridgeChangeDetectionSettings>(task).modules.changeDetectionIDs.size(),
                      slots.size());
            EXPECT_EQ(task.records<tKMODChassisImmedDigSettings>().size(), ports);
        };
        setAll(task, settings);
        expectWatched(u"mod1/port0/line1, mod2/port0, mod3/port0/line0", {0, 1, 2}, 3);
        // Slot 2 is watched while the task still reads mod1, which makes two ports.
        expectWatched(u"mod3/port0/line7", {2}, 2);
        task.set(changeDetectionFlag, 0);
        // With the flag at 0 the watched slot keeps its detection record, but the number of port
        // records falls to 1.
        expectWatched(u"mod2/port0/line7", {1}, 1);
        EXPECT_EQ(task.set(risingEdgeLines, nameList(u"mod4/port0/line0")).verify().takeCode(), -201020);
    }
}

TEST(DigitalChanges, changesThatNobodyReadInTimeAreToldAsAnOverflow)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    setAll(task, changeDetection + unbuffered).get<uint32_t>(inputOverflow);
    EXPECT_EQ(task.takeCode(), -200973);
    task.commit();
    const tLineClock clock;
    clock.showOn(bench.device("mod1"));
    task.read();
    EXPECT_EQ(task.get<uint32_t>(inputOverflow), 0u);
    waitUntil(clock.at(10));
    EXPECT_EQ(task.get<uint32_t>(inputOverflow), 1u);

    task.stop().set(sampleTimingType, values::sampleTimingType::onDemand).commit();
    EXPECT_EQ(task.get<uint32_t>(inputOverflow), 0u) << "a task that watches nothing misses nothing";
}

TEST(DigitalChanges, aTaskInTheSecondSegmentHearsOfAChangeInTheFirst)
{
    for (const tSettings& settings : {changeDetection, changeDetection + unbuffered})
    {
        tTestBench bench(chassisWith(twoSegments, parallel, {1, 9}));
        tTestTask task(u"mod2/port0", lineInputs);
        setAll(task, settings).commit();
        const tLineClock clock;
        clock.showOn(bench.device("mod1"));
        clock.showOn(bench.device("mod2"));
        EXPECT_EQ(task.read(3).at(0), (tValues{1, 3, 5}));
        EXPECT_TRUE(isConnected("/rack1/Segment1/Slot8/Oversample -> /rack1/Segment2/Slot8/Oversample"));
        task.unreserve();
        EXPECT_EQ(connections(), std::vector<std::string>());
    }
}

TEST(DigitalChanges, aLineOfAnotherChassisCannotBeWatched)
{
    tTestBench bench{usb, parallel, network, parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    const tStatus2 refusal =
        setAll(task, changeDetection).set(fallingEdgeLines, nameList(u"mod2/port0/line1")).verify().takeStatus();
    EXPECT_EQ(refusal.code(), -200648);
    EXPECT_TRUE(descriptionText(refusal).ends_with("108:\"mod2/port0/line1\"")) << descriptionText(refusal);
}

TEST(DigitalChanges, cannotClockTheLinesOfASerialModule)
{
    tTestBench bench{parallel, serialInput};
    tTestTask task(u"mod2/port0", lineInputs);
    const tStatus2 refusal = setAll(task, changeDetection).verify().takeStatus();
    // The line is compared as well because the code alone is not enough: a watched line on a
    // serial module is refused with the same one.
    EXPECT_EQ(std::pair(refusal.code(), refusal.line()), std::pair(-201020, 939u));
}

TEST(DigitalChanges, aFiniteTaskWithoutABufferEndsAfterItsCount)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    setAll(task.clock(1000, 2), changeDetection + unbuffered).commit();
    tLineClock().showOn(bench.device("mod1"));
    // The read asks for three samples but the count of 2 ends the task after the changes to 1 and
    // 3, which leaves sampleMissing as the status.
    EXPECT_EQ(task.read(3, 1).at(0), (tValues{1, 3}));
    EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
}

}
