/*
 * Checks how readings are corrected with the constants stored in a module's image, and what
 * becomes of a task when that image is damaged or absent. The tests feed known signals into
 * simulated modules, alter the stored image first and then verify or read a task. A device that
 * says it is simulated needs no image.
 */
#include "analogSignals.h"
#include "fixtures/storedConstants.h"
#include "fixtures/tasks.h"

using namespace nSimulation;

TEST(InputRetrievers, correctTheErrorsOfAConverterWithTheConstantsOfItsChannelAndRange)
{
    // Gain errors of +2 % and offsets of 100 codes: gain = weight / 1.02, offset = 100 gains.
    const struct
    {
        const char* module;
        // The width of one code in volts, which also serves as the tolerance.
        double range, code;
        size_t entry;
        int32_t offset;
        uint32_t gain;
        // If the channels share constants, ai1 is corrected along with ai2; otherwise it keeps its
        // error.
        bool isShared;
    } cases[] = {{"kMOD-Q155", 10, 20.0 / 65536, 2, 299192, 299191942, false},
                 {"kMOD-Q145", 1, 2.0 / 65536, 2, 299192, 299191942, true},
                 {"kMOD-Q159", 15, 30.0 / (1 << 24), 6, 1753, 175307779, false}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.module);
        tTestBench bench{c.module};
        tDevice& module = bench.device("mod1");
        for (const char* channel : {"ai1", "ai2"})
        {
            setSignal(module, channel, constant(0.7));
            setConverterErrors(module, channel, {.gain = 0.02, .offset = 100});
        }
        storeConstants(module, c.entry, c.offset, c.gain);
        const tSamples samples =
            tTestTask(u"mod1/ai1:2", {.usage = values::usageTypeAI::voltage}).range(-c.range, c.range).read();
        // Uncorrected, 0.7 reads as 0.7 * 1.02 = 0.714 plus 100 codes.
        EXPECT_NEAR(samples.at(0).at(0), c.isShared ? 0.7 : 0.714 + 100 * c.code, c.code);
        EXPECT_NEAR(samples.at(1).at(0), 0.7, c.code);
    }
}

TEST(InputRetrievers, refuseAnImageThatHasNoConstantsAndWarnOfADamagedOne)
{
    // The expected code of 0 in the last row means that this damage must go unnoticed.
    const std::pair<void (*)(tDevice&), int32_t> cases[] = {
        {[](tDevice& module) { module.capabilities.clear(); }, statuses::capabilityDataMissing},
        {[](tDevice& module) { storedImage(module)[11] ^= 1; }, statuses::eepromUnreadable},
        {[](tDevice& module) { storedImage(module).resize(500); }, statuses::eepromUnreadable},
        {[](tDevice& module) { storedImage(module) = newEEPROMImage(*productOf(module), 0x70A4, tBytes(8, 1)); },
         statuses::eepromUnreadable},
        {[](tDevice& module) { storeConstants(module, 1, 0, 0); }, statuses::eepromUnreadable},
        {[](tDevice& module) { storedImage(module)[190] ^= 1; }, statuses::checksumMismatch1},
        {[](tDevice& module) { storedImage(module)[110] ^= 1; }, 0}};
    for (const auto& [damage, code] : cases)
    {
        // A new bench for each row keeps one damage from reaching the next.
        tTestBench bench{"kMOD-Q142"};
        damage(bench.device("mod1"));
        EXPECT_EQ(tTestTask(u"mod1/ai1").verify().takeCode(), code);
    }
}

TEST(InputRetrievers, needNoImageOfADeviceThatSaysItIsSimulated)
{
    tTestBench bench{"kMOD-Q142"};
    // Without this mark, the missing capabilities below would be refused, as the test above shows.
    for (tDevice& device : bench.devices()) device.saysItIsSimulated = true;
    bench.device("mod1").capabilities.clear();
    setSignal(bench.device("mod1"), "ai0", constant(10));
    EXPECT_DOUBLE_EQ(tTestTask(u"mod1/ai0").read().at(0).at(0), 10) << "the highest code is the end of the range";
}
