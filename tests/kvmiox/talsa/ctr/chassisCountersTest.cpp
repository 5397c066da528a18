// What the chassis adds to tasks on counter modules: clock, triggers, transfer and the order of the scan.
#include "fixtures/taskComparison.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/syncRecords.h"
#include "kvrte2u/tRoutingSettings.h"
#include "kvtmx5ru/tFilterLineManager.h"
#include "sim/routing.h"

#include <cmath>

using namespace attributes;
using namespace nSimulation;
namespace mechanism = values::dataTransferActiveTransferMode;
namespace triggerType = values::triggerType;
namespace units = values::digitalWidthUnits;
using nKVMRX100::tTalsaCISubsystemSettings;

namespace
{

// Checks counter-input tasks on a simulated chassis, from the records that a verified task hands
// to the driver to the samples read back from a running one. The tests build a bench from product
// names, put one or more tasks on it, set attributes and then verify, commit or start. Where
// counts are compared, the input is mostly a 1 kHz square wave aligned to a known zero, so a
// sample's value also tells the millisecond at which it was taken. Tasks are often reused within a
// test, and settings left by one step still hold in the next, so the order of the statements
// matters.
constexpr char counters[] = "kMOD-Q197";
const tSettings clocked{{sampleTimingType, values::sampleTimingType::sampleClock}};
const tSettings finite = clocked + tSettings{{acquisitionType, values::acquisitionType::finite}};

// Sets the type along with the source, so that it also works on a task whose trigger type was set
// to something else before. The active edge is left alone: a falling edge chosen earlier stays in
// force.
tSettings armedBy(const char16_t* source)
{
    return {{armStartTriggerType, triggerType::digitalEdge}, {armStartTriggerDigitalSource, source}};
}

const tTalsaCISubsystemSettings& subsystemOf(tTestTask& task)
{
    // Verifies on each call, so the record shows the settings as they stand now and not those of
    // an earlier verification.
    return theRecord<tTalsaCISubsystemSettings>(task.verify());
}

// Gives the time from wholeSecond to the stamp in seconds. The fraction of wholeSecond is ignored,
// so it has to be a whole second, as the callers ensure by rounding up with ceil.
double secondsUntilStamp(tTestTask& task, uint32_t kind, const tSSTimeAbsolute& wholeSecond)
{
    tSSTimeAbsolute stamp;
    // A failed wait leaves its error in task.status, and the number returned then means nothing.
    // Two calls further down are made for that status alone.
    if (auto* waiter = task.task.getInterface<nKVEXL200::iWaitForValidTimestamp>(task.status))
        waiter->waitForValidTimestamp(kind, 1, stamp, task.status);
    // The whole seconds are subtracted as integers before the conversion: a double holding seconds
    // since a distant epoch would be too coarse for the 1e-7 s that the tests allow. The fraction
    // counts in units of 2^-64 s, so 2^63 stands for half a second.
    return static_cast<double>(stamp.seconds - wholeSecond.seconds) + std::ldexp(stamp.fraction, -64);
}

// Each counter counts the rising edges on the first line of its module, which come at 0.5 ms, 1.5 ms and so on.
class tCountingTask : public tTestTask
{
public:
    // Holds the bench by reference, so the bench must outlive the task. Direction and input line
    // are set for the whole task, which makes counters of one module count the same line and lets
    // a test compare them.
    tCountingTask(tTestBench& bench, const char16_t* channels) : tTestTask(channels), _bench(bench)
    {
        set(countInputTerminal, u"PFI0").set(countDirection, values::countDirection::up);
    }

    // Milliseconds count from here.
    void begin()
    {
        // The task starts before any edge is laid on, and zero is read only after start() has
        // returned. The first edge, at 0.5 ms, therefore lies ahead of both the running counter
        // and zero.
        start();
        _zero = now();
        // The wave goes on the modules of the whole bench, not just those of this task, so one
        // begin() can feed two tasks. Calling it again after a restart sets a new zero and lays
        // the wave on afresh.
        for (tDevice& device : _bench.devices())
            if (device.kind == tDeviceKind::module) terminalOf(device, "PFI0").apply(squareWave(1000, at(0.5)));
    }

    // Turns milliseconds into simulated time, with 0.5 becoming 0.0005 s after zero. It means
    // nothing before begin() has set that zero.
    tTime at(double milliseconds) const { return _zero + timeOf(milliseconds / 1000); }

    // Lays level changes on a line, beginning with a rise: {3, 5} goes high at 3 ms and low at 5
    // ms. Call it after begin(), as the times count from there.
    void toggle(const char* device, const char* line, const std::vector<double>& milliseconds)
    {
        std::vector<tTime> times;
        for (const double time : milliseconds) times.push_back(at(time));
        terminalOf(_bench.device(device), line).apply(edgesAt(times));
    }

    // At a whole millisecond the read falls midway between two edges, so the count is certain: by
    // 20 ms the edges from 0.5 to 19.5 ms have come, which makes 20.
    tSamples readAt(double milliseconds)
    {
        waitUntil(at(milliseconds));
        return read();
    }

private:
    tTestBench& _bench;
    tTime _zero{};
};

TEST(ChassisCounters, theClockIsDividedFromTheFastestTimebaseThatReachesIt)
{
    struct tCase
    {
        tSettings settings;
        std::string timebase;
        uint32_t divisor;
        double rate, highestRate;
    };
    // The divisor has to fit in 32 bits, and the fastest timebase for which it does is expected.
    // For 0.01 Hz, 80 MHz would need 8e9, which is too much, while 20 MHz needs 2e9. For 0.001 Hz
    // even 20 MHz would need 2e10, which leaves 100 kHz. A quotient that isn't whole is cut: 80e6
    // / 30e3 = 2666.67 becomes 2666, so the rate told is a little higher than the one asked for.
    const tCase cases[] = {
        {{{sampleClockRate, 1000}}, "80MHzTimebase", 80000, 1000, 80e6 / 6},
        {{{sampleClockRate, 30e3}}, "80MHzTimebase", 2666, 80e6 / 2666, 80e6 / 6},
        {{{sampleClockRate, 0.01}}, "20MHzTimebase", 2000000000, 0.01, 10e6},
        {{{sampleClockRate, 0.001}}, "100kHzTimebase", 100000000, 0.001, 100e3},
        {{{sampleClockTimebaseRate, 20e6}, {sampleClockTimebaseDivisor, 500}}, "20MHzTimebase", 500, 40e3, 10e6},
        {{{sampleClockRate, 100}, {sampleClockTimebaseSource, u"PFI0"}, {sampleClockTimebaseRate, 1e6}},
         "PFI0",
         10000,
         100,
         1e6},
        // The first channel is taken 86 ticks after the clock, the offset included.
        {{{sampleClockRate, 1000}, {firstConversionTime, 1e-6}}, "80MHzTimebase", 80000, 1000, 80e6 / 86},
    };
    // One bench serves all the cases, while a fresh task for each keeps the settings of one case
    // out of the next.
    tTestBench bench{counters};
    for (const tCase& each : cases)
    {
        // The index comes from the address, so each has to stay a reference into cases. A copy
        // would make the subtraction meaningless.
        SCOPED_TRACE(&each - cases);
        // A rate alone makes the task a clocked one.
        tTestTask task(u"mod1/ctr0");
        const auto& engine = subsystemOf(setAll(task, each.settings)).subsystem.timing.engine;
        EXPECT_EQ(std::pair(engine.onDemand, engine.sampleClockDivisor), std::pair(0u, each.divisor));
        // The source is told with the chassis in front, even where the case set it as plain PFI0.
        EXPECT_EQ(task.get<std::string>(sampleClockTimebaseSource), "/rack1/" + each.timebase);
        EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), each.rate);
        EXPECT_DOUBLE_EQ(task.get<double>(maximumSampleClockRate), each.highestRate);
        // The settings were made on the task as a whole, yet the timing of the module has to give
        // the same rate and type when asked by itself.
        EXPECT_DOUBLE_EQ(task.get<double>(onTiming(u"mod1"), sampleClockRate), each.rate);
        EXPECT_EQ(task.get<int32_t>(onTiming(u"mod1"), sampleTimingType), values::sampleTimingType::sampleClock);
    }
}

TEST(ChassisCounters, areClockedAsLongAsTheyAreToldARate)
{
    namespace type = values::sampleTimingType;
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0");
    // Nothing has been set yet, so this is the default to which the reset further down has to lead
    // back.
    EXPECT_EQ(task.get<int32_t>(sampleTimingType), type::onDemand);
    EXPECT_EQ(task.set(sampleClockRate, 500.0).get<double>(sampleClockRate), 500);
    EXPECT_EQ(task.get<int32_t>(sampleTimingType), type::sampleClock);
    EXPECT_EQ(task.reset(sampleClockRate).get<int32_t>(sampleTimingType), type::onDemand);
    // An empty string means no difference from a new task: switching to the clock and back must
    // leave no setting behind.
    EXPECT_EQ(differenceFromNewTask(task.task), "");
    EXPECT_EQ(task.read(), tSamples{{0}});
}

TEST(ChassisCounters, channelsAreTakenInTheOrderOfTheirOffsets)
{
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0:2");
    task.clock(1000).set(channelConversionRate, 3e6);
    // ctr1 and ctr2 are only 0.5 ns apart, less than one 12.5 ns tick of 80 MHz, and ctr1 is still
    // expected first although its wish is the later one. ctr0 asks for the latest time and is
    // taken last.
    const std::pair<const char16_t*, double> wanted[] = {
        {u"mod1/ctr0", 3e-6}, {u"mod1/ctr1", 1e-6 + 5e-10}, {u"mod1/ctr2", 1e-6}};
    for (const auto& [channel, offset] : wanted) task.set(onChannels(channel), aiChannelOffset, offset);

    const auto& engine = subsystemOf(task).subsystem.timing.engine;
    // The delay is 3e-6 s * 80 MHz = 240 ticks plus 6 more, which makes 246. The divisor is 80e6 /
    // 3e6 = 26.67, cut to 26.
    EXPECT_EQ(std::pair(engine.convertDelayTicks, engine.convertDivisor), std::pair(246u, 26u));
    // What is told is the time reached, not the wish. The scan begins at the 3 us that ctr0 asked
    // for, though ctr1 is the one taken then, and the others follow at steps of 26 ticks.
    EXPECT_NEAR(task.get<double>(onChannels(u"mod1/ctr1"), aiChannelOffset), 3e-6, 1e-12);
    EXPECT_NEAR(task.get<double>(onChannels(u"mod1/ctr2"), aiChannelOffset), 3e-6 + 26 / 80e6, 1e-12);
    EXPECT_NEAR(task.get<double>(onChannels(u"mod1/ctr0"), aiChannelOffset), 3e-6 + 52 / 80e6, 1e-12);
}

TEST(ChassisCounters, offsetsFollowTheOrderInWhichTheSlotsAreTaken)
{
    tTestBench bench{counters, counters};
    // The channels are listed against the order of the slots, so a scan that followed the list
    // would give mod2 the smaller offset and fail below.
    tTestTask task(u"mod2/ctr0, mod1/ctr0");
    task.clock(1000);
    EXPECT_LT(task.get<double>(onChannels(u"mod1/ctr0"), aiChannelOffset),
              task.get<double>(onChannels(u"mod2/ctr0"), aiChannelOffset));
}

TEST(ChassisCounters, refusalsTellTheirPlace)
{
    // The line is the one in the expert's source at which the status was raised. It tells apart
    // refusals that share a code, such as the sampleClockRateTooHigh at 543, 645 and 656. Moving
    // code within those experts therefore means changing the numbers here.
    struct tCase
    {
        tSettings settings;
        int32_t code;
        std::string expert;
        uint32_t line;
        std::string description{};
    };
    const std::string clock = "CISampleClockSubExpert", timing = "CITimingExpert", device = "CIDeviceExpert",
                      arm = "ArmStartTriggerSubExpert";
    const tSettings external = clocked + tSettings{{sampleClockSource, u"PFI0"}};
    const tSettings referenced{{referenceTriggerType, triggerType::digitalEdge}, {pretriggerSamples, 100}};
    // The pulse width is valid here. Rows further down add another value with +, which has to win
    // over this one, so keep what deviates in the right operand.
    const tSettings filtered = armedBy(u"/mod1/PFI3") + tSettings{{armStartTriggerFilterEnable, 1},
                                                                  {armStartTriggerFilterMinimumPulseWidth, 1e-6}};
    // Several rows sit just past a limit. 101 samples with 100 before the reference trigger leave
    // only one after it. A delay of 5e9 is more than 32 bits hold. A rate of 1e6 can't be divided
    // from a timebase of 100e3. 20e6 is above the 80e6 / 6, about 13.3 MHz, that the first test
    // finds as the highest rate.
    const tCase cases[] = {
        {external + tSettings{{sampleClockTimebaseDivisor, 4}}, statuses::divisorWithExternalClock, clock, 479},
        {external + tSettings{{startDelay, 8}}, statuses::startDelayConflict, clock, 491},
        {clocked + tSettings{{sampleClockTimebaseSource, u"PFI0"}}, statuses::divisorNeedsTimebaseRate, clock, 530},
        {{{sampleClockRate, 1e6}, {sampleClockTimebaseRate, 100e3}}, statuses::sampleClockRateTooHigh, clock, 543},
        {{{sampleClockTimebaseDivisor, 4}},
         statuses::sampleClockRateTooHigh,
         clock,
         645,
         "166:attribute 6379 | 83:4 | newline | 116:6"},
        {{{sampleClockRate, 20e6}}, statuses::sampleClockRateTooHigh, clock, 656},
        {clocked + tSettings{{startDelay, 1}}, statuses::convertDelayTooShort, clock, 752},
        {clocked + tSettings{{startDelay, 5e9}}, statuses::convertDelayTooLong, clock, 773},
        // No timebase is slow enough for the delay and fast enough for the rate, and it is the delay that has to give.
        {{{sampleClockRate, 1e6}, {startDelayUnits, units::seconds}, {startDelay, 1000}},
         statuses::convertDelayTooLong,
         clock,
         773},
        {clocked + tSettings{{sampleClockTimebaseSource, u"OnboardClock"},
                             {startDelayUnits, units::seconds},
                             {startDelay, 1}},
         statuses::delayNeedsTimebaseRate, clock, 700},
        {{{sampleClockTimebaseRate, 1e6}, {sampleClockTimebaseSource, u""}},
         statuses::timebaseMismatch,
         "CISampleTimebaseSubExpert",
         252},
        {{{sampleClockTimebaseRate, 1e6}}, statuses::timebaseMismatch, "CISampleTimebaseSubExpert", 286},
        {{{sampleClockTimebaseRate, 100000.05}, {sampleClockTimebaseSource, u"100kHzTimebase"}},
         statuses::timebaseMismatch,
         "CISampleTimebaseSubExpert",
         266},
        {{{sampleClockTimebaseExportTerminals, tVector<tCaseInsensitiveWString>{u"PFI0"}}},
         statuses::attributeNotSupported,
         timing,
         817},
        {clocked + referenced, statuses::referenceTriggerNeedsFinite, timing, 851},
        {finite + tSettings{{samplesPerChannel, 1}}, statuses::valueOutOfRange, timing, 875},
        {finite + referenced + tSettings{{samplesPerChannel, 101}}, statuses::fewerSamplesThanPretrigger, timing, 891},
        {finite + referenced + tSettings{{samplesPerChannel, 3e9}}, statuses::tooManyPosttriggerSamples, timing, 912},
        {finite + tSettings{{samplesPerChannel, 3e9}}, statuses::tooManySamples, timing, 924},
        {clocked + tSettings{{inputBufferSize, 0}}, statuses::clockedWithoutBuffer, device, 1290},
        {clocked + tSettings{{ciTransferMechanism, mechanism::programmedIO}}, statuses::programmedIOWhenClocked, device,
         1299},
        {clocked + tSettings{{ciTransferMechanism, mechanism::programmedIO}, {inputBufferSize, 10}},
         statuses::bufferWithProgrammedIO, device, 1355},
        {{{ciTransferMechanism, mechanism::usbBulk}, {inputBufferSize, 0}},
         statuses::onDemandNeedsNoBufferTransfer,
         device,
         1309},
        {{{ciTransferMechanism, mechanism::usbBulk}}, statuses::onDemandNeedsNoBufferTransfer, device, 1332},
        {{{inputBufferSize, 10}}, statuses::bufferOnDemand, device, 1346, "43:attribute 6252 | 25:10"},
        {{{ciUsbRequestSize, 65536}}, statuses::inputRequestSettingWithoutBuffer, device, 1375},
        {{{inputWaitMode, values::waitMode::sleep}}, statuses::sleepNotAllowed, device, 1649},
        {filtered + tSettings{{armStartTriggerFilterMinimumPulseWidth, 5e-8}}, statuses::valueOutOfRange, arm, 430},
        {filtered + tSettings{{armStartTriggerFilterTimebaseRate, 1e6}}, statuses::attributeNotSupported, arm, 442},
        {filtered + tSettings{{armStartTriggerFilterTimebaseSource, u"PFI0"}}, statuses::attributeNotSupported, arm,
         450},
        {filtered + tSettings{{armStartTriggerFilterSecondEnable, 1}}, statuses::attributeNotSupported, arm, 458},
    };
    tTestBench bench{counters};
    for (const tCase& each : cases)
    {
        SCOPED_TRACE(each.line);
        tTestTask task(u"mod1/ctr0");
        // The status is taken whole instead of just its code, because the line, path and
        // description are compared as well.
        const tStatus2 status = setAll(task, each.settings).verify().takeStatus();
        EXPECT_EQ(std::pair(status.code(), status.line()), std::pair(each.code, each.line));
        EXPECT_EQ(status.path(), "source\\kvmiox\\talsa\\ctr\\tKMODChassis" + each.expert);
        // Only as much of the text is compared as the row gives. A row without a description
        // compares two empty strings, so it says nothing about the text.
        EXPECT_EQ(descriptionText(status).substr(0, each.description.size()), each.description);
    }

    // A difference between channels needs two of them, so it can't be a row of the table above.
    // Both mechanisms can be set, and it is verification that refuses the pair.
    tTestTask task(u"mod1/ctr0:1");
    task.clock(1000).set(onChannels(u"mod1/ctr0"), ciTransferMechanism, mechanism::programmedIO);
    const tStatus2 status =
        task.set(onChannels(u"mod1/ctr1"), ciTransferMechanism, mechanism::usbBulk).verify().takeStatus();
    EXPECT_EQ(std::pair(status.code(), status.line()), std::pair(statuses::channelsDiffer, 359u));
    // The two mechanisms still differ at this point, so this also shows that the analog trigger is
    // refused ahead of them.
    EXPECT_EQ(task.set(startTriggerType, triggerType::analogEdge).verify().takeCode(),
              statuses::analogTriggerNotAvailable);
}

TEST(ChassisCounters, theTransferAndItsBufferFollowTheTiming)
{
    tTestBench bench{counters};
    tCountingTask task(bench, u"mod1/ctr0:2");
    task.clock(500, 3);
    task.begin();
    // At 500 Hz the samples come at 0, 2 and 4 ms. The last of the three channels is looked at,
    // which also shows that the whole scan arrived.
    EXPECT_EQ(task.read(3).at(2), (std::vector<double>{0, 2, 4}));
    EXPECT_EQ(task.get<int32_t>(ciTransferMechanism), mechanism::usbBulk);
    // A finite task gets a buffer for exactly its 3 samples, and as nothing has to be written
    // twice, overwriting is off.
    EXPECT_EQ(task.get<uint64_t>(inputBufferSize), 3u);
    EXPECT_EQ(task.get<uint64_t>(inputOnboardBufferSize), 341u);
    EXPECT_EQ(task.get<int32_t>(overwriteMode), values::overwriteMode::doNotOverwrite);

    // Without a number of samples the task runs on without end. The buffer then holds 50000
    // samples, here one second's worth, and old ones may be overwritten.
    task.stop().clock(50e3);
    EXPECT_EQ(task.get<uint64_t>(inputBufferSize), 50000u);
    EXPECT_EQ(task.get<int32_t>(overwriteMode), values::overwriteMode::overwrite);

    // The mechanism was never set by hand, so it has to move back with the timing: bulk transfer
    // for the clocked task, programmed I/O once samples are taken on demand.
    task.set(sampleTimingType, values::sampleTimingType::onDemand);
    task.begin();
    EXPECT_EQ(task.readAt(7).at(0), std::vector<double>{7});
    EXPECT_EQ(task.get<int32_t>(ciTransferMechanism), mechanism::programmedIO);
}

TEST(ChassisCounters, aScanGoesBySlotWithEachStatusBehindItsCounters)
{
    for (const bool twoSegments : {false, true})
    {
        SCOPED_TRACE(twoSegments);
        // The empty names leave slots free, which puts the modules in slots 1 and 8. Modules are
        // numbered by occurrence, so the one in slot 8 is mod2.
        tTestBench bench{twoSegments ? "kMOD-Q135" : "kMOD-Q123", counters, "", "", "", "", "", "", counters};
        tTestTask task(u"mod2/ctr3, mod1/ctr1, mod2/ctr0, mod1/ctr0", {.usage = values::usageTypeCI::period});
        // Status is asked for on one channel of mod1 only, so mod2 must add nothing to the scan.
        task.set(onChannels(u"mod1/ctr0"), counterStatusReporting, values::counterStatusReporting::on);
        // The four frequencies differ, so a sample that ends up at the wrong channel shows in its
        // period. The channels are listed out of slot order on purpose, to match the task.
        const std::tuple<const char16_t*, const char*, const char*, double> inputs[] = {
            {u"mod2/ctr3", "mod2", "PFI1", 1e3},
            {u"mod1/ctr1", "mod1", "PFI1", 2e3},
            {u"mod2/ctr0", "mod2", "PFI2", 4e3},
            {u"mod1/ctr0", "mod1", "PFI2", 5e3}};
        for (const auto& [channel, module, line, frequency] : inputs)
        {
            task.set(onChannels(channel), periodTerminal, std::string_view(line) == "PFI1" ? u"PFI1" : u"PFI2");
            terminalOf(bench.device(module), line).apply(squareWave(frequency));
        }

        const tTalsaCISubsystemSettings& record = subsystemOf(task.clock(10, 3));
        std::vector<std::pair<uint32_t, uint32_t>> entries;
        for (const auto& counter : record.subsystem.counters.counters)
            entries.emplace_back(counter.index, counter.isLast);
        // The place of mod2 is looked up and not written out, since it need not be the same number
        // on both chassis.
        const uint32_t far = slotPlaceOf(bench.device("rack1"), bench.device("mod2")).position;
        // Both counters of mod1 come before those of mod2, although the task names mod2 first.
        // Only the very last entry carries the mark that ends the scan.
        EXPECT_EQ(entries, (decltype(entries){{0, 0}, {0, 0}, {far, 0}, {far, 1}}));
        // A counter takes 8 bytes, and so does the status of mod1: 4 * 8 + 8 = 40.
        EXPECT_EQ(record.subsystem.control.bytesPerScan, 40u);
        EXPECT_EQ(record.data.bothSegments, twoSegments);

        const tSamples samples = task.read(3);
        // What is read is back in the order of the task's channels, not in that of the scan. The
        // third sample is used, and a 1 kHz input has to give 0.001 s within 10 ns.
        for (size_t i = 0; i < std::size(inputs); ++i)
            EXPECT_NEAR(samples.at(i).at(2), 1 / std::get<3>(inputs[i]), 1e-8) << i;
    }
}

TEST(ChassisCounters, triggersStartPauseAndEndTheClock)
{
    // The line toggled below is high from 9 to 13, 21 to 25, 27 to 28 and 30 to 31 ms. As start
    // trigger it begins the clock at 9, or at 12 with the 3 ms delay. As pause trigger it lets
    // samples through only while high. As reference trigger at 9 it leaves two of the four samples
    // before it and two after. As the clock itself, with falling edges, it gives 13, 25, 28 and
    // 31.
    const std::pair<tSettings, std::vector<double>> cases[] = {
        {{{startTriggerType, triggerType::digitalEdge}}, {9, 11, 13, 15}},
        {{{startTriggerType, triggerType::digitalEdge}, {startDelayUnits, units::seconds}, {startDelay, 0.003}},
         {12, 14, 16, 18}},
        {{{pauseTriggerType, triggerType::digitalLevel},
          {pauseTriggerDigitalSource, u"PFI0"},
          {pauseTriggerDigitalLevel, values::level::low}},
         {10, 12, 22, 24}},
        {{{referenceTriggerType, triggerType::digitalEdge}, {referenceTriggerDigitalSource, u"PFI0"}}, {6, 8, 10, 12}},
        {{{sampleClockSource, u"PFI0"}, {sampleClockActiveEdge, values::edge::falling}}, {13, 25, 28, 31}},
    };
    tTestBench bench{counters};
    for (const auto& each : cases)
    {
        SCOPED_TRACE(&each - cases);
        tCountingTask task(bench, u"mod1/ctr0");
        setAll(task.clock(500, 4), each.first);
        task.begin();
        task.toggle("rack1", "PFI0", {9, 13, 21, 25, 27, 28, 30, 31});
        EXPECT_EQ(task.read(4, 1), tSamples{each.second});
        // The bench outlives the case, so its time is moved past the last toggle at 31 ms.
        // Otherwise edges of this case could still come during the next one.
        waitUntil(task.at(40));
    }
}

// One task, so that each way has to clear away the one before.
TEST(ChassisCounters, theArmStartTriggerArmsAllModulesTogetherWhereverItComesFrom)
{
    struct tStep
    {
        tSettings settings;
        double count;
    };
    // The settings add up from step to step. The falling edge chosen in the fourth step still
    // holds in the next two, so mod1/PFI3 arms at 15 instead of 13 and leaves 20 - 15 = 5 edges.
    // PFI1 then arms at 5 and leaves 15, where the second step armed at 3 and counted 17.
    const tStep steps[] = {{{}, 20},
                           {armedBy(u"PFI1"), 17},
                           {armedBy(u"/mod2/PFI3"), 13},
                           {tSettings{{armStartTriggerDigitalEdge, values::edge::falling}}, 9},
                           {armedBy(u"/mod1/PFI3"), 5},
                           {armedBy(u"PFI1"), 15},
                           {{{armStartTriggerType, triggerType::none}}, 20}};
    for (const char* chassis : {"kMOD-Q123", "kMOD-Q135", "kFPX-Q108"})
    {
        tTestBench bench{chassis, counters, "", "", "", "", "", "", counters};
        tCountingTask task(bench, u"mod1/ctr0:1, mod2/ctr0");
        for (const tStep& step : steps)
        {
            SCOPED_TRACE(chassis + std::string(" step ") + std::to_string(&step - steps));
            setAll(task, step.settings);
            task.begin();
            // The three lines toggle in each step, whichever of them is the source. A route left
            // over from an earlier step would arm the counters at the wrong time and change the
            // count.
            task.toggle("rack1", "PFI1", {3, 5});
            task.toggle("mod2", "PFI3", {7, 11});
            task.toggle("mod1", "PFI3", {13, 15});
            // The three counters have to agree, including the one on mod2. A module that is armed
            // by itself or not at all would stand out.
            EXPECT_EQ(task.readAt(20), tSamples(3, {step.count}));
            task.stop();
        }
    }
}

TEST(ChassisCounters, aSourceArmsWithoutATypeButATypeNeedsASource)
{
    tTestBench bench{counters};
    tCountingTask task(bench, u"mod1/ctr0");
    // No trigger type is set here, and the edge at 3 ms still has to arm the counter: 20 - 3 = 17.
    task.set(armStartTriggerDigitalSource, u"PFI1");
    task.begin();
    task.toggle("rack1", "PFI1", {3});
    EXPECT_EQ(task.readAt(20), tSamples{{17}});

    // The source has to be reset first. With it still set, the digital edge would have what it
    // needs and nothing would be refused.
    task.stop().reset(armStartTriggerDigitalSource);
    const tStatus2 refusal = task.set(armStartTriggerType, triggerType::digitalEdge).verify().takeStatus();
    EXPECT_EQ(refusal.code(), statuses::triggerSourceEmpty);
    EXPECT_EQ(descriptionText(refusal).substr(0, 17), "43:attribute 5143");
}

TEST(ChassisCounters, aModuleWhoseChannelWasRefusedIsLeftToOtherTasks)
{
    for (const char* chassis : {"kMOD-Q123", "kMOD-Q135"})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, counters, "", "", "", "", "", "", counters};
        tCountingTask task(bench, u"mod2/ctr0");
        // mod1 would have come into the task through this channel alone. As the channel is
        // refused, the task must go on as if it had only mod2.
        EXPECT_NE(task.add(u"mod1/ctr0", {.usage = values::usageTypeCI::semiPeriod}).takeCode(), 0);
        task.clock(500, 3);
        task.begin();
        EXPECT_EQ(task.read(3, 1), (tSamples{{0, 2, 4}}));

        // mod1 now lends just its line, without having a channel in the task. The sample clock
        // doesn't wait for the arming at 1 ms: samples still come at 0, 2 and 4 ms and find 0, 1
        // and 3 edges counted since then.
        setAll(task.stop(), armedBy(u"/mod1/PFI3"));
        task.begin();
        task.toggle("mod1", "PFI3", {1});
        EXPECT_EQ(task.read(3, 1), (tSamples{{0, 1, 3}}));

        // The first task still exists and still names a line of mod1 as its source. That must not
        // keep another task from using the counters there.
        tCountingTask other(bench, u"mod1/ctr0");
        other.clock(500, 3);
        other.begin();
        EXPECT_EQ(other.read(3, 1), (tSamples{{0, 2, 4}}));
    }
}

TEST(ChassisCounters, theArmStartTriggerIsFilteredWhereItComesIn)
{
    using nKVMRX100::tKMODCartridgeCICounterSettings;
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0");
    // Joins the groups of all the routes into one string, so an empty result means that no route
    // leads through a filter.
    const auto passthroughGroups = [&] {
        std::string groups;
        for (const auto* route : task.records<nKVRTE220::tRoutingSettings>())
            groups += route->path.passthroughGroup.c_str();
        return groups;
    };
    const auto moduleFilter = [&] {
        return task.records<tKMODCartridgeCICounterSettings>().at(0)->configuration.armStartFilterCount;
    };

    setAll(task, armedBy(u"/mod1/PFI3"))
        .set(armStartTriggerFilterEnable, 1)
        .set(armStartTriggerFilterMinimumPulseWidth, 1e-6);
    // The module's filter counts steps of 80 ns. 1 us is 12.5 steps, and the nearest whole number,
    // with the half going up, is 13, which gives 1.04 us.
    EXPECT_DOUBLE_EQ(task.get<double>(armStartTriggerFilterMinimumPulseWidth), 1.04e-6);
    EXPECT_EQ(moduleFilter(), 13u);
    EXPECT_TRUE(task.records<nKVTMX5X100::tFilterLineSettings>().empty());

    // With a line of the chassis as source the filter moves there: the module's count falls to 0
    // and a filter line is taken instead. The task is committed because the connection checked
    // below exists only then.
    setAll(task, armedBy(u"PFI1")).commit();
    EXPECT_EQ(moduleFilter(), 0u);
    EXPECT_EQ(task.records<nKVTMX5X100::tFilterLineSettings>().size(), 1u);
    EXPECT_EQ(passthroughGroups(), "FilterableInternalTrigger");
    EXPECT_TRUE(isConnected("/rack1/PFI1 -> /rack1/Slot1/Timer"));

    // Switching the filter off has to give back both the filter line and the special route, while
    // the trigger itself stays.
    task.set(armStartTriggerFilterEnable, 0).verify();
    EXPECT_TRUE(task.records<nKVTMX5X100::tFilterLineSettings>().empty());
    EXPECT_EQ(passthroughGroups(), "");

    // The module starts from the user's wish, not from what the chassis made of it.
    task.set(armStartTriggerFilterEnable, 1).set(armStartTriggerFilterMinimumPulseWidth, 1.076e-6);
    // The chassis counts in ticks of 80 MHz and rounds up: 1.076 us is 86.08 ticks, which becomes
    // 87, or 1.0875 us.
    EXPECT_DOUBLE_EQ(task.get<double>(armStartTriggerFilterMinimumPulseWidth), 87 / 80e6);
    setAll(task, armedBy(u"/mod1/PFI3")).verify();
    // The two starting points give different counts: the 1.076 us asked for is 13.45 steps and
    // rounds to 13, while the 1.0875 us of the chassis would be 13.59 and round to 14.
    EXPECT_EQ(moduleFilter(), 13u);
}

TEST(ChassisCounters, areArmedAtATimeWhichIsStamped)
{
    for (const char* chassis : {"kMOD-Q140", "kFPX-Q108"})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, counters, counters};
        tCountingTask task(bench, u"mod1/ctr0, mod2/ctr0");
        // The time lies on a whole second, as secondsUntilStamp needs, and at least two seconds
        // ahead, so the task is running before it comes.
        const auto armed = std::chrono::ceil<std::chrono::seconds>(now()) + std::chrono::seconds(2);
        const tSSTimeAbsolute time = toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + armed);
        setAll(task.clock(100, 2), {{armStartTriggerType, triggerType::time},
                                    {armStartTriggerTime, time},
                                    {armStartTriggerTimestampEnable, 1},
                                    {startTriggerType, triggerType::digitalEdge}});
        // Plain start() is used instead of begin(), since the signals here are aligned to the
        // arming and not to the start of the task.
        task.start();
        for (const char* module : {"mod1", "mod2"})
            terminalOf(bench.device(module), "PFI0").apply(squareWave(1000, timeOf(0.0005)));
        // The start trigger comes 5 ms after the arming. The input has been running since long
        // before, so the counts 5 and 15 also show that edges ahead of the arming were ignored.
        terminalOf(bench.device("rack1"), "PFI0").apply(edgesAt({armed + std::chrono::milliseconds(5)}));
        EXPECT_EQ(task.read(2), tSamples(2, {5, 15}));

        EXPECT_NEAR(secondsUntilStamp(task, values::timestampKind::armStartTrigger, time), 0, 1e-7);

        // Taking the trigger away has to remove the record of the time trigger and leave the
        // modules armed by software again.
        task.stop().set(armStartTriggerType, triggerType::none).commit();
        EXPECT_TRUE(task.records<nKVMRX100::tChassisPeltoTimeTriggerSettings>().empty());
        EXPECT_TRUE(isConnected("/rack1/Software -> /rack1/Slot1/Timer"));
    }
}

TEST(ChassisCounters, startAtATimeAndStampTheEventsOfTheirEngine)
{
    using namespace values::timestampKind;
    for (const char* chassis : {"kMOD-Q140", "kFPX-Q108"})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, counters};
        tCountingTask task(bench, u"mod1/ctr0");
        const auto started = std::chrono::ceil<std::chrono::seconds>(now()) + std::chrono::seconds(2);
        const tSSTimeAbsolute time = toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + started);
        setAll(task.clock(100, 4), {{startTriggerType, triggerType::time},
                                    {startTriggerTime, time},
                                    {startDelayUnits, units::seconds},
                                    {startDelay, 0.002},
                                    {referenceTriggerType, triggerType::digitalEdge},
                                    {referenceTriggerDigitalSource, u"PFI0"},
                                    {startTriggerTimestampEnable, 1},
                                    {referenceTriggerTimestampEnable, 1}});
        task.start();
        // The wave begins only after the start time. These counters have no arm start trigger and
        // count from task.start() on, so edges during the wait would spoil the numbers.
        terminalOf(bench.device("mod1"), "PFI0").apply(squareWave(1000, started + timeOf(0.0005)));
        terminalOf(bench.device("rack1"), "PFI0").apply(edgesAt({started + std::chrono::milliseconds(55)}));
        // With the delay, samples come at 2, 12, 22 ms and so on. The reference trigger at 55 ms
        // falls between 52 and 62, and two samples are kept on either side of it.
        EXPECT_EQ(task.read(4), (tSamples{{42, 52, 62, 72}}));
        EXPECT_NEAR(secondsUntilStamp(task, startTrigger, time), 0, 1e-7);
        EXPECT_NEAR(secondsUntilStamp(task, sampleClock, time), 0.002, 1e-7);
        EXPECT_NEAR(secondsUntilStamp(task, referenceTrigger, time), 0.055, 1e-7);

        // This stamp was not enabled, so the call is made for its error only. The error is taken
        // at once, to leave the status free for the unknown kind asked for next.
        secondsUntilStamp(task, armStartTrigger, time);
        EXPECT_EQ(task.takeCode(), statuses::timestampNotEnabled);
        secondsUntilStamp(task, 1, time);
        const tStatus2 unknown = task.takeStatus();
        EXPECT_EQ(std::pair(unknown.code(), unknown.line()), std::pair(statuses::attributeNotSupported, 1861u));
    }
}

TEST(ChassisCounters, twoTasksRunBesideAnalogInputEachOnAnEngineOfItsOwn)
{
    tTestBench bench{counters, counters, counters, "kMOD-Q142"};
    tCountingTask first(bench, u"mod1/ctr0"), second(bench, u"mod2/ctr0"), third(bench, u"mod3/ctr0");
    tTestTask analog(u"mod4/ai0");
    // Which engine the first task gets isn't settled before it is committed, so its terminal has
    // no name yet. The second task asks for engine 0 and can tell the name straight away.
    EXPECT_EQ(first.clock(500, 3).get<std::string>(sampleClockTerminal), "");
    EXPECT_EQ(first.takeCode(), statuses::runtimeNotAvailable);
    EXPECT_EQ(second.clock(250, 3).set(requestedTimingEngine, 0).get<std::string>(sampleClockTerminal),
              "/rack1/te0/SampleClock");

    // The second task is committed first and takes engine 0, which leaves engine 1 to the first.
    // With analog input committed too, the third counter task is refused.
    second.commit();
    first.commit();
    analog.clock(1000, 10).commit();
    EXPECT_EQ(first.get<std::string>(sampleClockTerminal), "/rack1/te1/SampleClock");
    EXPECT_EQ(third.commit().takeCode(), statuses::deviceTaken);

    // Only the second task calls begin(), which lays the wave on the module of the first as well.
    // The first must already be running by then, or it would miss edges.
    first.start();
    second.begin();
    EXPECT_EQ(first.read(3), (tSamples{{0, 2, 4}}));
    EXPECT_EQ(second.read(3), (tSamples{{0, 4, 8}}));
    EXPECT_EQ(analog.read(10).at(0).size(), 10u);
}

}
