// From the signal at a module's terminals to the values that its channel reads.
#include "analogSignals.h"
#include "channelCases.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/tScratchRegistry.h"
#include "numbers/controls.h"

#include <cmath>

using namespace channelCases;
using nSimulation::constant;

namespace
{

// The supervisor in whose name the bench answers the power channel's hardware reads.
constexpr char frontEnd[] = "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor";

// Reads and then unreserves the task, so that a test can change settings between two readings.
// Gives the first sample of the chosen channel.
double readOnce(tTestTask& task, size_t channel = 0)
{
    const tSamples samples = task.read();
    task.unreserve();
    // A failed read may leave no samples. NaN is near no number, so the caller's expectation fails
    // instead of reading past the end.
    return channel < samples.size() && !samples[channel].empty() ? samples[channel][0] : std::nan("");
}

}

TEST(ChannelReadings, followEachChangeOfWhatScalesThem)
{
    tTestBench bench{"kMOD-Q159"};
    setSignal(bench.device("mod1"), "ai0", constant(0.002));
    tTestTask task(u"mod1/ai0");
    setAll(task, {{aiUsageType, usageTypeAI::strainGage}, {excitationValue, 2.5}}).range(-0.01, 0.01);
    // The signal is a ratio that the excitation multiplies: 0.002 * 2.5 V is 0.005 V, and with 5 V
    // below it is 0.010 V.
    EXPECT_NEAR(readOnce(task), 0.005, 1e-8);
    EXPECT_NEAR(readOnce(task.set(excitationValue, 5)), 0.010, 1e-8);
    // The same signal now counts as a current, which 20 ohms turn into a voltage of 0.04 V.
    EXPECT_NEAR(readOnce(task.set(aiUsageType, usageTypeAI::current)), 0.002 * 20, 1e-7);
    EXPECT_NEAR(readOnce(task.set(aiUsageType, usageTypeAI::voltage)), 0.002, 1e-7);

    setSignal(bench.device("mod1"), "ai0", constant(352));
    setAll(task,
           {{aiUsageType, usageTypeAI::strainGage}, {bridgeConfiguration, values::bridgeConfiguration::quarterBridge}});
    // The signal now stands for a resistance of 352 in a quarter bridge completed with 350. The
    // divider gives 350 / 702, slightly less than half, and the excitation is still 5 V. With 352
    // as the completion the bridge is balanced and reads 0.
    EXPECT_NEAR(readOnce(task), 5 * (350. / 702 - 0.5), 1e-6);
    EXPECT_NEAR(readOnce(task.set(quarterBridgeResistance, 352)), 0, 1e-6);
}

TEST(ChannelReadings, followARangeThatWasChangedBeforeAVerificationFailed)
{
    tTestBench bench{"kMOD-Q145"};
    setSignal(bench.device("mod1"), "ai0", constant(0.5));
    tTestTask task(u"mod1/ai0:1");
    EXPECT_NEAR(readOnce(task), 0.5, 1e-3);
    // The range of ai0 is acceptable and that of ai1 is not, so the verification fails after ai0
    // was changed.
    task.range(-1, 1, u"mod1/ai0").range(-20, 20, u"mod1/ai1").verify();
    EXPECT_EQ(task.takeCode(), statuses::valueOutOfRange);
    // Only ai1 is corrected. The tolerance for ai0 is ten times tighter than before, so the
    // reading must follow the narrower range set ahead of the failure.
    EXPECT_NEAR(readOnce(task.range(-5, 5, u"mod1/ai1")), 0.5, 1e-4);
}

TEST(ChannelReadings, autoZeroingSubtractsTheGroundThatOneCompanionMeasuresForAll)
{
    tTestBench bench{"kMOD-Q153"};
    for (const char* input : {"ai0", "ai1"}) setSignal(bench.device("mod1"), input, constant(0.010));
    setSignal(bench.device("mod1"), "_aignd_vs_aignd", constant(0.001));
    tTestTask task(u"mod1/ai0:1");
    // The ground measures 0.001 and is subtracted from 0.010.
    EXPECT_NEAR(readOnce(task, 1), 0.009, 1e-7);
    EXPECT_EQ(task.get<std::string>(companionChannelName), "_mod1/_aignd_vs_aignd");
    // Two inputs share one companion, which takes the third place in the scan list.
    ASSERT_EQ(frontEndOf(task).channels.size(), 3u);
    EXPECT_EQ(frontEndOf(task).channels[0].autoZeroCode, 0u);
    EXPECT_EQ(frontEndOf(task).channels[1].autoZeroCode, 2u);

    // Turning it off for one channel leaves the companion in use for the other, which still reads
    // 0.009.
    task.set(onChannels(u"mod1/ai0"), autoZeroMode, values::autoZeroMode::none);
    EXPECT_NEAR(readOnce(task, 0), 0.010, 1e-7);
    EXPECT_NEAR(readOnce(task, 1), 0.009, 1e-7);

    EXPECT_NEAR(readOnce(task.set(autoZeroMode, values::autoZeroMode::none), 1), 0.010, 1e-7);
    // Once no channel needs the ground, the companion leaves the scan list.
    EXPECT_EQ(frontEndOf(task).channels.size(), 2u);

    EXPECT_NEAR(readOnce(task.set(autoZeroMode, values::autoZeroMode::autoZeroMode2), 0), 0.009, 1e-7);
    EXPECT_EQ(frontEndOf(task.set(autoZeroMode, values::autoZeroMode::autoZeroMode1).verify()).channels[2].autoZeroCode,
              1u);
}

TEST(ChannelReadings, aGroundedBridgeLeavesTheOthersTheirPlaces)
{
    tTestBench bench{"kMOD-Q177"};
    for (const auto& [channel, ratio] : {std::pair("ai0", 0.01), {"ai1", 0.02}, {"ai2", -0.01}})
        setSignal(bench.device("mod1"), channel, constant(ratio));
    tTestTask task(u"mod1/ai0:2");
    task.set(onChannels(u"mod1/ai1"), aiCoupling, values::coupling::ground).clock(5000, 2);
    const tSamples samples = task.read(2);
    ASSERT_EQ(task.status.code(), 0) << descriptionText(task.status);
    // The grounded channel stays in the scan and reads exactly 0. If it lost its place, the sample
    // of ai2 would move up.
    EXPECT_EQ(samples[1][0], 0);
    // Ratios of -0.01 and 0.01 give -1 whatever the excitation is, so the check depends only on
    // which signal lands in which place.
    EXPECT_NEAR(samples[2][0] / samples[0][0], -1, 1e-3);
}

TEST(ChannelReadings, aDriverParameterInvertsTheThermocouplesOfOneModule)
{
    tScratchRegistry registry;
    // The parameter is set before the bench and the task exist, so that it is in place when they
    // are built.
    registry.set(nKVRTK100::driverParameters::enableQ152TCMeasurementInversion, 1);
    tTestBench bench{"kMOD-Q152", "kMOD-Q159"};
    for (const char* module : {"mod1", "mod2"})
        for (const char* input : {"ai0", "ai1"}) setSignal(bench.device(module), input, constant(0.01));
    tTestTask task(u"mod1/ai0:1, mod2/ai0");
    // Three cases in one task: a thermocouple on the module concerned, a plain input on that
    // module, and a thermocouple on another module. Only the first may be inverted.
    task.range(-0.05, 0.05).set(onChannels(u"mod1/ai0, mod2/ai0"), aiUsageType, usageTypeAI::thermocouple);
    // The second pass moves the upper limit to 0.06, so the scaling is worked out again. An
    // inversion applied twice would show as a positive reading.
    for (int pass = 0; pass < 2; ++pass)
    {
        EXPECT_NEAR(readOnce(task.range(-0.05, 0.05 + pass * 0.01), 0), -0.01, 1e-7);
        EXPECT_NEAR(readOnce(task, 1), 0.01, 1e-7);
        EXPECT_NEAR(readOnce(task, 2), 0.01, 1e-7);
    }
    EXPECT_LT(task.get<tVector<double>>(aiCalibrationCoefficients)[1], 0);
}

TEST(ChannelReadings, aChannelWithACompanionAndWiringNamesSurvivesEachRefusedAllocation)
{
    tTestBench bench{"kMOD-Q153"};
    // Each attempt starts from a new task, so nothing left by a refused one carries over.
    // Switching auto zero off and on makes the companion go and come back.
    const auto configure = [] {
        tTestTask task(u"mod1/ai0:1");
        task.set(autoZeroMode, values::autoZeroMode::none).set(autoZeroMode, values::autoZeroMode::autoZeroMode1);
        task.get<std::string>(wiringPositiveInput);
        return task.takeCode();
    };
    // The sequence must succeed undisturbed first, or the failures provoked below would prove
    // nothing.
    ASSERT_EQ(configure(), 0);
    expectEveryRefusedAllocationReported(configure);
}

TEST(ChannelReadings, scalersAreMadeOnceAndNotForEachRead)
{
    tTestBench bench{"kMOD-Q153"};
    tTestTask task(u"mod1/ai0:3");
    task.read();
    // The first read may allocate while it makes the scalers. From here on not a single request is
    // allowed.
    const uint64_t before = nAllocationScript::askedByThisThread().requests;
    task.read();
    EXPECT_EQ(nAllocationScript::askedByThisThread().requests, before);
}

TEST(ChannelReadings, aLongReadAllocatesNoMoreOftenThanAShortOne)
{
    tTestBench bench{"kMOD-Q145"};
    tTestTask task(u"mod1/ai0:3");
    // A first read puts the one-time allocations behind, so that both measurements below start
    // from the same state.
    task.clock(10e3).read(10);
    const auto allocationsFor = [&](size_t scans) {
        const uint64_t before = nAllocationScript::askedByThisThread().requests;
        EXPECT_EQ(task.read(scans).at(3).size(), scans);
        return nAllocationScript::askedByThisThread().requests - before;
    };
    const uint64_t forFew = allocationsFor(10);
    // The block that carries them may have to grow.
    EXPECT_LE(allocationsFor(5000), forFew + 2);
}

// Gives each test a running bench with a power module and a task on its power channel, and a view
// of what was sent to the hardware.
struct PowerChannel : testing::Test
{
    // The word that went to the front end last.
    std::pair<uint32_t, uint32_t> lastSent()
    {
        const nSimulation::tLogEntry entry = bench.log(nSimulation::tRequest::primitiveOperation).back();
        uint32_t word = 0;
        // The bytes arrive with the lowest first, so the loop starts at the last: 34 12 becomes
        // 0x1234.
        for (size_t i = entry.in.size(); i-- > 0;) word = word << 8 | entry.in[i];
        return {entry.code, word};
    }

    tTestBench bench{"KTS-Q241"};
    tTestTask task{u"mod1/power"};
};

TEST_F(PowerChannel, setpointsAreQuantizedAndSentWhileTheTaskRuns)
{
    // The second coefficient of the readback scaling is volts per code, and its inverse is codes
    // per volt. The expected words can then be derived without fixed numbers.
    const double codesPerVolt =
        1 / task.set(powerFirstSetpoint, 1.0).get<tVector<double>>(powerFirstReadbackScaling)[1];
    const double codesPerAmpere = 1 / task.get<tVector<double>>(powerSecondReadbackScaling)[1];
    EXPECT_EQ(frontEndOf(task).power.voltageCode, codesPerVolt);
    // No current was set, so this is the default of 3 A.
    EXPECT_EQ(frontEndOf(task).power.currentCode, 3 * codesPerAmpere);
    task.set(powerFirstSetpoint, 2.0).verify();
    EXPECT_EQ(frontEndOf(task).power.voltageCode, 2 * codesPerVolt)
        << "without hardware the next verification takes it";

    // In a running task the change is sent at once. An excess of 0.4 codes is rounded away, and
    // the attribute then tells the 2.0 V really sent.
    task.start().set(powerFirstSetpoint, 2 + 0.4 / codesPerVolt);
    EXPECT_EQ(lastSent(), std::pair(4112u, static_cast<uint32_t>(2 * codesPerVolt)));
    EXPECT_EQ(task.peek<double>(onChannels(), powerFirstSetpoint), 2.0);
    // An excess of 0.6 codes goes up to the next code, so the setpoint is rounded to the nearest
    // one.
    task.set(powerSecondSetpoint, 1 + 0.6 / codesPerAmpere);
    EXPECT_EQ(lastSent(), std::pair(4113u, static_cast<uint32_t>(codesPerAmpere) + 1));

    // Each of these settings has its own operation and is sent unchanged.
    for (const auto& [id, value, operation] : {std::tuple{powerOutputSetting, 0u, 4114u},
                                               {powerSense, 16096u, 4116u},
                                               {powerSetting4118, 1u, 4118u},
                                               {powerSetpointCodeMode, 1u, 4117u}})
    {
        task.set(id, value);
        EXPECT_EQ(lastSent(), std::pair(operation, value));
    }

    // The loop has left powerSetpointCodeMode at 1. The value that was told as 2.0 above now comes
    // back as it was given.
    const double offTheGrid = 2 + 0.4 / codesPerVolt;
    EXPECT_EQ(task.set(powerFirstSetpoint, 1.0)
                  .set(powerFirstSetpoint, offTheGrid)
                  .peek<double>(onChannels(), powerFirstSetpoint),
              offTheGrid);
}

TEST_F(PowerChannel, stateAndTemperatureAreReadFromTheHardware)
{
    // Verifying is not enough for a reading: the task has to be committed before the hardware can
    // be asked.
    task.set(temperatureReadEnable, 1).verify().peek<uint32_t>(onChannels(), rawTemperature);
    EXPECT_EQ(task.takeCode(), statuses::taskNotInHardware);

    task.commit();
    // The order matters for the end of the test, where 15502 from the last word is expected once
    // more.
    for (const auto& [word, state] :
         {std::pair<uint8_t, int32_t>{0x18, 15503}, {0x01, 15500}, {0x09, 15501}, {0x19, 15502}})
    {
        bench.answer(frontEnd, controls::primitive::readPowerStatus, {word, 0, 0, 0});
        EXPECT_EQ(task.get<int32_t>(powerOutputState), state);
    }
    bench.answer(frontEnd, controls::primitive::readTemperatureWord, {0x34, 0x12});
    EXPECT_EQ(task.get<uint32_t>(rawTemperature), 0x1234u);

    // Without hardware the last state stands.
    EXPECT_EQ(task.unreserve().get<int32_t>(powerOutputState), 15502);
    // With reading disabled, the temperature is refused even in a committed task.
    task.set(temperatureReadEnable, 0).commit().get<uint32_t>(rawTemperature);
    EXPECT_EQ(task.takeCode(), statuses::internalFault);
}
