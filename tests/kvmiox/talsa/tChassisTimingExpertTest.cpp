// What the timing experts of a chassis do in one piece of code, and each still answers for under its own name.
#include "fixtures/digitalTasks.h"
#include "fixtures/genericDigital.h"
#include "kvaqxfu/iTimingExpert.h"

namespace
{

TEST(ChassisTimingExperts, refuseAnUnknownTimestampEachFromItsOwnPlace)
{
    const struct
    {
        const char16_t* channel;
        nKVEXL200::tChannelOptions options;
        const char* path;
        uint32_t line;
    } cases[] = {{u"mod1/ctr0", {}, R"(source\kvmiox\talsa\ctr\tKMODChassisCITimingExpert)", 1861},
                 {u"mod2/port0", lineInputs, R"(source\kvmiox\tmx5\cdio\tTMX5CDIOInputTimingExpert)", 817},
                 {u"mod2/port0", lineOutputs, R"(source\kvmiox\tmx5\cdio\tTMX5CDIOOutputTimingExpert)", 662},
                 {u"rack1/_ctr0",
                  {.type = values::channelType::counterInput},
                  R"(source\kvmiox\tmx5\ctr\tTMX5CounterTimingExpert)",
                  1006}};
    tTestBench bench{"kFPX-Q108", "kMOD-Q197", "kMOD-Q199"};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.path);
        tTestTask task(c.channel, c.options);
        auto* waiter = task.task.getInterface<nKVEXL200::iWaitForValidTimestamp>(task.status);
        ASSERT_NE(waiter, nullptr);
        tSSTimeAbsolute time;
        waiter->waitForValidTimestamp(1, 0, time, task.status);
        const tStatus2 refusal = task.takeStatus();
        EXPECT_EQ(refusal.code(), statuses::attributeNotSupported);
        EXPECT_STREQ(refusal.path(), c.path);
        EXPECT_EQ(refusal.line(), c.line);
    }
}

std::multiset<uint32_t> storedTiming(tTestTask& task)
{
    auto* timing = task.task.getInterface<nKVEXL200::iTimingExpert>(task.status);
    if (!timing) return {};
    const auto ids = storedAttributes([&](iObjectWriter& out) { timing->exportTimingAttributes(out, task.status); });
    return {ids.begin(), ids.end()};
}

TEST(ChassisTimingExperts, storeOnceWhatTheUserHasSetAndNothingThatTheyToldTheirModules)
{
    using namespace attributes;
    tTestBench bench{"kMOD-Q142", "kMOD-Q169", "kMOD-Q227", "kMOD-Q197", "kMOD-Q190", "kMOD-Q188"};
    for (const char16_t* channel : {u"mod1/ai0", u"mod2/ai0", u"mod3/ai0", u"mod4/ctr0", u"mod5/ao0", u"mod6/ao0"})
    {
        tTestTask task(channel);
        EXPECT_EQ(storedTiming(task.clock(10e3, 10).commit()),
                  (std::multiset{sampleTimingType, sampleClockRate, acquisitionType, samplesPerChannel}))
            << asciiOf(channel);
    }
}

TEST(ChassisTimingExperts, storeTheSettingsOfACounterModuleButRefuseThoseOfAnAnalogOne)
{
    tTestBench bench{"kMOD-Q142", "kMOD-Q197"};
    tTestTask analog(u"mod1/ai0"), counter(u"mod2/ctr0");
    counter.set(onTiming(u"mod2"), attributes::armStartTriggerDigitalEdge, values::edge::falling);
    EXPECT_EQ(storedTiming(counter), std::multiset{attributes::armStartTriggerDigitalEdge});

    storedTiming(analog.set(onTiming(u"mod1"), attributes::convertRate, 100e3));
    EXPECT_EQ(analog.takeCode(), -201099);
}

TEST(ChassisTimingExperts, ofAControllerTellTheEngineThatTheDriverChoseButForAnalogOutput)
{
    const struct
    {
        const char16_t* channel;
        nKVEXL200::tChannelOptions options;
        const char* engineName;
        bool tellsNumber;
    } cases[] = {{u"mod1/ai0", {}, "it", true},
                 {u"mod2/ctr0", {}, "it", true},
                 {u"mod3/ao0", {}, "ot", false},
                 {u"mod4/port0", lineInputs, "it", true},
                 {u"mod4/port0", lineOutputs, "ot", true}};
    tTestBench bench{"kFPX-Q108", "kMOD-Q142", "kMOD-Q197", "kMOD-Q190", "kMOD-Q199"};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(asciiOf(tWideView(c.channel).units()) + " on " + c.engineName);
        tTestTask task(c.channel, c.options);
        task.clock(1000, 10).get<std::string>(attributes::startTriggerTerminal);
        EXPECT_EQ(task.takeCode(), statuses::runtimeNotAvailable);

        // The driver hands out the first that is free.
        const std::string engine = std::string("/rack1/") + c.engineName + "0/";
        EXPECT_EQ(task.commit().get<std::string>(attributes::startTriggerTerminal), engine + "StartTrigger");
        EXPECT_EQ(task.get<std::string>(attributes::sampleClockSource), engine + "SampleClockTimebase");
        EXPECT_EQ(task.get<uint32_t>(attributes::requestedTimingEngine), c.tellsNumber ? 0 : UINT32_MAX);
    }
}

}
