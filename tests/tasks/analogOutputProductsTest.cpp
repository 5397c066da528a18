// Every analog-output product, from the values that are written to what its converters put out.
#include "analogOutputs.h"
#include "fixtures/everyProduct.h"
#include "fixtures/products.h"
#include "fixtures/storedConstants.h"
#include "fixtures/tasks.h"
#include "kvdvcu/tStorageSession.h"
#include "kvmiorlp/moduleCaps.h"
#include "sim/tRecordWatch.h"

#include <cmath>

using namespace nKVMRX100;
using namespace nSimulation;

namespace
{

struct tOutput
{
    std::string module, channel;
    double low, high, code;
};

// As its data sheet has it.
tOutput outputOf(tTestBench& bench, const std::string& module, const std::string& channel)
{
    const tModuleAOCaps& ao = *productOf(bench.device(module))->aoCaps.module;
    if (ao.currentOutput) return {module, channel, 0, 0.02, 0.02 / 65536};
    // A sine of 3 V RMS peaks at 3 * sqrt(2) = 4.24 V. With 24 bits one code of that span is about
    // 0.5 microvolts, against 0.3 mV for the 16 bits of the last case.
    const double peak = 3 * std::sqrt(2.0);
    if (ao.soundAndVibration) return {module, channel, -peak, peak, 2 * peak / (1 << 24)};
    return {module, channel, -10, 10, 20.0 / 65536};
}

// Both ends of each span, and in between other values for each channel.
tSamples addWithWaveforms(tTestTask& task, const std::vector<tOutput>& outputs)
{
    tSamples waveforms;
    for (const tOutput& output : outputs)
    {
        const std::u16string name = wide(output.module + "/" + output.channel);
        task.add(name).range(output.low, output.high, name);
        // own runs from 0.8 / n up to 0.8, so each value lies within its limits, and outputs that
        // share a span still get different waveforms. Of two outputs from -10 to 10 V, the first
        // gets -2, 10, -10, 7.33 and the second 6, 10, -10, 4.67.
        const double own = 0.8 * static_cast<double>(waveforms.size() + 1) / static_cast<double>(outputs.size());
        const double span = output.high - output.low;
        waveforms.push_back({output.low + own * span, output.high, output.low, output.high - own * span / 3});
    }
    return waveforms;
}

void expectScan(tTestBench& bench, const std::vector<tOutput>& outputs, const tSamples& waveforms, size_t scan,
                tTime time)
{
    // Outputs and waveforms are both in the order of the task. The tolerance is slightly more than
    // a code, which leaves room for rounding in the arithmetic.
    for (size_t i = 0; i < outputs.size(); ++i)
        EXPECT_NEAR(analogOutputOf(bench.device(outputs[i].module), outputs[i].channel).valueAt(time),
                    waveforms[i][scan], outputs[i].code * 1.001)
            << outputs[i].module << "/" << outputs[i].channel << ", scan " << scan;
}

void expectOnDemand(tTestBench& bench, const std::vector<tOutput>& outputs)
{
    tTestTask task;
    const tSamples waveforms = addWithWaveforms(task, outputs);
    for (size_t scan = 0; scan < waveforms[0].size(); ++scan)
    {
        tSamples one;
        for (const auto& waveform : waveforms) one.push_back({waveform[scan]});
        ASSERT_FALSE(task.write(one).status.isError());
        expectScan(bench, outputs, waveforms, scan, now());
    }
}

void expectClocked(tTestBench& bench, const std::vector<tOutput>& outputs, bool isOnboard = false)
{
    tTestTask task;
    const tSamples waveforms = addWithWaveforms(task, outputs);
    const size_t scans = waveforms[0].size();
    task.clock(3000, scans).set(attributes::aoUseOnlyOnboardMemory, isOnboard).set(attributes::outputBufferSize, scans);
    ASSERT_FALSE(task.write(waveforms).start().status.isError());
    const tTime start = now();
    const double rate = task.get<double>(attributes::sampleClockRate);
    // Four scans at about 3000 per second are over after 1.3 ms, so a second is ample. The
    // converters can still be asked for earlier times afterwards, which the loop below relies on.
    waitUntil(start + timeOf(1));
    task.unreserve();
    // The middle of each period is looked at, which leaves the converter half a period to get
    // there. The rate is the one read back, as 3000 may have been coerced.
    for (size_t scan = 0; scan < scans; ++scan)
        expectScan(bench, outputs, waveforms, scan, start + timeOf((static_cast<double>(scan) + 0.5) / rate));
    expectScan(bench, outputs, waveforms, scans - 1, now());
}

using EveryOutputModule = testing::TestWithParam<std::string>;
using EveryOutputChassis = testing::TestWithParam<std::string>;

}

TEST_P(EveryOutputModule, putsOutWhatWasWrittenToWithinOneCode)
{
    tTestBench bench{GetParam()};
    const tProductDescriptor& product = productNamed(GetParam());
    std::vector<tOutput> lastFirst;
    // Inserting at the front turns the channels round, so the samples can't match just because
    // task and module share an order.
    for (const tChannelCaps& channel : product.channelCaps->analogOutput)
        lastFirst.insert(lastFirst.begin(), outputOf(bench, "mod1", nameOf(channel)));
    expectClocked(bench, lastFirst);
    if (!product.aoCaps.module->soundAndVibration) expectOnDemand(bench, lastFirst);
}

INSTANTIATE_TEST_SUITE_P(, EveryOutputModule, testing::ValuesIn(productsThat([](auto& p) { return p.aoCaps.module; })),
                         asTestName);

TEST_P(EveryOutputChassis, drivesAModuleOfEachFamilyInItsLastSlot)
{
    for (const std::string module : {"kMOD-Q190", "kMOD-Q192", "kMOD-Q188"})
    {
        SCOPED_TRACE(module);
        std::vector<std::string> products(productNamed(GetParam()).chassisCaps->moduleSlots + 1);
        products.front() = GetParam();
        products.back() = module;
        tTestBench bench(products);
        expectClocked(bench, {outputOf(bench, "mod1", "ao1")});
        if (module != "kMOD-Q188")
            expectOnDemand(bench, {outputOf(bench, "mod1", "ao1"), outputOf(bench, "mod1", "ao0")});
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryOutputChassis,
                         testing::ValuesIn(productsThat([](auto& p) { return p.aoCaps.chassis; })), asTestName);

TEST(MixedOutputs, eachGetTheirOwnSamplesWhateverTheirWidthAndSegment)
{
    const std::vector<std::string> benches[] = {
        {"kMOD-Q123", "kMOD-Q190", "kMOD-Q188", "", "kMOD-Q192", "kMOD-Q188"},
        {"kFPX-Q108", "kMOD-Q190", "kMOD-Q188", "", "kMOD-Q192", "kMOD-Q188"},
        {"kMOD-Q135", "kMOD-Q190", "kMOD-Q188", "", "", "", "", "", "", "kMOD-Q192", "kMOD-Q188"}};
    for (const auto& products : benches)
        for (const bool isOnboard : {false, true})
        {
            SCOPED_TRACE(products[0] + (isOnboard ? " from its own memory" : ""));
            tTestBench bench(products);
            // An odd number in the first segment.
            std::vector<tOutput> outputs{outputOf(bench, "mod3", "ao2"), outputOf(bench, "mod1", "ao3"),
                                         outputOf(bench, "mod3", "ao0")};
            // These three belong to kMOD-Q190 and kMOD-Q192, which are tried with both kinds of
            // timing. Below, three outputs of the two kMOD-Q188 join in front, and only the
            // clocked run is repeated.
            expectClocked(bench, outputs, isOnboard);
            expectOnDemand(bench, outputs);
            outputs.insert(outputs.begin(), {outputOf(bench, "mod4", "ao1"), outputOf(bench, "mod2", "ao1"),
                                             outputOf(bench, "mod4", "ao0")});
            expectClocked(bench, outputs, isOnboard);
        }
}

TEST(OutputLimits, aValueBeyondThemIsRefusedAndNothingOfItsWriteGoesOut)
{
    // 3.0001 and -2.0001 miss the limits by a third of a code, so the check has to be made on the
    // volts and not on rounded codes. NaN compares false with both limits and has to be caught
    // too.
    for (const bool isClocked : {false, true})
        for (const double wrong : {3.0001, -2.0001, HUGE_VAL, std::nan("")})
        {
            SCOPED_TRACE(wrong);
            tTestBench bench{"kMOD-Q190"};
            tTestTask task(u"mod1/ao0:1");
            task.range(-2, 3);
            if (isClocked) task.clock(1000);
            // The first write goes right up to both limits and is accepted. In the second just the
            // last sample of ao1 is wrong, yet the good one before it and those of ao0 must not go
            // out either: the outputs stay at -2 and 3.
            task.write({{-2}, {3}}).start().write({{1, 1}, {1, wrong}});
            const tStatus2 refusal = task.takeStatus();
            EXPECT_EQ(refusal.code(), statuses::valueOutOfRange);
            EXPECT_TRUE(mentions(refusal, "mod1/ao1"));
            waitUntil(now() + timeOf(0.01));
            EXPECT_NEAR(analogOutputOf(bench.device("mod1"), "ao0").valueAt(now()), -2, 20.0 / 65536);
            EXPECT_NEAR(analogOutputOf(bench.device("mod1"), "ao1").valueAt(now()), 3, 20.0 / 65536);
        }
}

TEST(OutputCalibration, theConstantsOfEachChannelMakeUpForItsConverter)
{
    // 2 % too much, and 40 codes too high.
    constexpr double code = 20.0 / 65536, gain = 1.02 * code;
    tTestBench bench{"kMOD-Q190"};
    tDevice& module = bench.device("mod1");
    analogOutputOf(module, "ao2").errors = {.gain = 0.02, .offset = 40};
    // The constants are whole numbers, the offset in steps of 1e-7 and the gain in steps of 1e-12.
    // An offset of 40 codes of 1.02 * 20 / 65536 V is 0.01245 V and is stored as 124511.
    storeConstants(module, 2, static_cast<int32_t>(40 * gain / 1e-7), static_cast<uint32_t>(gain / 1e-12));

    tTestTask task(u"mod1/ao2, mod1/ao0");
    task.range(-10, 10).write({{-7.5}, {-7.5}});
    for (const char* channel : {"ao0", "ao2"}) EXPECT_NEAR(analogOutputOf(module, channel).valueAt(now()), -7.5, code);
    const auto line = task.get<tVector<double>>(onChannels(u"mod1/ao2"), attributes::aoCalibrationCoefficients);
    ASSERT_EQ(line.size(), 2u);
    // A code is -40 + volts / gain. For -7.5 V that is about -24134, and the converter's 40 extra
    // codes and 2 % bring it back to -7.5 V.
    EXPECT_NEAR(line[0], -40, 1e-3);
    EXPECT_NEAR(line[1], 1 / gain, 1e-3);
}

TEST(OutputCalibration, aTaskThatIsKeptGoesByTheConstantsThatWereSavedLast)
{
    constexpr double code = 20.0 / 65536;
    for (const char* host : {"", "far"})
        for (const bool keepsExperts : {false, true})
        {
            SCOPED_TRACE(std::string(host) + (keepsExperts ? " with kept experts" : ""));
            tTestBench bench{"kMOD-Q190"};
            bench.moveTo(host);
            tDevice& module = bench.device("mod1");
            // As the module's driver does it after a calibration.
            const auto save = [&](double gain) {
                // storeConstants() writes into the module's own image, so the changed image is
                // taken out and the old one put back. The new constants then reach the task
                // through the store alone.
                const tBytes before = storedImage(module);
                storeConstants(module, 0, 0, static_cast<uint32_t>(gain * code / 1e-12));
                const tBytes image = std::exchange(storedImage(module), before);
                tStatus2 status;
                nKVRSC100::tStorageSession store(wide(host), status);
                store.setBlob(module.guid, nKVDVC100::calibrationCapability, storeProperty::capabilityData, image,
                              status);
                store.save(status);
                EXPECT_EQ(status.code(), 0);
            };
            tTestTask task(u"mod1/ao0", {}, host);
            task.task.keepsExperts = keepsExperts;
            task.range(-10, 10);
            const auto outputAfterWriting = [&](double volts) {
                // Unreserving after each write makes the next one take hold of the module again,
                // which is when saved constants have to be noticed.
                task.write({{volts}}).unreserve();
                return analogOutputOf(module, "ao0").valueAt(now());
            };
            EXPECT_NEAR(outputAfterWriting(6), 6, code);
            save(1.5);
            // The converter hasn't changed, but its code is now said to be 1.5 times as many
            // volts, so 6 V is written as the code that really gives 6 / 1.5 = 4 V.
            EXPECT_NEAR(outputAfterWriting(6), 4, code);
            bench.clearLog();
            EXPECT_NEAR(outputAfterWriting(6), 4, code);
            EXPECT_EQ(bench.count(tRequest::storeLookUp), 0u) << "it was verified for nothing";

            // Another thread may calibrate the module as long as the task doesn't hold it.
            bench.states.get<tRecordWatch>().onRecord = [&, isSaved = false](auto&) mutable {
                // isSaved is set before save() is called, so the constants are saved once, on the
                // first record of the write, and not again for records that follow. The write
                // under way must still go by them: 6 / 2 = 3 V.
                if (!std::exchange(isSaved, true)) save(2);
            };
            EXPECT_NEAR(outputAfterWriting(6), 3, code);
        }
}

TEST(OutputCalibration, onlyADeviceThatSaysItIsSimulatedDoesWithoutConstants)
{
    tTestBench bench{"kMOD-Q190", "kMOD-Q188"};
    storedImage(bench.device("mod1")).clear();
    tTestTask refused(u"mod1/ao0");
    EXPECT_EQ(refused.takeCode(), statuses::eepromUnreadable);

    // Its entries are there, but not the zero codes behind them.
    tDevice& deltaSigma = bench.device("mod2");
    tBytes data = newCalibrationData(*productOf(deltaSigma));
    data.pop_back();
    storedImage(deltaSigma) = newEEPROMImage(*productOf(deltaSigma), 0, data);
    tTestTask truncated(u"mod2/ao0");
    EXPECT_EQ(truncated.clock(3000).verify().takeCode(), statuses::eepromUnreadable);

    // Both images are still unreadable here. The flag alone lets the outputs work, and to within
    // one code.
    for (tDevice& device : bench.devices()) device.saysItIsSimulated = true;
    expectClocked(bench, {outputOf(bench, "mod1", "ao0"), outputOf(bench, "mod2", "ao0")});
}

TEST(IdleOutput, aDeltaSigmaChannelKeepsItsLastValueOrGoesToItsStoredZero)
{
    tTestBench bench{"kMOD-Q188"};
    tDevice& module = bench.device("mod1");
    tBytes data = newCalibrationData(*productOf(module));
    // The zero codes are at the very end of the data, with the high byte first, and the last one
    // is that of ao1: 0xFFFE0C is -500 in 24 bits.
    std::ranges::copy(tBytes{0xFF, 0xFE, 0x0C}, data.end() - 3);
    storedImage(module) = newEEPROMImage(*productOf(module), 0, data);

    tTestTask task(u"mod1/ao1:0");
    task.range(-4, 4).set(onChannels(u"mod1/ao1"), attributes::aoIdleOutputBehavior, 12526).clock(3000);
    // The task names ao1 first, so ao1 gets 2 and ao0 gets 3. Only ao1 has its idle behavior set,
    // and after stop() it alone leaves its value, for code -500.
    task.write({{2, 2}, {3, 3}}).start();
    waitUntil(now() + timeOf(0.01));
    EXPECT_NEAR(analogOutputOf(module, "ao1").valueAt(now()), 2, 1e-6);
    task.stop();
    EXPECT_EQ(analogOutputOf(module, "ao1").codeAt(now()), -500);
    EXPECT_NEAR(analogOutputOf(module, "ao0").valueAt(now()), 3, 1e-6);
}
