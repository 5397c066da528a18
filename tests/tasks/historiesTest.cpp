// Tasks whose users change their minds. Each has to end like a new task with the same settings.
#include "analogSignals.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/storedConstants.h"
#include "fixtures/taskComparison.h"
#include "kvmior/records/analogInputRecords.h"

using namespace nSimulation;
using namespace attributes;
namespace timingType = values::sampleTimingType;

namespace
{

// The products become a bench, the channels a task on it, and `happens` then works on both.
// Modules are numbered without the chassis: in {"kFPX-Q108", "kMOD-Q155"} the second product is
// mod1. A row without a chassis can still name rack1.
struct tHistory
{
    const char* name;
    std::vector<std::string> products;
    // Empty where the history adds its channels itself, because how they are added is part of what
    // it tests.
    const char16_t* channels;
    // A refusal that a history provokes has to be taken with takeCode() before it ends, as the
    // test expects the code 0 afterwards.
    std::function<void(tTestBench&, tTestTask&)> happens;
};

// Takes the task that set(), reset() and clock() give back, so that a step and the answer to it
// fit into one expectation.
int32_t timingTypeOf(tTestTask& task)
{
    return task.get<int32_t>(sampleTimingType);
}

double offsetOf(tTestTask& task, const char16_t* channel)
{
    return task.get<double>(onChannels(channel), aiChannelOffset);
}

// Each row checks its own steps on the way. The comparison of its end with a new task is common to
// all and stands in the test below, so a row without expectations is still judged.
const tHistory histories[] = {
    {"a rate that is taken back leaves no clock",
     {"kMOD-Q142"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The timing type itself is never set here. It has to follow from the rate alone, and to
         // fall back once the rate is gone.
         EXPECT_EQ(timingTypeOf(task.set(sampleClockRate, 1e3)), timingType::sampleClock);
         EXPECT_EQ(timingTypeOf(task.reset(sampleClockRate)), timingType::onDemand);
         EXPECT_EQ(task.read().size(), 1u);
     }},
    {"a divisor is enough for a clock, whether its timebase's rate is known or not",
     {"kMOD-Q142"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // At first the rate of PFI0 is unknown, so only the timing type can be asked for. With 8
         // MHz given, the divisor yields 8e6 / 8000 = 1e3.
         task.set(sampleClockTimebaseDivisor, 8000u).set(sampleClockTimebaseSource, u"PFI0");
         EXPECT_EQ(timingTypeOf(task), timingType::sampleClock);
         EXPECT_EQ(timingTypeOf(task.set(sampleClockTimebaseRate, 8e6)), timingType::sampleClock);
         EXPECT_EQ(task.get<double>(sampleClockRate), 1e3);
     }},
    {"a module that has a timebase divides that one from the start",
     {"kMOD-Q227"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The rate read back may differ from the 10 kHz wished for, so the comparison below uses
         // this answer and not the wish.
         const double rate = task.clock(10e3, 100).get<double>(sampleClockRate);
         const auto divisor = task.get<uint32_t>(sampleClockTimebaseDivisor);
         // The same divisor without the rate gives the same rate only if it divides the same
         // timebase as before.
         task.reset(sampleClockRate).set(sampleClockTimebaseDivisor, divisor);
         EXPECT_NEAR(task.get<double>(sampleClockRate), rate, 1e-6);
     }},
    {"what could be shared is known before a verification",
     {"kFPX-Q108", "kMOD-Q155"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The caps are asked for with no verify() before. Their minimum divisor must be there,
         // and must not be the largest 32-bit number.
         const auto caps = task.clock(1e3).peek<std::string>(onTiming(), multiTaskTimingCaps);
         EXPECT_NE(caps.find("\"divisorRangeMin\":"), caps.npos);
         EXPECT_EQ(caps.find("\"divisorRangeMin\":4294967295"), caps.npos) << caps;
     }},
    {"what a channel tells of its transfer can be set on it",
     {"kMOD-Q142", "kMOD-Q142"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         task.clock(1e3, 100).add(u"mod2/ai0").verify();
         // Each value that the channel reports is written back to it unchanged and has to pass a
         // verification.
         for (const uint32_t id : {aiTransferMechanism, aiTransferCondition})
             task.set(onChannels(u"mod2/ai0"), id, task.get<int32_t>(onChannels(u"mod2/ai0"), id)).verify();
         // Set on the channel of mod2 and read on that of mod1: the request size holds for both.
         task.set(onChannels(u"mod2/ai0"), aiUsbRequestSize, 2048).verify();
         EXPECT_EQ(task.get<uint32_t>(onChannels(u"mod1/ai0"), aiUsbRequestSize), 2048u);
     }},
    {"a custom ADC timing mode without an index is the first, whatever was chosen before",
     {"kMOD-Q164"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // Verified with another mode first, so that an index left from it would show up below
         // instead of 1.
         task.set(adcTimingMode, values::adcTimingMode::automatic).clock(10, 10).verify();
         task.set(adcTimingMode, values::adcTimingMode::custom).verify();
         EXPECT_EQ(task.get<uint32_t>(adcTimingModeIndex), 1u);
     }},
    {"a module is as slow as its channels, whoever sets their offsets",
     {"kMOD-Q164", "kMOD-Q142"},
     u"mod1/ai0, mod2/ai0",
     [](tTestBench&, tTestTask& task) {
         const double rate = task.clock(10e3, 10).get<double>(onTiming(u"mod1"), moduleScanRate);
         // Looks the record up anew at each call, since the one seen before the offset is set may
         // not be the one that holds afterwards.
         const auto slowMode = [&] {
             return task.records<nKVMRX100::tAIScanningFrontEndSettings>().at(0)->frontEnd.slowMode;
         };
         const auto before = slowMode();
         // An offset of 1 µs from the user must change neither the scan rate of the module nor the
         // mode of its front end.
         task.set(onChannels(u"mod1/ai0"), aiChannelOffset, 1e-6);
         EXPECT_EQ(task.get<double>(onTiming(u"mod1"), moduleScanRate), rate);
         EXPECT_EQ(slowMode(), before);
     }},
    {"the offsets of channels rise along the scan from the first answer on",
     {"kMOD-Q142", "kMOD-Q142"},
     u"mod2/ai0, mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The task names mod2 first, yet the channel of mod1 must have the smaller offset. No
         // verify() comes before the question.
         task.clock(1e3, 100);
         EXPECT_LT(offsetOf(task, u"mod1/ai0"), offsetOf(task, u"mod2/ai0"));
     }},
    {"the current for a microphone goes with it",
     {"kMOD-Q158"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         constexpr int32_t soundPressure = 10354;
         // Whether the excitation is a voltage or a current is never set here. Both answers have
         // to follow from the usage type, also on the way back to voltage.
         task.clock(10e3, 10).set(aiUsageType, soundPressure);
         task.set(excitationValue, 0.002).set(aiCoupling, values::coupling::ac);
         EXPECT_EQ(task.get<int32_t>(excitationVoltageOrCurrent), values::excitationVoltageOrCurrent::current);
         task.reset(excitationValue).reset(aiCoupling).set(aiUsageType, values::usageTypeAI::voltage);
         EXPECT_EQ(task.get<int32_t>(excitationVoltageOrCurrent), values::excitationVoltageOrCurrent::voltage);
     }},
    {"a verification takes the constants that hold now, also the first",
     {"kMOD-Q145"},
     u"mod1/ai0",
     [](tTestBench& bench, tTestTask& task) {
         // The converter errs by a gain of 0.02 and an offset of 1000, and the stored constants
         // make up for it: 305175781 / 1.02 is about 299191942. So the first reading is 0.5
         // despite the errors.
         setSignal(bench.device("mod1"), "ai0", constant(0.5));
         setConverterErrors(bench.device("mod1"), "ai0", {.gain = 0.02, .offset = 1000});
         // Of the range of 1 V.
         storeConstants(bench.device("mod1"), 2, 2991919, 299191942);
         EXPECT_NEAR(task.range(-1, 1).read().at(0).at(0), 0.5, 0.0005);
         // Now the converter is exact and the constants are changed to fit. A task that went on
         // with the old gain would read about 0.5 / 1.02 = 0.490, far outside the tolerance of
         // 0.0005.
         setConverterErrors(bench.device("mod1"), "ai0", {});
         storeConstants(bench.device("mod1"), 2, 0, 305175781);
         EXPECT_NEAR(task.stop().unreserve().verify().read().at(0).at(0), 0.5, 0.0005);
     }},
    {"pins that were asked for too early get their names",
     {"kMOD-Q159"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The answer is dropped. What counts is that this early question doesn't leave the names
         // empty after the verification.
         task.peek<std::string>(onChannels(), wiringLabel);
         EXPECT_NE(task.verify().peek<std::string>(onChannels(), wiringPositiveInput), "");
     }},
    {"a filter has nothing to do once the module's own timer paces the task",
     {"kMOD-Q227"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The filter passes a verification first and stays enabled when the transfer condition
         // changes. Whether the second one accepts that shows in the code that the test takes at
         // the end.
         task.clock(10e3, 100).set(sampleClockFilterEnable, 1).verify();
         task.set(aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer).verify();
     }},
    {"a delay that the user gives a module lasts",
     {"kMOD-Q227"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         task.clock(10e3, 10).set(onTiming(u"mod1"), moduleDelay, 0.0005);
         // Compared with what the task answers before the verification, not with 0.0005, so the
         // delay may be rounded, but only once.
         const double first = task.get<double>(onTiming(u"mod1"), moduleDelay);
         EXPECT_EQ(task.verify().get<double>(onTiming(u"mod1"), moduleDelay), first);
     }},
    {"a chassis that wasn't in step when it was asked is so when it starts",
     {"kFPX-Q108", "kMOD-Q142"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         task.clock(1e3, 10).peek<uint32_t>(onDevice(), inputSyncUnlocked);
         EXPECT_EQ(task.read(10).at(0).size(), 10u);
         task.stop().unreserve();
     }},
    {"the last word on a rate counts, whether the task or its chassis was named",
     {"kMOD-Q142"},
     u"mod1/ai0",
     [](tTestBench&, tTestTask& task) {
         // The task is named last, so its 2000 wins over the 500 of the chassis.
         task.clock(1000).set(onTiming(u"rack1"), sampleClockRate, 500).set(onTiming(), sampleClockRate, 2000);
         EXPECT_EQ(task.get<double>(sampleClockRate), 2000);
         // Here the chassis is named last, but the reset goes through the task. It has to clear
         // the rate set under the other name too.
         task.set(onTiming(u"rack1"), sampleClockRate, 500).reset(sampleClockRate).verify();
         EXPECT_FALSE(task.attribute(onTiming(), sampleClockRate)->isSetByUser());
     }},
    {"the last word on a line counts, whether the line or its port was named",
     {"kMOD-Q199"},
     u"",
     [](tTestBench&, tTestTask& task) {
         const auto port = onChannels(u"mod1/port0"), line = onChannels(u"mod1/port0/line3");
         task.add(u"mod1/port0", lineOutputs).set(port, tristate, 1).set(line, tristate, 0).set(port, tristate, 1);
         EXPECT_EQ(task.get<uint32_t>(line, tristate), 1u);
         task.task.resetAttribute(line, tristate, task.status);
         EXPECT_EQ(task.get<uint32_t>(line, tristate), 0u);
         EXPECT_EQ(task.get<uint32_t>(onChannels(u"mod1/port0/line4"), tristate), 1u);
     }},
    {"a line keeps its clock when it becomes an output",
     {"kMOD-Q199"},
     u"mod1/port0/line0",
     [](tTestBench&, tTestTask& task) {
         // The clock is set before the type changes, and has to survive the change as well as a
         // new rate after it.
         task.clock(1000, 10).set(channelType, values::channelType::digitalOutput);
         EXPECT_EQ(timingTypeOf(task), timingType::sampleClock);
         EXPECT_EQ(timingTypeOf(task.clock(2000, 10)), timingType::sampleClock);
     }},
    {"outputs on a second chassis get the clock of those on the first",
     {"kFPX-Q108", "kMOD-Q199", "kFPX-Q108", "kMOD-Q199"},
     u"",
     [](tTestBench&, tTestTask& task) {
         // The third product is a chassis, so mod2 stands in the second one. Its line joins after
         // the clock was set.
         task.add(u"mod1/port0/line0", lineOutputs).clock(1000, 10).add(u"mod2/port0/line0", lineOutputs);
         EXPECT_EQ(task.get<double>(sampleClockRate), 1000);
     }},
    {"channels that were refused leave nothing of their type",
     {"kMOD-Q199", "kMOD-Q142"},
     u"",
     [](tTestBench&, tTestTask& task) {
         // The list is refused as a whole because of the analog channel. The line can then be
         // added again, and is an input as if it had never been asked to be an output.
         EXPECT_NE(task.add(u"mod1/port0/line0, mod2/ai0", eachAnOutput).takeCode(), 0);
         EXPECT_EQ(task.add(u"mod1/port0/line0").get<int32_t>(channelType), values::channelType::digitalInput);
     }},
    {"what a verification has found stands until something changes",
     {"kMOD-Q145"},
     u"mod1/ai0:1",
     [](tTestBench&, tTestTask& task) {
         // The module can't do 7000 exactly. That the rate differs from the wish lets the peek
         // below tell the result of the verification from the mere setting.
         const double rate = task.clock(7000, 100).get<double>(sampleClockRate);
         EXPECT_NE(rate, 7000);
         // A negative rate, a list with ai2, which isn't in the task, an attribute of digital
         // lines, and a list with ai1, which is in it already. None of them may undo the
         // verification.
         const std::function<void()> refused[] = {
             [&] { task.set(sampleClockRate, -5); },
             [&] { task.set(onChannels(u"mod1/ai0, mod1/ai2"), aiMaximum, 1); },
             [&] { task.reset(tristate); },
             [&] { task.add(u"mod1/ai2, mod1/ai1"); },
         };
         for (const auto& attempt : refused)
         {
             attempt();
             EXPECT_NE(task.takeCode(), 0);
             EXPECT_TRUE(task.task.isVerified());
             EXPECT_EQ(task.peek<double>(onTiming(), sampleClockRate), rate);
         }
     }},
    {"the offset of a sensor goes with the wish for it",
     {"kMOD-Q154"},
     u"",
     [](tTestBench& bench, tTestTask& task) {
         setSignal(bench.device("mod1"), "ai0", constant(1e-3));
         task.add(u"mod1/ai0:1", {.usage = values::usageTypeAI::thermocouple});
         // Neither NaN nor infinity is taken, and the reading below shows that nothing of them
         // stays behind.
         for (const double offset : {std::nan(""), HUGE_VAL})
             EXPECT_EQ(task.set(onChannels(), leadOffset, offset).takeCode(), statuses::valueOutOfRange);
         const auto reading = [&] { return task.read().at(0).at(0); };
         EXPECT_NEAR(reading(), 1e-3, 1e-7);
         // The offset is subtracted: 1e-3 - 0.01 = -9e-3.
         EXPECT_NEAR(task.stop().set(leadOffset, 0.01).read().at(0).at(0), -9e-3, 1e-7);
         EXPECT_NEAR(task.stop().reset(leadOffset).read().at(0).at(0), 1e-3, 1e-7);
         // ai2 isn't in the task, so the offset is refused for ai0 too, and its reading stays at 1
         // mV.
         EXPECT_NE(task.stop().set(onChannels(u"mod1/ai0, mod1/ai2"), leadOffset, 0.01).takeCode(), 0);
         EXPECT_NEAR(reading(), 1e-3, 1e-7);
     }},
};

}

// All rows run in one test, each on its own bench, and the trace names the row that failed. The
// task is stopped and unreserved before it is compared, and an empty text means that no difference
// was found.
TEST(Histories, aTaskEndsLikeANewOne)
{
    for (const tHistory& history : histories)
    {
        SCOPED_TRACE(history.name);
        tTestBench bench(history.products);
        tTestTask task(history.channels);
        history.happens(bench, task);
        EXPECT_EQ(task.stop().unreserve().takeCode(), 0);
        EXPECT_EQ(differenceFromNewTask(task.task), "");
    }
}
