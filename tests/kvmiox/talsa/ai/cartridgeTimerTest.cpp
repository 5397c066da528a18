/*
 * Tests when an analog input task is paced by the cartridge timer of a kMOD-Q227 and in how many
 * records it then acquires. The tests build a simulated bench and a task, apply a list of settings
 * and look at the records that verification yields, the errors it reports, the terminals connected
 * or the samples read back. A high rate, an analog start trigger or several records bring the
 * timer in; continuous acquisition, timestamps or an explicit standard transfer condition conflict
 * with it.
 */
#include "analogSignals.h"
#include "fixtures/timingCases.h"
#include "fixtures/traces.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "sim/terminals.h"

namespace
{

namespace id = attributes;
using namespace values;
using namespace nKVMRX100;

// In its fastest mode kMOD-Q227 gets 500 kS/s of one channel over the backplane. It holds 2^22 words in at most 4096
// records.
constexpr double slow = 100e3, fast = 2e6;
constexpr int32_t withTimer = inputDataTransferCondition::cartridgeTimer,
                  without = inputDataTransferCondition::standard;

const tSetting fastestMode{id::adcTimingMode, adcTimingMode::timingMode5};
const tSetting timerChosen{id::aiTransferCondition, withTimer};
const tSetting timerRefused{id::aiTransferCondition, without};
const tSetting continuous{id::acquisitionType, acquisitionType::continuous};
const tSetting digitalStart{id::startTriggerType, triggerType::digitalEdge};
const tSetting analogStart{id::startTriggerType, triggerType::analogEdge};
const tSetting switchedOn{id::startTriggerRecordSwitch, 1u};
const tSetting switchedOff{id::startTriggerRecordSwitch, 0u};

tSetting records(uint32_t count)
{
    return {id::startTriggerRecordCount, count};
}

tSetting watching(const char16_t* channel)
{
    return {id::startTriggerAnalogEdgeSource, channel};
}

TEST(CartridgeTimer, pacesATaskThatNeedsItOrAsksForIt)
{
    // Rows that differ in one setting show what tips the balance: 500e3 in the fastest mode needs
    // no timer, 2e6 does. With the switch on and no count, or a count of 0, the task takes as many
    // records as fit, up to 4096. For 1000000 samples that is 8, which is 2^23 / 1000000 rounded
    // down: two samples share one of the 2^22 words.
    const struct
    {
        double rate;
        tSettings settings;
        uint32_t records; // 0: no timer
    } cases[] = {
        {slow, {}, 0},
        {slow, {continuous}, 0},
        {slow, {digitalStart, records(1)}, 0},
        {slow, {{id::startTriggerFirstDuration, 0.5}}, 0},
        {fast, {fastestMode}, 1},
        {500e3, {fastestMode}, 0},
        {slow, {timerChosen}, 1},
        {slow, {analogStart, watching(u"mod1/ai0")}, 1},
        {slow, {digitalStart, {id::startTriggerFirstDuration, 0.5}}, 1},
        {slow, {digitalStart, records(5)}, 5},
        {slow, {digitalStart, records(5), switchedOn}, 5},
        {slow, {digitalStart, switchedOn}, 4096},
        {slow, {digitalStart, switchedOn, records(0), {id::samplesPerChannel, 1000000u}}, 8},
        {fast, {fastestMode, digitalStart, switchedOff}, 1},
        {slow, {{id::referenceTriggerType, triggerType::digitalEdge}, {id::referenceTriggerRecordCount, 3u}}, 3}};
    tTestBench bench{"kMOD-Q227"};
    for (const auto& row : cases)
    {
        // The loop binds by reference, so the difference of the pointers is the row's index; with
        // a copy of the row it would mean nothing.
        SCOPED_TRACE(&row - cases);
        tTestTask task(u"mod1/ai0");
        setAll(task.clock(row.rate, 100), row.settings);
        EXPECT_EQ(task.get<int32_t>(id::aiTransferCondition), row.records ? withTimer : without);
        const auto& engine = task.records<tTalsaAISubsystemSettings>().at(0)->subsystem.timing.engine;
        EXPECT_EQ(engine.recordCount, row.records);
        EXPECT_EQ(engine.usesTimerTimebase, row.records != 0);
        EXPECT_EQ(task.records<tKMODCartridgeTimerSettings>().size(), row.records != 0);
    }
}

TEST(CartridgeTimer, aVerifiedTaskTakesAnotherChannelAndForgetsRecordsThatAreNoLongerWanted)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0");
    setAll(task.clock(slow, 100), {digitalStart, switchedOn}).verify();
    // The 4096 was derived, not set. It still fits with a second channel, as 2 * 100 * 4096
    // samples are 819200, but it must not outlast the switch as if the user had asked for it.
    EXPECT_EQ(task.add(u"mod1/ai1").get<uint32_t>(id::startTriggerRecordCount), 4096u);
    EXPECT_EQ(setAll(task, {switchedOff}).get<uint32_t>(id::startTriggerRecordCount), 0u);
}

TEST(CartridgeTimer, namesWhatNeedsItWhenItCannotBeHad)
{
    tTestBench bench{"kMOD-Q227"};
    const std::string isContinuous = "166:attribute 4864 | 25:enum of 4864 10123";
    const std::string isRefused = "166:attribute 6283 | 25:enum of 6283 10241";
    const std::string isTooFast = "166:attribute 4916 | 25:2e+06 | 115:500000 | ";
    const tSetting atFastRate{id::sampleClockRate, fast};
    // Each row but the last joins something that calls for the timer with something that rules it
    // out. The last asks for a transfer condition outside the two on offer and fails on that
    // alone.
    expectRefusals(
        u"mod1/ai0", slow,
        {{{continuous, fastestMode, atFastRate}, -200332, isTooFast + isContinuous},
         {{timerRefused, fastestMode, atFastRate}, -200332, isTooFast + "86:attribute 6283 | 83:enum of 6283 10241"},
         {{continuous, analogStart, watching(u"mod1/ai0")}, -201298},
         {{continuous, digitalStart, records(5)}, -201298, isContinuous + " | 86:attribute 12572 | 83:5"},
         {{timerRefused, analogStart, watching(u"mod1/ai0")},
          -201298,
          isRefused + " | 86:attribute 5011 | 83:enum of 5011 10099"},
         {{timerRefused, digitalStart, {id::startTriggerFirstDuration, 0.5}},
          -201298,
          isRefused + " | 86:attribute 12570 | 83:0.5"},
         {{timerChosen, continuous},
          -201298,
          "166:attribute 6283 | 25:enum of 6283 12546 | 86:attribute 4864 | 83:enum of 4864 10123"},
         {{{id::aiTransferCondition, inputDataTransferCondition::halfDepth}},
          -209830,
          "43:attribute 6283 | 36:enum of 6283 10237 | 19:enum of 6283 [10241, 12546]"}});
}

TEST(CartridgeTimer, refusesRecordsThatDoNotFitOrContradictThemselves)
{
    tTestBench bench{"kMOD-Q227"};
    // Both channels count. At 1000000 samples a record takes 2000000, and 2^23 / 2000000 leaves
    // room for 4, so 5 are refused. At 3000000 samples a record takes 6000000 and just one fits,
    // which contradicts a switch that stands for several; so does an explicit count of 1. The
    // first row is one sample above the largest count accepted, 4194303.
    expectRefusals(
        u"mod1/ai0:1", slow,
        {{{timerChosen, {id::samplesPerChannel, 1u << 22}},
          -200077,
          "43:attribute 4880 | 36:4194304 | 115:4194303 | 116:2"},
         {{digitalStart, records(5), {id::samplesPerChannel, 1000000u}},
          -200077,
          "43:attribute 12572 | 36:5 | 115:4 | 116:0"},
         {{digitalStart, switchedOn, {id::samplesPerChannel, 3000000u}},
          -201298,
          "86:header | newline | 166:attribute 6415 | 83:1 | newline | 166:attribute 4880 | 83:3000000"},
         {{digitalStart, switchedOff, records(5)},
          -201298,
          "86:header | newline | 166:attribute 6415 | 83:0 | newline | 166:attribute 12572 | 83:5"},
         {{digitalStart, switchedOn, records(1)}, -201298},
         {{timerChosen, digitalStart, {id::referenceTriggerType, triggerType::digitalEdge}},
          -209827,
          "86:header | 166:attribute 5145 | 83:enum of 5145 10150 | 166:attribute 5011 | 83:enum of 5011 10150"}});
}

TEST(CartridgeTimer, goesNeitherWithOtherModulesNorWithTimestampsNorWithASyncPulseAtATime)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q227", "kMOD-Q155"};
    expectRefusals(u"mod1/ai0, mod2/ai0", 10e3,
                   {{{timerChosen},
                     -209830,
                     "1:" + std::string(bench.device("mod2").guid.toString().data()) + " | 43:attribute 6283"}});
    const std::string isChosen = "166:attribute 6283 | 25:enum of 6283 12546 | ";
    // The first row is the control: with the timer alone the bench accepts the task, so the
    // refusals after it come from the setting added.
    expectRefusals(
        u"mod1/ai0", slow,
        {{{timerChosen}, 0},
         {{timerChosen, {id::startTriggerTimestampEnable, 1u}}, -201298, isChosen + "86:attribute 12618 | 83:1"},
         {{timerChosen, {id::syncPulseType, syncPulseType::time}},
          -201298,
          isChosen + "86:attribute 12598 | 25:enum of 12598 15996"}});
}

TEST(CartridgeTimer, isThatOfTheModuleWithTheTriggerAndLeavesWithTheNeedForIt)
{
    // The second kMOD-Q227 stands at position 9 of the list, counting the chassis as 0, and 9 is
    // the timer index expected once that module holds the trigger.
    tTestBench bench{"kMOD-Q135", "kMOD-Q227", "", "", "", "", "", "", "", "kMOD-Q227"};
    tTestTask task(u"mod1/ai0, mod2/ai0");
    setAll(task.clock(fast, 100), {fastestMode}).verify();
    EXPECT_EQ(task.records<tTalsaAISubsystemSettings>().at(0)->subsystem.control.overflowError, -209829);
    EXPECT_EQ(asciiOf(task.records<tSyncPulseAndTriggerRoutingSettings>().at(0)->destination),
              "/rack1/Segment1/Slot1/Timer");
    EXPECT_EQ(task.records<tKMODChassisSyncPulseGeneratorSettings>().at(0)->generatesPulse, 0u);

    // The analog trigger on a channel of mod2 moves the timer there from mod1, and the task's
    // segment with it: index 1 is Segment2 in terminal names.
    setAll(task, {analogStart, watching(u"mod2/ai0")}).commit();
    EXPECT_EQ(task.get<uint32_t>(id::segmentIndex), 1u);
    const auto& routing = *task.records<tSyncPulseAndTriggerRoutingSettings>().at(0);
    EXPECT_EQ(asciiOf(routing.runningSource), "Segment2/?/StartTrigger");
    EXPECT_EQ(task.records<tKMODCartridgeTimerSettings>().at(0)->runtimeData.resource.getIndex(), 9);
    EXPECT_TRUE(isConnected("/rack1/80MHzTimebase -> /rack1/Segment2/Slot2/TimerTimebase"));

    // At 100 kS/s and without a trigger nothing needs the timer, so its records and the timebase
    // connection have to go, while the task must still read both channels.
    task.set(id::startTriggerType, triggerType::none).clock(slow, 100).commit();
    EXPECT_TRUE(task.records<tSyncPulseAndTriggerRoutingSettings>().empty());
    EXPECT_TRUE(task.records<tKMODCartridgeTimerSettings>().empty());
    EXPECT_TRUE(isNotConnected("/rack1/80MHzTimebase -> /rack1/Segment2/Slot2/TimerTimebase"));
    EXPECT_EQ(task.read(100).at(1).size(), 100u);
}

TEST(CartridgeTimer, isSwitchedFromTheSyncPulseToTheTriggerInsideTheStepsOfGeneratorAndSubsystem)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0");
    setAll(task.clock(fast, 100), {fastestMode}).verify();
    // The IDs aren't known beforehand, so each record of interest gets a letter by the type of its
    // settings; operations for other targets are left out of the string.
    std::map<uint32_t, std::string> names;
    for (const nKVRTL100::tPrimitiveSpecification& record : task.task.records())
    {
        nKVRTL100::iPrimitiveSettings* settings = record.settings.get();
        if (castTo<tTalsaAISubsystemSettings>(settings)) names[record.id] = "S";
        if (castTo<tKMODChassisSyncPulseGeneratorSettings>(settings)) names[record.id] = "G";
        if (castTo<tSyncPulseAndTriggerRoutingSettings>(settings)) names[record.id] = "R";
    }

    auto* device = task.task.getInterface<nKVEXL200::iControlProviderExpert>(task.status);
    ASSERT_NE(device, nullptr);
    // The four calls append to one list in the order of a task's life, so the string shows commit,
    // start, stop and uncommit as one sequence.
    nKVEXL200::tItemList<nKVRTL100::tControlOperation> operations;
    device->addCommitControlOperations(operations, task.status);
    device->addStartControlOperations(operations, task.status);
    device->addStopControlOperations(operations, task.status);
    device->addUncommitControlOperations(operations, task.status);
    std::string steps;
    for (const auto& [target, code] : operations.items)
        if (names.contains(target)) steps += names[target] + std::to_string(code) + " ";
    // What counts is where R stands: R2 comes after G4100 but before S4100 and S2, and R3 after S3
    // but before S4101 and G4101.
    EXPECT_EQ(steps, "G1 S1 R1 S4106 G4100 R4100 R2 S4100 S2 S3 R3 S4101 R4101 G4101 S4 R4 G4 ");
}

TEST(CartridgeTimer, takesARecordAtEachTrigger)
{
    using namespace nSimulation;
    // The second member is the number of samples before the trigger. The first row names no
    // trigger source and still has to react to the edges on PFI0.
    const std::pair<tSettings, double> cases[] = {{{digitalStart, records(3)}, 0},
                                                  {{{id::referenceTriggerType, triggerType::digitalEdge},
                                                    {id::referenceTriggerDigitalSource, u"PFI0"},
                                                    {id::referenceTriggerRecordCount, 3u},
                                                    {id::pretriggerSamples, 40u}},
                                                   40}};
    for (const auto& [settings, pretrigger] : cases)
    {
        tTestBench bench{"kMOD-Q227"};
        const double start = std::chrono::duration<double>(bench.clock.elapsed()).count();
        constexpr double voltsPerSecond = 2000;
        setSignal(bench.device("mod1"), "ai0", [=](double seconds) { return (seconds - start) * voltsPerSecond; });
        terminalOf(bench.device("rack1"), "PFI0").apply(squareWave(1e3, now() + timeOf(1e-3)));

        tTestTask task(u"mod1/ai0");
        const std::vector<double> volts = setAll(setAll(task.clock(1e6, 100), {fastestMode}), settings).read(300).at(0);
        ASSERT_EQ(volts.size(), 300u);
        const double period = 1 / task.get<double>(id::sampleClockRate);
        // The three records follow each other in the 300 samples, and the first and last sample of
        // each are checked. Dividing by the slope turns volts into seconds since the start. For
        // sample 99 of the third record with 40 samples before the trigger, 3 ms plus 59 periods
        // are expected, give or take two periods.
        for (size_t record = 0; record < 3; ++record)
            for (const size_t sample : {0u, 99u})
                EXPECT_NEAR(volts[record * 100 + sample] / voltsPerSecond,
                            1e-3 * static_cast<double>(record + 1) +
                                (static_cast<double>(sample) - pretrigger) * period,
                            2 * period);
    }
}

}
