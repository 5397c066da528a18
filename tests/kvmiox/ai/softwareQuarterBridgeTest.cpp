/*
 * Nulls strain gage bridges with two calibration classes and compares the initial bridge voltage
 * they store with what the task reads afterwards. The fixture sets up two quarter bridge channels
 * with 2.5 V internal excitation. Its helper runs the chosen class, by default on ai1 alone, and
 * hands back the status code, clearing the way for the next call.
 */
#include "analogSignals.h"
#include "channelCases.h"
#include "kvaqxfu/iBridgeNullCalibration.h"

using namespace channelCases;
using namespace nSimulation;
using nKVCLB100::iBridgeNullCalibration;

namespace
{

constexpr char plainNull[] = "nKVCLB100::tSoftwareBridgeNullCalibration";
constexpr char completingNull[] = "nKVMEX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration";
constexpr double quarter = values::bridgeConfiguration::quarterBridge, half = values::bridgeConfiguration::halfBridge;

struct BridgeNull : testing::Test
{
    BridgeNull()
    {
        task.set(excitationSource, values::excitationSource::internal).set(excitationValue, 2.5);
        task.set(bridgeConfiguration, quarter).range(-0.01, 0.01);
    }

    void feed(const char* input, double signal) { setSignal(bench.device("mod1"), input, constant(signal)); }
    int32_t null(const char* className, const tVector<tCaseInsensitiveWString>& channels = {u"mod1/ai1"})
    {
        // A class that cannot be created gives a null pointer, and the reason is then in the
        // task's status, which is returned below.
        if (const auto calibration = newInstanceOf<iBridgeNullCalibration>(className, task.status))
            calibration->performBridgeNull(task.task, channels, task.status);
        return task.takeCode();
    }
    double initialVoltage(tWideView channel) { return task.peek<double>(onChannels(channel), initialBridgeVoltage); }

    tTestBench bench{"kMOD-Q159"};
    tTestTask task{u"mod1/ai0:1", {.usage = usageTypeAI::strainGage}};
};

TEST_F(BridgeNull, aBridgeReadsZeroAfterwardsAndTheOthersAsBefore)
{
    // The signal is the ohms of a quarter bridge's gage, which 350 complete, or the ratio of any other bridge.
    const struct
    {
        tSettings settings;
        // Volts are excitation times ratio. A gage of 150 ohms gives 0.5 - 150 / (150 + 350) =
        // 0.2, and -1 counts as zero ohms, giving 0.5. In the last row the excitation for scaling,
        // 2, takes the place of 2.5.
        double signal, volts;
    } cases[] = {
        {{}, 150, 2.5 * 0.2},
        {{}, -1, 2.5 * 0.5},
        {{{bridgeConfiguration, half}}, 0.01, 2.5 * 0.01},
        {{{bridgeConfiguration, quarter}, {excitationValueForScaling, 2}}, 150, 2 * 0.2},
    };
    for (const auto& [settings, signal, volts] : cases)
    {
        SCOPED_TRACE(volts);
        // The rows share one task, so settings carry over. That is why the last row has to turn
        // the half bridge back into a quarter bridge.
        setAll(task, settings);
        feed("ai0", signal);
        feed("ai1", signal);
        EXPECT_EQ(null(completingNull), 0);
        EXPECT_NEAR(initialVoltage(u"mod1/ai1"), volts, 1e-5);
        const tSamples read = task.read();
        EXPECT_NEAR(read.at(0).at(0), volts, 1e-5);
        EXPECT_NEAR(read.at(1).at(0), 0, 1e-5);
        // Nulling a running task is refused as read-only, so the next row needs it stopped.
        task.stop();
    }
}

TEST_F(BridgeNull, thePlainOneAloneTakesOhmsForARatio)
{
    feed("ai1", 150);
    EXPECT_EQ(null(plainNull), 0);
    EXPECT_NEAR(initialVoltage(u"mod1/ai1"), 2.5 * 150, 0.01);
}

TEST_F(BridgeNull, changesNothingWhenItRefuses)
{
    feed("ai1", 150);
    EXPECT_EQ(null(completingNull, {u"mod1/ai1", u"mod1/ai2"}), statuses::channelNotInTask);
    task.add(u"mod1/ai2", {.usage = usageTypeAI::voltage});
    EXPECT_EQ(null(completingNull, {u"mod1/ai1", u"mod1/ai2"}), statuses::attributeNotSupported);
    task.range(-1, 1, u"mod1/ai2").start();
    EXPECT_EQ(null(completingNull), statuses::attributeReadOnly);
    EXPECT_TRUE(task.task.isRunning());
    // ai1 was a valid channel in each refused call, yet keeps its initial voltage of 0.
    EXPECT_EQ(initialVoltage(u"mod1/ai1"), 0);
}

TEST_F(BridgeNull, needsAnExcitation)
{
    // An excitation value for scaling does not make up for the missing source.
    task.set(excitationSource, values::excitationSource::none).set(excitationValueForScaling, 2.5);
    EXPECT_EQ(null(completingNull), -201182);
}

}
