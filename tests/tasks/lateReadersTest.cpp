// What becomes of the scans of a continuous task that nobody reads for a while.
#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/tCabledBench.h"
#include "fixtures/taskSettings.h"

using namespace attributes;
using namespace nSimulation;

namespace
{

// One row of the first test's table: what to plug together, what to read from it, and the settings
// that are applied after the clock is set.
struct tReader
{
    const char* chassis;
    const char* module;
    const char16_t* channels;
    nKVEXL200::tChannelOptions options{};
    // A row that gives its own settings replaces this whole list and doesn't add to it. So
    // changeDetection repeats the 40 scans, and the row with an empty list keeps the buffer size
    // that the task has without one.
    tSettings settings{{inputBufferSize, 40}};
};

constexpr char analog[] = "kMOD-Q155", deltaSigma[] = "kMOD-Q169", counters[] = "kMOD-Q197";
// The first test compares a row's module with parallel by address. A row must therefore name this
// constant and not repeat its text.
constexpr char parallel[] = "kMOD-Q199", serial[] = "kMOD-Q206";

const tSettings changeDetection{{sampleTimingType, values::sampleTimingType::changeDetection},
                                {risingEdgeLines, nameList(u"mod1/port0/line0")},
                                {inputBufferSize, 40}};

// The first line of the module changes each millisecond, for a third of a second.
void toggleLine(tTestBench& bench)
{
    // Only bit 0 of the port changes. It rises at odd milliseconds, so change detection on rising
    // edges gets a scan every 2 ms, 500 a second.
    std::vector<std::pair<tTime, uint32_t>> levels;
    for (uint32_t i = 1; i < 333; ++i) levels.emplace_back(now() + timeOf(i / 1000.0), i % 2);
    linesOf(bench, "mod1").apply(levels);
}

void letPass(double seconds)
{
    waitUntil(now() + timeOf(seconds));
}

// The greatest difference between the first channel and any other at one scan.
double differenceWithin(const tSamples& samples)
{
    // Samples are ordered by channel, then by scan. The first channel must be at least as long as
    // the others, as it is indexed with their scans. With one channel or none the result is 0.
    double greatest = 0;
    for (const std::vector<double>& channel : samples)
        for (size_t scan = 0; scan < channel.size(); ++scan)
            greatest = std::max(greatest, std::abs(channel[scan] - samples[0][scan]));
    return greatest;
}

}

TEST(LateReaders, areToldOnceOfLostScansAndGoOnWithTheOldestThatAreLeft)
{
    const tReader readers[] = {{usb, analog, u"mod1/ai0", {}, {}},
                               {network, analog, u"mod1/ai0"},
                               {controller, analog, u"mod1/ai0"},
                               {usb, deltaSigma, u"mod1/ai0"},
                               {usb, counters, u"mod1/ctr0"},
                               {controller, counters, u"mod1/ctr0"},
                               {usb, parallel, u"mod1/port0", lineInputs},
                               {network, parallel, u"mod1/port0", lineInputs},
                               {controller, parallel, u"mod1/port0", lineInputs},
                               {usb, serial, u"mod1/port0/line0", lineInputs},
                               {twoSegments, parallel, u"mod1/port0", lineInputs},
                               {usb, parallel, u"mod1/port0", lineInputs, changeDetection}};
    // This has to be a reference into the array, since the trace gets the row's index from its
    // address.
    for (const tReader& reader : readers)
        for (const bool wantsOverwriting : {false, true})
        {
            SCOPED_TRACE(std::to_string(&reader - readers) + (wantsOverwriting ? ", overwriting" : ""));
            tTestBench bench{reader.chassis, reader.module};
            tTestTask task(reader.channels, reader.options);
            // The row's settings come after the clock, so that change detection replaces the
            // timing that the clock has set.
            setAll(task.clock(1000), reader.settings);
            if (wantsOverwriting) task.set(overwriteMode, values::overwriteMode::overwrite);
            task.commit();
            // The levels are laid out from now on and last 332 ms. With 40 scans the two waits
            // below take 200 ms, so the line still changes at the last read.
            if (reader.module == parallel) toggleLine(bench);
            // Asked of the task, because one row doesn't set it.
            const auto buffer = task.get<uint64_t>(inputBufferSize);
            // At 1000 scans a second this is 2.5 times the buffer. For change detection, with 500
            // a second, a buffer of 40 gives 0.1 s and 50 scans, which is still too many.
            const double longerThanTheBuffer = 0.0025 * static_cast<double>(buffer);
            task.read();
            EXPECT_EQ(task.takeCode(), 0);

            letPass(longerThanTheBuffer);
            task.read();
            EXPECT_EQ(task.takeCode(), wantsOverwriting ? 0 : statuses::inputOverflow);

            letPass(longerThanTheBuffer);
            // Time stands still here unless a read has to wait. An unchanged time proves that all
            // scans of a full buffer were there already, and the later time after one more read
            // proves that there were no others.
            const tTime begun = now();
            task.read(buffer);
            EXPECT_EQ(now(), begun) << "the buffer was full";
            task.read();
            EXPECT_GT(now(), begun) << "and held no more";
            EXPECT_EQ(task.takeCode(), 0);
        }
}

// Who wants overwriting on one chassis only hasn't said that the others may lose their scans with it.
TEST(LateReaders, loseTheSameScansOfAllChassis)
{
    for (const auto& [master, other] : {std::pair(usb, usb), {timeKeeping, timeKeeping}, {controller, usb}})
        for (const tTestTask::tScope& overwriting : {onDevice(), onDevice(u"rack2")})
        {
            SCOPED_TRACE(std::string(master) + ", " + other + ", overwriting on " + asciiOf(overwriting.names));
            tCabledBench bench({master, analog, other, analog});
            tTestTask task(bench.feedAll([](double seconds) { return 9 * std::sin(20 * seconds); }).c_str());
            task.clock(1000).set(onDevice(u"rack1"), inputBufferSize, 80).set(onDevice(u"rack2"), inputBufferSize, 50);
            task.set(overwriting, overwriteMode, values::overwriteMode::overwrite);
            // The signal changes by up to 180 a second, or 0.18 a scan. Where it is steep,
            // channels that are a single scan apart exceed this limit by far.
            constexpr double lessThanAScan = 0.01;
            EXPECT_LT(differenceWithin(task.read(5)), lessThanAScan);
            // These 70 scans are too many for the 50 of rack2, but not for the 80 of rack1. Only
            // rack2 runs over, and rack1 has to skip scans that it still holds.
            letPass(0.07);
            // Without names the scope is the whole task, so the loss is allowed everywhere and no
            // read reports it.
            if (!overwriting.names.empty())
            {
                task.read();
                EXPECT_EQ(task.takeCode(), statuses::inputOverflow);
            }
            EXPECT_LT(differenceWithin(task.read(300)), lessThanAScan) << "more than fit into the buffers";
            EXPECT_LT(differenceWithin(task.read(10)), lessThanAScan);
        }
}

// What the first has lost, the second skips. So it has room again, although it may not overwrite.
TEST(LateReaders, goOnWhereOnlyTheFirstChassisOverwrites)
{
    tCabledBench bench({usb, analog, usb, analog});
    tTestTask task(bench.feedAll([](double seconds) { return 9 * std::sin(20 * seconds); }).c_str());
    task.clock(1000, 1000).set(onDevice(u"rack1"), inputBufferSize, 50).set(onDevice(u"rack2"), inputBufferSize, 80);
    task.set(onDevice(u"rack1"), overwriteMode, values::overwriteMode::overwrite).start();
    // 200 scans are more than either buffer takes, 50 or 80.
    letPass(0.2);
    task.read();
    EXPECT_EQ(task.takeCode(), statuses::inputOverflow);
    EXPECT_LT(differenceWithin(task.read(300)), 0.01);
}

// What the faster one has lost, the others haven't come to. They skip only what one of them has lost.
TEST(LateReaders, loseTheSameScansOfChassisWithOneRateBesideAFasterOne)
{
    const std::pair<const char*, tSettings> fasterChassis[] = {
        {timeKeeping, {{sampleClockRate, 2000.0, onTiming(u"rack3")}}},
        {usb, {{sampleClockSource, u"PFI0", onTiming(u"rack3")}}}};
    for (const auto& [product, faster] : fasterChassis)
        for (const int32_t modeOfSecond : {values::overwriteMode::overwrite, values::overwriteMode::doNotOverwrite})
        {
            SCOPED_TRACE(product + (", mode " + std::to_string(modeOfSecond)));
            tCabledBench bench({product, analog, product, analog, product, analog});
            // Applied for both products, though only the second takes its clock from this
            // terminal.
            terminalOf(bench.device("rack3"), "PFI0").apply(squareWave(2000));
            tTestTask task(bench.feedAll([](double seconds) { return 9 * std::sin(20 * seconds); }).c_str());
            setAll(task.clock(1000).set(inputBufferSize, 50), faster).set(onDevice(u"rack2"), inputBufferSize, 80);
            task.set(overwriteMode, values::overwriteMode::overwrite);
            // This has to follow the setting for the whole task, to make an exception of rack2.
            task.set(onDevice(u"rack2"), overwriteMode, modeOfSecond).read(5);
            letPass(0.2);
            // Together these are 60 scans, more than the 50 that rack1 can have kept. The reads
            // thus pass from old scans to new ones.
            for (int i = 0; i < 3; ++i)
            {
                tSamples samples = task.read(20);
                EXPECT_EQ(task.takeCode(), 0);
                // The last channel belongs to rack3. At twice the rate its scans are from other
                // times, so they can't be compared.
                samples.pop_back();
                EXPECT_LT(differenceWithin(samples), 0.01);
            }
        }
}

// A read takes as many scans of each chassis, so only the faster one runs over.
TEST(LateReaders, loseNothingOfASlowerChassisThatTheyKeepUpWith)
{
    const std::pair<const char*, tSettings> slowerChassis[] = {
        {timeKeeping, {{sampleClockRate, 1000.0, onTiming(u"rack2")}}},
        {usb, {{sampleClockSource, u"PFI0", onTiming(u"rack2")}}}};
    for (const auto& [product, slower] : slowerChassis)
    {
        SCOPED_TRACE(product);
        tCabledBench bench({product, analog, product, analog});
        terminalOf(bench.device("rack2"), "PFI0").apply(squareWave(1000));
        // A ramp of 1 a second makes each value tell the time of its scan.
        tTestTask task(bench.feedAll([](double seconds) { return seconds - 9; }).c_str());
        setAll(task.clock(2000).set(inputBufferSize, 500), slower);
        std::vector<double> ofSlower;
        size_t refusals = 0;
        // In each round the slower chassis gathers 100 scans and 100 are read. The faster one
        // gathers 200, so 100 more stay behind each time and its 500 are full after about five
        // rounds.
        for (int i = 0; i < 50; ++i)
        {
            letPass(0.1);
            const tSamples samples = task.read(100);
            refusals += task.takeCode() != 0;
            ofSlower.insert(ofSlower.end(), samples[1].begin(), samples[1].end());
        }
        size_t gaps = 0;
        // Neighbours are 0.001 apart, and 0.002 if one scan between them is missing. The limit
        // lies halfway.
        for (size_t i = 1; i < ofSlower.size(); ++i) gaps += ofSlower[i] - ofSlower[i - 1] > 0.0015;
        EXPECT_LE(gaps, 1u) << "when the faster one runs over for the first time";
        EXPECT_LE(refusals, 1u) << "and only then";
    }
}
