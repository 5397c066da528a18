/*
 * Checks which attributes the initializers for counters and for the frequency output write, in
 * what order, and with which defaults and ranges. The fixture creates the initializers by class
 * name, and run() records the writes of one operation as a list. Small helpers turn such a list
 * into a short text, which the tests compare with the expected one. All operations share one
 * status, and a failed status keeps the next operation from writing, so tests that provoke an
 * error clear it before they go on.
 */
#include "kvtmx5ru/rviInitializers.h"

#include "fixtures/installedSettings.h"
#include "kvmiox/tmx5/rvi/tVardoCounterRVIInitializer.h"
#include "kvobxu/tClass.h"
#include "numbers/attributes.h"

#include <gtest/gtest.h>

using namespace nKVTMX5X100;

namespace
{

// The highest counter that the initializers know. The tests for refusal use 8, the first one
// beyond it.
constexpr uint32_t lastCounter = 7;

// Holds one initializer of each kind and the terminal names handed to them.
struct CounterRVI : testing::Test
{
    void SetUp() override
    {
        ASSERT_EQ(status.code(), 0);
        // Only the entry of the last counter is filled. An operation that looked up another
        // counter would not write these names, and the expected texts would not match.
        names.measured[lastCounter] = "measured";
        names.counted[lastCounter] = "counted";
        names.output[lastCounter] = "output";
        names.auxiliary[lastCounter] = "auxiliary";
    }

    // The writes of an operation, given its arguments before provider and status.
    template <class Initializer, class Operation>
    std::vector<tInstalledSetting> run(const std::unique_ptr<Initializer>& initializer, Operation operation,
                                       const auto&... arguments)
    {
        // The dereference binds tighter than the member pointer, so this calls the operation on
        // the object that the unique_ptr holds. The provider and the status are passed last, as
        // these operations take them.
        return installedSettings([&](auto& provider) { (*initializer.*operation)(arguments..., provider, status); });
    }

    // Has to stay ahead of the initializers below: members are initialised in the order of their
    // declaration, and creating them already uses the status. SetUp then stops the test if one
    // could not be created.
    tStatus2 status;
    tCounterNameTable names{};
    const std::unique_ptr<iCounterRVIInitializer> plain =
        newInstanceOf<iCounterRVIInitializer>("nKVMEX100::tVardoCounterRVIInitializer", status);
    const std::unique_ptr<iCounterRVIInitializer> timeAware =
        newInstanceOf<iCounterRVIInitializer>("nKVMEX100::tTimeAwareChassisCounterRVIInitializer", status);
    const std::unique_ptr<iFREQOUTRVIInitializer> frequencyOutput =
        newInstanceOf<iFREQOUTRVIInitializer>("nKVMEX100::tTMX5FREQOUT_RVIInitializer", status);
};

using iCounter = iCounterRVIInitializer;

// The attributes that were written after the first so many, in order. "4-6" stands for 4, 5 and 6.
std::string attributesAfter(size_t shared, const std::vector<tInstalledSetting>& settings)
{
    // Ids are joined only when each is one higher than the one before, in the order of writing. So
    // 1686, 1688, 1687 stay three entries, while 6444, 6445, 6446 become "6444-6446". If there are
    // no more than the shared writes, the text is empty.
    std::string text;
    for (size_t first = shared, last = shared; first < settings.size(); first = ++last)
    {
        while (last + 1 < settings.size() && settings[last + 1].id == settings[last].id + 1) ++last;
        text += (text.empty() ? "" : " ") + std::to_string(settings[first].id);
        if (last != first) text += "-" + std::to_string(settings[last].id);
    }
    return text;
}

// The number of writes, the terminals that the counter's names went to, and the last attribute.
std::string summary(const std::vector<tInstalledSetting>& settings)
{
    // String values are recorded with their quotes, so the first letter is at position 1. A
    // lower-case letter there marks a name from the fixture's table, such as "measured". An empty
    // list returns before back() is called, which needs an element.
    std::string text = std::to_string(settings.size()) + " writes";
    for (const auto& [id, type, start, range] : settings)
        if (type == "wstring" && std::islower(start[1])) text += ", " + std::to_string(id) + " " + start;
    return settings.empty() ? text : text + ", last " + std::to_string(settings.back().id);
}

}

TEST_F(CounterRVI, eachKindOfChannelGetsItsSettingsAndTheTerminalsOfItsCounter)
{
    // The counter comes first, then the kind of pulse where the operation takes one, then the
    // names.
    const auto channel = [&](auto operation, auto... kind) {
        return summary(run(plain, operation, lastCounter, kind..., names));
    };
    using namespace pulseSpecification;
    // Each name must reach the right attribute: two-edge separation, for example, sends
    // "auxiliary" to 6317 and "measured" to 6318, and leaves "counted" out. The time kind is
    // written with its namespace because the C library has a time of its own, and the bare name
    // could be ambiguous.
    const std::pair<std::string, const char*> cases[] = {
        {channel(&iCounter::initializeCountEdgesChannel),
         R"(36 writes, 6343 "counted", 8673 "auxiliary", 12209 "measured", last 12215)"},
        {channel(&iCounter::initializePeriodChannel), R"(32 writes, 6308 "measured", last 11985)"},
        {channel(&iCounter::initializeFrequencyChannel), R"(32 writes, 6306 "measured", last 11984)"},
        {channel(&iCounter::initializeSemiPeriodChannel), R"(28 writes, 6320 "measured", last 8733)"},
        {channel(&iCounter::initializeTwoEdgeSeparationChannel),
         R"(35 writes, 6317 "auxiliary", 6318 "measured", last 8728)"},
        {channel(&iCounter::initializePulseWidthChannel), R"(28 writes, 6314 "measured", last 8718)"},
        {channel(&iCounter::initializeLinearEncoderChannel),
         R"(36 writes, 8605 "counted", 8606 "auxiliary", 8607 "measured", last 2321)"},
        {channel(&iCounter::initializeAngularEncoderChannel),
         R"(36 writes, 8605 "counted", 8606 "auxiliary", 8607 "measured", last 2165)"},
        {channel(&iCounter::initializePulseInputChannel, ticks), R"(27 writes, 12052 "measured", last 12058)"},
        {channel(&iCounter::initializePulseInputChannel, pulseSpecification::time),
         R"(28 writes, 12044 "measured", last 12050)"},
        {channel(&iCounter::initializePulseInputChannel, frequency), R"(28 writes, 12036 "measured", last 12042)"},
        {channel(&iCounter::initializePulseOutputChannel, ticks), R"(26 writes, 6369 "output", last 8959)"},
    };
    for (const auto& [written, expected] : cases) EXPECT_EQ(written, expected);
    EXPECT_EQ(status.code(), 0);
}

TEST_F(CounterRVI, eachMeasurementGetsItsOwnAttributesAndAFilterForEachOfItsTerminals)
{
    // The number to skip is the shared writes plus one for each terminal: 11 + 3 for edges and
    // encoders, 20 + 1 for most others and 20 + 2 for two-edge separation.
    const auto own = [&](size_t sharedAndTerminals, auto operation, auto... kind) {
        return attributesAfter(sharedAndTerminals, run(plain, operation, lastCounter, kind..., names));
    };
    using namespace pulseSpecification;
    // Together with the skipped writes these give the totals of the test above. For the period, 21
    // + 1 + 1 + 3 + 5 + 1 = 32. The filters take five ids in a row for each terminal: 8684-8688
    // for one, 8719-8728 for two and 8699-8713 for the three of an encoder.
    const std::pair<std::string, const char*> cases[] = {
        {own(14, &iCounter::initializeCountEdgesChannel), "1686 1688 1687 8620 8689-8698 12207-12208 12210-12215"},
        {own(21, &iCounter::initializePeriodChannel), "6307 2130 6444-6446 8684-8688 11985"},
        {own(21, &iCounter::initializeFrequencyChannel), "6305 1945 324-325 327 8679-8683 11984"},
        {own(21, &iCounter::initializeSemiPeriodChannel), "6319 8958 8729-8733"},
        {own(22, &iCounter::initializeTwoEdgeSeparationChannel), "6316 2099-2100 8719-8728"},
        {own(21, &iCounter::initializePulseWidthChannel), "2083 2085 8714-8718"},
        {own(14, &iCounter::initializeLinearEncoderChannel), "8678 2192 2184-2185 8699-8713 6313 2325 2321"},
        {own(14, &iCounter::initializeAngularEncoderChannel), "8678 2192 2184-2185 8699-8713 6310 2177 2165"},
        {own(21, &iCounter::initializePulseInputChannel, ticks), "12053-12058"},
        {own(21, &iCounter::initializePulseInputChannel, pulseSpecification::time), "12051 12045-12050"},
        {own(21, &iCounter::initializePulseInputChannel, frequency), "12043 12037-12042"},
    };
    for (const auto& [written, expected] : cases) EXPECT_EQ(written, expected);
}

TEST_F(CounterRVI, theKindOfPulseChoosesTheOutputSettings)
{
    const auto output = [&](uint32_t kind) {
        return run(plain, &iCounter::initializePulseOutputChannel, lastCounter, kind, names);
    };

    EXPECT_EQ(settingOf(output(pulseSpecification::ticks), 4457), "u32 10000 [2, 4294967295]");
    EXPECT_EQ(settingOf(output(pulseSpecification::time), 6330), "f64 0.0005 [0.0, inf]");
    // A setting of another kind of pulse must not be written at all, not even with a default.
    EXPECT_EQ(settingOf(output(pulseSpecification::time), 4470), "not written");
    // The two bounds add up to 1, so 0 and 1 themselves are both out of range.
    EXPECT_EQ(settingOf(output(pulseSpecification::frequency), 4470),
              "f64 0.5 [1.1920929665620903e-07, 0.9999998807907033]");
}

TEST_F(CounterRVI, anUnknownCounterOrKindFailsAfterTheSharedSettings)
{
    // Returns how many writes came before the refusal. The second run, with arguments that are
    // valid, writes nothing because the status still holds the error. Clearing it afterwards lets
    // the next refusal start afresh.
    const auto refused = [&](auto operation, auto... counterAndKind) {
        const size_t written = run(timeAware, operation, counterAndKind..., names).size();
        EXPECT_EQ(status.code(), statuses::internalFault);
        // The time-aware initializer is the one called, but the error comes from the source of the
        // plain one, which does this part for both.
        EXPECT_STREQ(status.path(), "source/kvmiox/tmx5/rvi/tVardoCounterRVIInitializer");
        EXPECT_TRUE(run(timeAware, &iCounter::initializePeriodChannel, lastCounter, names).empty());
        status.clear();
        return written;
    };

    // An unknown counter stops just before the terminals, which gives the 11 and 20 shared writes.
    // An unknown kind with a valid counter stops at the same place, so no terminal is written for
    // it either. Pulse outputs share 19.
    EXPECT_EQ(refused(&iCounter::initializeCountEdgesChannel, 8u), 11u);
    EXPECT_EQ(refused(&iCounter::initializePeriodChannel, 8u), 20u);
    EXPECT_EQ(refused(&iCounter::initializePulseInputChannel, 8u, pulseSpecification::time), 20u);
    EXPECT_EQ(refused(&iCounter::initializePulseInputChannel, lastCounter, 4u), 20u);
    EXPECT_EQ(refused(&iCounter::initializePulseOutputChannel, lastCounter, 0u), 19u);
}

TEST_F(CounterRVI, singlePointDependsOnTheChip)
{
    for (const auto* initializer : {&plain, &timeAware})
        for (const bool singlePoint : {false, true})
        {
            const auto timing = run(*initializer, &iCounter::initializeTimingAttributes,
                                    nKVTMX5RLP100::tTMX5Caps{.singlePoint = singlePoint});
            // The capability adds 12522 to the values allowed and leaves the default at 10178, for
            // both initializers.
            EXPECT_EQ(settingOf(timing, attributes::acquisitionType),
                      singlePoint ? "i32 10178 {10178, 10123, 12522}" : "i32 10178 {10178, 10123}");
        }
}

TEST_F(CounterRVI, theTimeAwareOnePutsItsOwnSettingsFirst)
{
    const auto timingOf = [&](const auto& initializer) {
        return run(initializer, &iCounter::initializeTimingAttributes, nKVTMX5RLP100::tTMX5Caps());
    };
    EXPECT_EQ(summary(timingOf(plain)), "61 writes, last 12160");
    EXPECT_EQ(summary(timingOf(timeAware)), "79 writes, last 8986");
    EXPECT_EQ(settingOf(timingOf(plain), attributes::armStartTriggerType), "i32 10230 {10230, 10150}");
    EXPECT_EQ(settingOf(timingOf(timeAware), attributes::armStartTriggerType), "i32 10230 {10230, 10150, 15996}");

    // The time-aware one writes 4 more device attributes and 1 more channel attribute, yet ends
    // with the same attribute, so its additions come before the end of the shared ones. Neither
    // operation needs its parameters here: with null pointers they still write.
    EXPECT_EQ(summary(run(plain, &iCounter::initializeDeviceAttributes, nullptr)), "11 writes, last 8985");
    EXPECT_EQ(summary(run(timeAware, &iCounter::initializeDeviceAttributes, nullptr)), "15 writes, last 8985");
    EXPECT_EQ(summary(run(plain, &iCounter::initializeChannelAttributes, nullptr, nullptr)), "6 writes, last 12358");
    EXPECT_EQ(summary(run(timeAware, &iCounter::initializeChannelAttributes, nullptr, nullptr)),
              "7 writes, last 12358");

    // The time-aware initializer can be used as the plain one, but not the other way round. This
    // also shows that the two names created different classes.
    EXPECT_NE(castTo<nKVMEX100::tVardoCounterRVIInitializer>(timeAware.get()), nullptr);
    EXPECT_EQ(castTo<nKVMEX100::tTimeAwareChassisCounterRVIInitializer>(plain.get()), nullptr);
}

TEST_F(CounterRVI, theFrequencyOutputEndsWithTheCallersTerminal)
{
    const tFREQOUTChannelParameters channel{"freqout"};
    // Only points to the channel parameters, so these have to outlive it.
    const tFREQOUTTimingParameters timing{&channel};

    EXPECT_EQ(summary(run(frequencyOutput, &iFREQOUTRVIInitializer::initializeChannelAttributes, &channel)),
              R"(10 writes, 6369 "freqout", last 6369)");
    EXPECT_EQ(summary(run(frequencyOutput, &iFREQOUTRVIInitializer::initializeTimingAttributes, &timing)),
              "3 writes, last 4880");
    // The frequency output has no device attributes, and calling for them is no error.
    EXPECT_EQ(summary(run(frequencyOutput, &iFREQOUTRVIInitializer::initializeDeviceAttributes)), "0 writes");
    EXPECT_EQ(status.code(), 0);
}

TEST_F(CounterRVI, theFrequencyOutputInstallsNothingWithoutItsParameters)
{
    // Unlike the counters, which write their shared settings before they fail, the frequency
    // output must check its parameters before the first write.
    const auto expectRefused = [&](auto operation, auto parameters) {
        EXPECT_TRUE(run(frequencyOutput, operation, parameters).empty());
        EXPECT_EQ(status.code(), statuses::missingObject);
        status.clear();
    };
    // Left without a terminal name and without a channel, these have to be refused just like a
    // null pointer.
    const tFREQOUTChannelParameters emptyChannel;
    const tFREQOUTTimingParameters emptyTiming;

    expectRefused(&iFREQOUTRVIInitializer::initializeChannelAttributes, nullptr);
    expectRefused(&iFREQOUTRVIInitializer::initializeChannelAttributes, &emptyChannel);
    expectRefused(&iFREQOUTRVIInitializer::initializeTimingAttributes, nullptr);
    expectRefused(&iFREQOUTRVIInitializer::initializeTimingAttributes, &emptyTiming);
}
