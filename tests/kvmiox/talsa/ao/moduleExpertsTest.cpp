// The experts of analog-output modules: their channels, their records, and the timing of delta-sigma modules.
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiorlp/moduleFirmware.h"
#include "kvmiox/talsa/ao/outputBench.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"

using namespace attributes;
using namespace nKVMEX100;
using namespace nKVMRX100;
using namespace nSimulation;

using tDeltaSigmaRecord = tKMODCartridgeDSA_AOTimingControllerSettings;

// The second add asks for ao1 and ao2 and numbers their names from again0, so again1 is the one
// that meets the ao2 already in the task. The message has to name both the channel that holds the
// output and the one refused.
TEST(OutputChannel, isTakenOnceAndServesOnlyTheAttributesOfItsModule)
{
    tTestBench bench{"kMOD-Q190", "kMOD-Q188"};
    tTestTask task(u"mod1/ao2, mod2/ao0");
    const tStatus2 refusal = task.add(u"mod1/ao1:2", {.name = u"again"}).takeStatus();
    EXPECT_EQ(refusal.code(), statuses::aoChannelUsedTwice);
    EXPECT_TRUE(mentions(refusal, "mod1/ao2") && mentions(refusal, "again1")) << descriptionText(refusal);
    task.clock(2000).verify();
    // Still the two channels of the first list: the refused add has not left its ao1 behind
    // either, although that output was free.
    EXPECT_EQ(task.records<tMultiAO_DACSettings>().at(0)->addresses.size(), 2u);

    EXPECT_EQ(task.get<std::string>(physicalChannelName), "mod1/ao2");
    // The same attribute is absent on one module and present on the other, so support is decided
    // for each channel by its module and not for the task as a whole.
    EXPECT_FALSE(task.attribute(onChannels(u"mod1/ao2"), aoIdleOutputBehavior));
    EXPECT_TRUE(task.attribute(onChannels(u"mod2/ao0"), aoIdleOutputBehavior));
    EXPECT_FALSE(task.attribute(onChannels(), aoOffsetValue));

    auto* channel = castTo<tKMODCartridgeAOChannelExpert>(task.task.channels()[0]->expert);
    bool inverted = false;
    // Full scale is 10 for 32768 codes, so -16384 * 10 / 32768 is -5. The inverse below gives 2.5
    // * 32768 / 10 = 8192.
    EXPECT_EQ(channel->scaleForward(-16384, 0, 0, inverted, task.status), -5);
    EXPECT_EQ(channel->scaleInverse(2.5, 0, 0, inverted, task.status), 8192);

    // It would be calibrated as that one.
    const tStatus2 renaming = task.set(onChannels(u"mod1/ao2"), physicalChannelName, u"mod1/ao0").verify().takeStatus();
    EXPECT_EQ(renaming.code(), statuses::attributeNotSupported);
    EXPECT_TRUE(mentions(renaming, "43:attribute 6389"));
}

TEST(OutputModule, namesTheChannelsOfItsTaskThatReportAFault)
{
    // Each row holds the code of the query that the module answers, then the attribute that tells
    // whether there is a fault and the one that lists the channels concerned.
    const std::tuple<uint32_t, uint32_t, uint32_t> queries[] = {
        {259, 10730, 10731}, {260, 10732, 10733}, {261, 10728, 10729}, {262, 12475, 12476}};
    for (const auto& [code, flag, list] : queries)
    {
        tTestBench bench{"kMOD-Q192"};
        tTestTask task(u"mod1/ao3:1");
        EXPECT_EQ(task.commit().get<uint32_t>(flag), 0u);
        // The bits stand for outputs, so 0b1011 reports 0, 1 and 3. The task runs from ao3 down to
        // ao1: ao2 has no fault, and ao0 has one but is not in the task. That leaves ao3 and ao1,
        // listed in the task's order.
        bench.answer("nKVMRX100::tKMODCartridgeDACSupervisor", code, bytesOf(uint32_t{0b1011}));
        EXPECT_EQ(task.get<uint32_t>(flag), 1u);
        EXPECT_EQ(task.get<tVector<tCaseInsensitiveWString>>(list),
                  (tVector<tCaseInsensitiveWString>{u"mod1/ao3", u"mod1/ao1"}));
    }
}

TEST(OutputModule, hasTheRecordsOfItsPresentTimingAlone)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
    {
        tTestBench bench{chassis, "kMOD-Q190"};
        tTestTask task(u"mod1/ao0:2");
        task.range(-10, 10);
        const struct
        {
            int32_t timing;
            uint32_t updatesTogether, scanLists, fifos;
        } steps[] = {{10388, 0, 1, 1}, {10390, 1, 1, 0}, {10390, 0, 0, 0}, {10388, 0, 1, 1}, {10390, 0, 0, 0}};
        // Rises with each step, so the level read at the end has to come from the present timing
        // and not from the one before. It is written to the third channel, ao2, while the other
        // two get 0.
        double value = 0;
        for (const auto& step : steps)
        {
            SCOPED_TRACE(chassis + (", step " + std::to_string(&step - steps)));
            // Both settings are made in every step because the task is kept. The steps go back and
            // forth between the timings, so a scan list or FIFO record has to vanish when its
            // timing ends and return with it.
            task.set(sampleTimingType, step.timing).set(useOutputControllerOnDemand, step.updatesTogether);
            task.write({{0}, {0}, {++value}}).start();
            waitUntil(now() + timeOf(0.01));
            task.stop();
            ASSERT_FALSE(task.status.isError());
            EXPECT_NEAR(analogOutputOf(bench.device("mod1"), "ao2").valueAt(now()), value, 1e-3);
            EXPECT_EQ(task.records<tKMODCartridgeAOScanlistSettings>().size(), step.scanLists);
            EXPECT_EQ(task.records<tKMODCartridgeFIFOSettings>().size(), step.fifos);
        }
    }
}

// Misc, SPI and Processor are set up between Batch 490 and Batch 491, after the DAC, FIFO and scan
// list, which stay outside the batch. The release uses a second batch with the three in reverse
// order and leaves the DAC for the end.
TEST(OutputModule, setsUpItsBlocksInOneBatchWhenItIsClocked)
{
    tTestBench bench{"kMOD-Q190"};
    tTestTask task(u"mod1/ao0");
    task.clock(1000).write({{0}}).start().unreserve();
    const std::string order =
        operationsOn(bench, {"CartridgeDAC", "FIFO", "Scanlist", "Batch", "Misc", "SPI", "Processor"});
    // Compares just the beginning, so further operations after the release of the DAC do not
    // matter.
    EXPECT_TRUE(
        order.starts_with("CartridgeDAC 1, FIFO 1, Scanlist 1, Batch 490, Misc 1, SPI 1, Processor 1, Batch 491, "
                          "FIFO 4100, FIFO 4101, Batch 490, Processor 4, SPI 4, Misc 4, Batch 491, CartridgeDAC 4, "))
        << order;
}

TEST(OutputModule, getsTheFirmwareAndModesOfItsChassisAndTiming)
{
    // The image depends on the module, the chassis and the timing: the same kMOD-Q189 takes a
    // different one over USB and in the controller chassis, and another again when it is not
    // clocked. The stream mode is 3 for the clocked rows and 0 for the others.
    const struct
    {
        const char *chassis, *module;
        bool isClocked;
        const char* firmware;
        int32_t isCurrent, streamMode;
    } cases[] = {{usb, "kMOD-Q189", true, "kvQ189talsa2firmware", 0, 3},
                 {usb, "kMOD-Q189", false, "kvQ189stattalsa2firmware", 0, 0},
                 {controller, "kMOD-Q189", true, "kvQ189talsa3firmware", 0, 3},
                 {controller, "kMOD-Q192", false, "kvQ192stattalsafirmware", 1, 0}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(row.firmware);
        tTestBench bench{row.chassis, row.module};
        tTestTask task(u"mod1/ao0");
        (row.isClocked ? task.clock(1000) : task).verify();
        const tModuleFirmware* image = findModuleFirmwareImage(row.firmware, task.status);
        // The image is dereferenced next, so the test has to end here if no firmware has that
        // name.
        ASSERT_TRUE(image);
        EXPECT_TRUE(std::ranges::equal(theRecord<tKMODCartridgeProcessorSettings>(task).firmware.words, image->words));
        EXPECT_EQ(theRecord<tKMODCartridgeMiscSettings>(task).secondMode, row.isCurrent);
        EXPECT_EQ(theRecord<tKMODCartridgeMiscSettings>(task).streamMode, row.streamMode);
    }
}

TEST(DeltaSigmaOutput, hasItsControllerSetUpAfterItsBlocksAndTakenDownBeforeThem)
{
    tOutputBench bench{deltaSigmaOutputs};
    tTestTask task(u"mod1/ao0");
    // Committed but not started, so the commands are just those of setting up and taking down, and
    // the nesting of the two blocks shows clearly.
    task.clock(2000).commit().unreserve();
    EXPECT_EQ(commandsTo(bench, {"Processor", "AOTimingController"}),
              "Processor 1, AOTimingController 1, AOTimingController 4, Processor 4, ");
}

// The rates are 51200 / n. For 3000, n = 17 gives about 3011.8, while 18 would give 2844.4 and be
// too slow. A divisor of 600 asks for 13107200 / 600, about 21845, and so gets 25600. An excess of
// 5e-8 over a rate is forgiven, but one of 0.001 leads to the next faster rate.
TEST(DeltaSigmaOutput, runsAtTheSlowestOfItsRatesThatIsFastEnough)
{
    const struct
    {
        tSettings settings;
        double rate; // 0: too fast
    } cases[] = {{{{sampleClockRate, 3000}}, 51200.0 / 17},  {{{sampleClockRate, 1}}, 1600},
                 {{{sampleClockRate, 25600 + 5e-8}}, 25600}, {{{sampleClockRate, 25600.001}}, 51200},
                 {{{sampleClockRate, 51200.001}}, 0},        {{{sampleClockTimebaseDivisor, 600}}, 25600},
                 {{{sampleClockTimebaseDivisor, 255}}, 0}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{"kMOD-Q188"};
        tTestTask task(u"mod1/ao0");
        // The second verify starts from a rate that is already adjusted and must not move it
        // again.
        setAll(task.set(sampleTimingType, values::sampleTimingType::sampleClock), row.settings).verify().verify();
        if (row.rate == 0)
        {
            EXPECT_EQ(task.takeCode(), statuses::sampleClockRateTooHigh);
            continue;
        }
        EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), row.rate);
        // Divisor and rate have to agree after the adjustment: n = 17 means a divisor of 256 * 17
        // = 4352, and 4352 * 51200 / 17 is 13107200 again.
        EXPECT_DOUBLE_EQ(task.get<uint32_t>(sampleClockTimebaseDivisor) * row.rate, 13107200);
        // The pulse is half a period in either unit: 0.5 / rate in the first, which changes with
        // the rate, and a plain 0.5 in the second.
        EXPECT_DOUBLE_EQ(task.set(aoPulseWidthUnits, 10364).get<double>(aoPulseWidth), 0.5 / row.rate);
        EXPECT_EQ(task.set(aoPulseWidthUnits, 10286).get<double>(aoPulseWidth), 0.5);
    }
}

TEST(DeltaSigmaOutput, getsItsFastestRateBackWithAFasterTimebase)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q188"};
    tTestTask task(u"mod1/ao0");
    task.clock(1).set(sampleClockTimebaseRate, 12.8e6);
    // The slower timebase gives 12.8e6 / 256 = 50000 as the fastest rate. Dividing by 32 would
    // give 1562.5, below the 1600 that was the slowest in the test above, so 31 is the last
    // divisor that serves.
    EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), 50000.0 / 31);
    EXPECT_EQ(task.clock(51200).verify().takeCode(), statuses::sampleClockRateTooHigh);
    // The rate of 51200 is not set again: the request outlives its refusal and is met as soon as
    // the timebase allows it.
    EXPECT_EQ(task.set(sampleClockTimebaseRate, 13107200).get<double>(sampleClockRate), 51200);
}

TEST(DeltaSigmaOutput, waitsOutTheDelayOfItsTask)
{
    // A period of its timebase takes seven ticks of the chassis, two of which it needs anyway.
    tTestBench bench{"kMOD-Q188"};
    tTestTask task(u"mod1/ao0");
    // Verifies twice, so a count that grew with each verification would show up here.
    const auto delayCount = [&] {
        return task.verify().verify().records<tDeltaSigmaRecord>().at(0)->timing.delayCount;
    };
    task.clock(25600);
    EXPECT_EQ(delayCount(), 5u);
    EXPECT_DOUBLE_EQ(task.get<double>(moduleDelay), 34 / 25600.0 + 5 / 80e6);
    task.set(addedModuleDelay, 1e-4);
    // At 80 MHz the added 1e-4 s takes 8000 ticks, on top of the 5 that are there without it.
    EXPECT_EQ(delayCount(), 8005u);
    // The first delay is 80000 ticks. The second is exactly 2^32 ticks, which would wrap to 0 in a
    // 32-bit count and must be refused instead of passing as no delay.
    for (const double tooLong : {1e-3, 0x1p32 / 80e6})
        EXPECT_EQ(task.set(addedModuleDelay, tooLong).verify().takeCode(), statuses::delayTooLongForChassis);
}

// The first two rows differ in the role alone, yet the timebase takes another path to the second
// module. The third row takes its source from mod3, which sits in another chassis.
TEST(DeltaSigmaOutput, takesItsTimebaseOverThePathThatItsSourceNeeds)
{
    const struct
    {
        const char* chassis;
        const char16_t* source;
        int32_t role;
        std::vector<std::string> routes;
    } cases[] = {{"kMOD-Q123",
                  u"/mod1/ao/SampleClockTimebase",
                  15861,
                  {"/mod1/ao/SampleClockTimebase -> /rack1/Slot2/ExportOversample (2)",
                   "/rack1/Slot2/ExportOversampleHF -> /mod2/ao/SampleClockTimebaseHF"}},
                 {"kMOD-Q123",
                  u"/mod1/ao/SampleClockTimebase",
                  14831,
                  {"/mod1/OversampleHF -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kMOD-Q123",
                  u"/mod3/ao/SampleClockTimebase",
                  15861,
                  {"/mod3/OversampleHF -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kMOD-Q123", u"/rack1/PFI0", 14831, {"/rack1/PFI0HF -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kMOD-Q140",
                  u"/rack1/13.1072MHzTimebase",
                  15861,
                  {"/rack1/13.1072MHzTimebase -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kFPX-Q108",
                  u"/rack1/13.1072MHzTimebase",
                  15861,
                  {"/rack1/13.1072MHzTimebase -> /mod2/ao/SampleClockTimebaseHF"}}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{row.chassis, "kMOD-Q188", "kMOD-Q188", "kMOD-Q123", "kMOD-Q188"};
        // Feeds the terminal that one of the rows names as its source, at the very rate that the
        // task is told below.
        terminalOf(bench.device("rack1"), "PFI0").apply(squareWave(13107200));
        tTestTask task(u"mod1/ao0, mod2/ao0");
        task.range(-4, 4).clock(25600).set(syncRole, row.role);
        task.set(sampleClockTimebaseSource, tCaseInsensitiveWString(row.source)).set(sampleClockTimebaseRate, 13107200);
        task.write({{0, 0}, {1, 2}}).start();
        for (const std::string& route : row.routes) EXPECT_TRUE(isConnected(route));
        // The 2 is the second sample of the second channel, so mod2 has to be running on the
        // timebase that was routed to it.
        EXPECT_NEAR(analogOutputOf(bench.device("mod2"), "ao0").valueAt(now() + timeOf(1.5 / 25600)), 2, 1e-6);
    }

    tTestBench bench{"kMOD-Q188"};
    tTestTask task(u"mod1/ao0");
    task.clock(2000).set(sampleClockTimebaseSource, tCaseInsensitiveWString(u"PFI0")).set(sampleClockTimebaseRate, 5e6);
    EXPECT_EQ(task.verify().takeCode(), 0);
    // The same 5 MHz was accepted a moment ago without a role, so it is the role that narrows the
    // range of the timebase.
    const tStatus2 tooSlow = task.set(syncRole, 14831).verify().takeStatus();
    EXPECT_EQ(tooSlow.code(), statuses::valueOutOfRange);
    EXPECT_TRUE(mentions(tooSlow, "4867")) << descriptionText(tooSlow);
}

// The task uses ao1 alone, and just the second code follows the role: 0 without one, 1 with 14831,
// and 0 again once the role is taken back. The first code, for the output that is not in the task,
// stays 3.
TEST(DeltaSigmaOutput, goesOffAfterATaskOverSeveralDevices)
{
    tTestBench bench{"kMOD-Q188"};
    tTestTask task(u"mod1/ao1");
    const auto idleCodes = [&] { return task.verify().records<tDeltaSigmaRecord>().at(0)->timing.idleOutputCodes; };
    task.clock(2000);
    EXPECT_EQ(idleCodes(), (tVector<uint32_t>{3, 0}));
    task.set(syncRole, 14831);
    EXPECT_EQ(idleCodes(), (tVector<uint32_t>{3, 1}));
    task.set(syncRole, values::syncRole::none);
    EXPECT_EQ(idleCodes(), (tVector<uint32_t>{3, 0}));
    task.set(syncRole, 14831);
    // With this role set, the idle behavior can no longer be chosen freely, so an explicit wish is
    // refused rather than overridden.
    EXPECT_EQ(task.set(aoIdleOutputBehavior, 12528).verify().takeCode(), statuses::valueOutOfRange);
}
