// A program asks a device what it can do before it makes a task. The answers and the experts come from different code.
#include "fixtures/chassisKinds.h"
#include "fixtures/everyProduct.h"
#include "fixtures/tTestChassis.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvmiorlp/tModuleAICaps.h"

using namespace attributes;
using namespace values::channelType;

namespace
{

// Puts one question through a fresh client of the device and gives back the answer as T. The
// default channel is empty, for questions about the device as a whole; questions about one channel
// or port pass its name without the device in front, such as u"port0".
template <class T = double> T ask(const nSimulation::tDevice& device, uint32_t id, tWideView channel = {})
{
    struct tReceiver final : nKVVLU100::iValueReceiver
    {
        // The answer comes by this callback and not as a return value. If it's called more than
        // once, the last value stands, and a failed conversion lands in the caller's status.
        void setValue(const nKVVLU100::iValue& value, tStatus2& status) override { last = value.convertTo<T>(status); }
        T last{};
    } receiver;
    tStatus2 status;
    const auto client = createClientOf(device, status);
    nKVRTL120::interfaceOf<nKVTDM100::iDeviceAttributes>(*client, status)->getAttribute(id, channel, receiver, status);
    // Doesn't stop the caller: if nothing was delivered, it goes on with T{}, which is 0 for a
    // number and an empty list for a vector.
    EXPECT_EQ(status.code(), 0);
    return receiver.last;
}

using FastestInput = testing::TestWithParam<std::string>;

}

// Each case asks the device for a limit and then clocks a task at exactly that limit. The task has
// to give the same rate back, neither rounded nor forced into another range.
TEST(DeviceAnswers, aTaskGetsTheHighestAndLowestRatesThatItsModuleTells)
{
    const struct
    {
        const char* module;
        // The number of channels belongs to the question: the multi-channel rates are tried with
        // 16 channels (ai0:15) and with 4 (ai0:3), the others with a single channel or line.
        const char16_t* channels;
        int32_t type;
        uint32_t question;
    } cases[] = {
        {"kMOD-Q142", u"mod1/ai0", analogInput, deviceAIMaximumRate},
        {"kMOD-Q142", u"mod1/ai0", analogInput, deviceAIMinimumRate},
        {"kMOD-Q160", u"mod1/ai0", analogInput, deviceAIMaximumRate},
        {"kMOD-Q160", u"mod1/ai0:15", analogInput, deviceAIMaximumMultiChannelRate},
        {"kMOD-Q174", u"mod1/ai0:3", analogInput, deviceAIMaximumMultiChannelRate},
        {"kMOD-Q174", u"mod1/ai0", analogInput, deviceAIMinimumRate},
        {"kMOD-Q190", u"mod1/ao0", analogOutput, deviceAOMaximumRate},
        {"kMOD-Q190", u"mod1/ao0", analogOutput, deviceAOMinimumRate},
        {"kMOD-Q188", u"mod1/ao0", analogOutput, deviceAOMinimumRate},
        {"kMOD-Q201", u"mod1/port0/line0", digitalInput, deviceDIMaximumRate},
        {"kMOD-Q207", u"mod1/port0/line0", digitalOutput, deviceDOMaximumRate},
    };
    for (const auto& [module, channels, type, question] : cases)
    {
        SCOPED_TRACE(std::string(module) + ", attribute " + std::to_string(question));
        tTestBench bench{module};
        const double rate = ask(bench.device("mod1"), question);
        tTestTask task(channels, {.type = type});
        if (type == analogOutput) task.set(aoMinimum, -1.0).set(aoMaximum, 1.0);
        // The tolerance is relative, so that slow and fast modules are held to the same precision:
        // a rate of 50000 may be off by 0.00005.
        EXPECT_NEAR(task.clock(rate, 100).get<double>(sampleClockRate), rate, 1e-9 * rate);
    }
}

// Some modules reach it only in another mode than their default, or without auto-zeroing. Slow modules may take higher
// rates too, and repeat their samples.
TEST_P(FastestInput, isGivenToATaskThatSetsNoLimitsAndNotMuchMore)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, GetParam()};
        const nKVMRX100::tProductDescriptor& module = *productOf(bench.device("mod1"));
        const double rate = ask(bench.device("mod1"), deviceAIMaximumRate);
        tTestTask task(wide("mod1/" + nameOf(module.channelCaps->analogInput.front())));
        // Both modes are set only where the module has them: the first is decided by its
        // description, the second by what the task itself answers for the channel.
        if (module.aiCaps.module->timingModes) task.set(adcTimingMode, values::adcTimingMode::automatic);
        if (task.attribute(onChannels(), autoZeroMode)) task.set(autoZeroMode, values::autoZeroMode::none);
        EXPECT_NEAR(task.clock(rate, 100).get<double>(sampleClockRate), rate, 1e-9 * rate);
        // An error has to end the test here. The check below waits for an error, and must find one
        // that comes from the higher rate alone.
        ASSERT_EQ(task.takeCode(), 0);
        if (module.aiCaps.module->isSlow) continue;
        // A device that tells too low a rate passes the check above but fails here: if it told
        // 100000, a task at 150000 would have to be refused.
        EXPECT_TRUE(task.clock(1.5 * rate, 100).verify().takeStatus().isError());
    }
}

// The body reads aiCaps.module without a check, so the filter must keep out products where it is
// null.
INSTANTIATE_TEST_SUITE_P(, FastestInput, testing::ValuesIn(productsThat([](auto& p) { return p.aiCaps.module; })),
                         asTestName);

TEST(DeviceAnswers, aPortThatATaskCanClockSaysThatItIsTimed)
{
    tTestBench bench{"kMOD-Q199"};
    for (const auto& [type, question] : {std::pair(digitalInput, deviceDIIsTimed), {digitalOutput, deviceDOIsTimed}})
    {
        EXPECT_EQ(tTestTask(u"rack1/_port0/line0", {.type = type}).clock(1e3, 100).verify().takeCode(), 0);
        // The verified task comes first and the answer second, so a failure shows which of the two
        // sides is wrong.
        EXPECT_EQ(ask(bench.device("rack1"), question, u"_port0"), 1);
        EXPECT_EQ(tTestTask(u"mod1/port0/line0", {.type = type}).clock(1e3, 100).verify().takeCode(), 0);
        EXPECT_EQ(ask(bench.device("mod1"), question, u"port0"), 1);
    }
}

TEST(DeviceAnswers, aModuleOffersSinglePointsWhereItsTasksDo)
{
    const struct
    {
        const char* module;
        const char16_t* channel;
        int32_t type;
        uint32_t question;
        bool offersThemInController = true;
    } cases[] = {{"kMOD-Q142", u"ai0", analogInput, deviceAIAcquisitionTypes},
                 {"kMOD-Q169", u"ai0", analogInput, deviceAIAcquisitionTypes},
                 {"kMOD-Q190", u"ao0", analogOutput, deviceAOAcquisitionTypes},
                 {"kMOD-Q188", u"ao0", analogOutput, deviceAOAcquisitionTypes, false},
                 {"kMOD-Q199", u"port0", digitalInput, deviceDIAcquisitionTypes},
                 {"kMOD-Q199", u"port0", digitalOutput, deviceDOAcquisitionTypes}};
    constexpr int32_t singlePoint = values::acquisitionType::hardwareTimedSinglePoint;
    for (const char* chassis : {controller, usb})
        for (const auto& [module, channel, type, question, offersThemInController] : cases)
        {
            // This compares pointers, not text. It holds because the loop takes its values from
            // the same constants.
            const bool offersThem = chassis == controller && offersThemInController;
            SCOPED_TRACE(std::string(module) + " in " + chassis + ", attribute " + std::to_string(question));
            tTestBench bench{chassis, module};
            tTestTask task(tCaseInsensitiveWString::joined({u"mod1/", channel}), {.type = type});
            const tStatus2 verdict = task.clock(1e3, 100).set(acquisitionType, singlePoint).verify().takeStatus();
            EXPECT_EQ(!verdict.isError(), offersThem);
            const auto offered = ask<tVector<int32_t>>(bench.device("mod1"), question, channel);
            // The bool counts as 1 or 0, so the list must hold the value once where it is offered,
            // and a duplicate fails as well.
            EXPECT_EQ(std::ranges::count(offered, singlePoint), offersThem);
        }
}
