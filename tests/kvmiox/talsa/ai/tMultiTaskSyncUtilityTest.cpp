/*
 * Checks how the timing capabilities of a module in a chassis are worked out, and how those of
 * several modules are merged into JSON. A test describes a chassis clock and a module scan, passes
 * them to fillModuleCaps and compares a short text of the ranges or the lists themselves. The
 * chassis clocks follow the rate and source attributes of the fixture, so a test steers the result
 * by changing these between calls. Further tests hand the filled caps to writeCapsJSON, go through
 * the whole product table, and refuse allocations.
 */
#include "kvmiox/talsa/ai/tMultiTaskSyncUtility.h"

#include "fixtures/descriptionText.h"
#include "fixtures/products.h"
#include "fixtures/refusedAllocations.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "numbers/attributes.h"

using namespace nKVMEX100;
using namespace tMultiTaskSyncUtility;
using namespace nKVMRX100;

namespace
{

struct MultiTaskSync : testing::Test
{
    tTaskTimingCaps capsOf(const tChassisClock& chassis, const tModuleScan& scan, int32_t expectedCode = 0)
    {
        tTaskTimingCaps caps;
        tStatus2 status;
        fillModuleCaps(caps, chassis, scan, status);
        EXPECT_EQ(status.code(), expectedCode);
        return caps;
    }

    // "rate: least divisor/least replication divisor; " for each timebase.
    std::string rangesOf(const tChassisClock& chassis, const tModuleScan& scan, int32_t expectedCode = 0)
    {
        std::string text;
        const tTaskTimingCaps caps = capsOf(chassis, scan, expectedCode);
        for (const tRangeDivisorTimebase& timebase : caps.rangeDivisorTimebases)
        {
            text += std::to_string(timebase.rate) + ": " + std::to_string(timebase.divisors.least) + "/" +
                    std::to_string(timebase.replicationDivisors.least) + "; ";
            // The AND is all ones only if both upper limits are, so one check covers two unlimited
            // ranges.
            EXPECT_EQ(timebase.divisors.most & timebase.replicationDivisors.most, 0xFFFFFFFF);
        }
        return text;
    }

    void chooseTimebase(double chosenRate)
    {
        rate.currentValue = chosenRate;
        rate.state = attributeState::setByUser;
    }

    // Both attributes come before the chassis clocks, which are constructed with them and show
    // later changes to them.
    nKVEXL200::tAttribute<double> rate{attributes::sampleClockTimebaseRate};
    nKVEXL200::tAttribute<tCaseInsensitiveWString> source{attributes::sampleClockTimebaseSource};
    tChassisClock usb{u"rack", productWithID(0x7739), rate, source};
    tChassisClock controller{u"rack", productWithID(0x7903), rate, source};

    const tProductDescriptor& multiplexed = productWithID(0x72C5); // 160 ticks for each channel
    const tProductDescriptor& simultaneous = productWithID(0x7530);
    const tProductDescriptor& staggered = productWithID(0x7606);
    const tProductDescriptor& singleReference = productWithID(0x78A0);
    const tProductDescriptor& deltaSigma = productWithID(0x72FA); // 12.8 MHz over 256 to 7936
};

}

TEST_F(MultiTaskSync, offersTheTimebasesThatTheUserHasLeftOpenSlowestFirst)
{
    const tModuleScan scan{multiplexed, {}, 3};
    // Three channels need 480 ticks of 80 MHz, which is 6 µs. That is 120 ticks at 20 MHz and 76.8
    // at 12.8 MHz, rounded up to 77. At 100 kHz it is less than one tick, so the floor of 2
    // applies.
    EXPECT_EQ(rangesOf(usb, scan), "100000: 2/2; 20000000: 120/120; 80000000: 480/480; ");
    EXPECT_EQ(capsOf(usb, scan).rangeDivisorTimebases[1].name.units(), u"/rack/20MHzTimebase");
    EXPECT_EQ(rangesOf(controller, scan), "100000: 2/2; 10000000: 60/60; 12800000: 77/77; 13107200: 79/79; "
                                          "20000000: 120/120; 80000000: 480/480; ");
    rate.currentValue = 80e6;
    // A source set by the user narrows the list to the current rate, although the rate itself is
    // not marked as the user's.
    source.state = attributeState::setByUser;
    EXPECT_EQ(rangesOf(usb, scan), "80000000: 480/480; ");
    source.state = attributeState::setByExpert;
    chooseTimebase(20e6);
    EXPECT_EQ(rangesOf(usb, scan), "20000000: 120/120; ");
    // A limit on the sample rate can outweigh the scan: 20 MHz / 3000 is 6666.7, so the least
    // divisor is 6667 instead of 120.
    usb.maximumSampleRate = 3000;
    EXPECT_EQ(rangesOf(usb, scan), "20000000: 6667/6667; ");
}

TEST_F(MultiTaskSync, theLeastDivisorLeavesTimeForAScan)
{
    chooseTimebase(80e6);
    const tCaseInsensitiveWString channels[] = {u"AI2", u"ai0"};
    EXPECT_EQ(rangesOf(usb, {staggered, channels, 2}), "80000000: 192/192; ");
    EXPECT_EQ(rangesOf(usb, {staggered}), "80000000: 2/2; ");

    tProductDescriptor module = simultaneous;
    // The descriptor only points to its capabilities, so they need a copy of their own that can be
    // changed without touching the product table.
    tModuleAICaps ai = *module.aiCaps.module;
    module.aiCaps.module = &ai;
    ai.leastConvertTicks = {100, 300};
    ai.timingModes = tTimingModes{5, {{.mode = 5, .divisor = 800}}};
    // One channel takes the first entry, 100 ticks, and four take the second. The divisor of 800
    // stays out of it, although mode 5 is the default of the table, because the scan names no
    // mode.
    EXPECT_EQ(rangesOf(usb, {module, {}, 1}), "80000000: 100/100; ");
    EXPECT_EQ(rangesOf(usb, {module, {}, 4}), "80000000: 300/300; ");
    ai.replicationTicks = 50;
    // Mode 5 brings its divisor of 800 in place of the 300 ticks, while replication has its own
    // 50. Mode 4 has no entry, which is an error and leaves no timebases.
    EXPECT_EQ(rangesOf(usb, {module, {}, 4, 5}), "80000000: 800/50; ");
    EXPECT_EQ(rangesOf(usb, {module, {}, 4, 4}, statuses::capabilityEntryNotFound), "");
    EXPECT_EQ(rangesOf(usb, {productWithID(0x7337)}, statuses::missingObject), "");
}

TEST_F(MultiTaskSync, aDeltaSigmaModuleOffersTheDivisorsThatKeepItWithinItsRates)
{
    const auto timebases = capsOf(controller, {deltaSigma}).discreteDivisorTimebases;
    ASSERT_EQ(timebases.size(), 3u);
    // The module runs from 12.8 MHz / 7936 = 1613 Hz to 12.8 MHz / 256 = 50 kHz. At 10 MHz a
    // divisor of 6400 would give 1562.5 Hz, so that list ends at 6144. At 13.1072 MHz a divisor of
    // 256 would give 51.2 kHz, so that list begins at 512.
    const tDivisorRange expected[] = {{256, 6144}, {256, 7936}, {512, 7936}};
    for (size_t i = 0; i < 3; ++i)
    {
        tVector<uint32_t> divisors;
        for (uint32_t divisor = expected[i].least; divisor <= expected[i].most; divisor += 256)
            divisors.append(divisor);
        EXPECT_EQ(timebases[i].divisors, divisors) << timebases[i].rate;
        EXPECT_EQ(timebases[i].replicationDivisors, divisors);
    }
    // An empty list is no error here: capsOf still expects a status of 0.
    EXPECT_TRUE(capsOf(usb, {deltaSigma}).discreteDivisorTimebases.empty());

    tProductDescriptor module = deltaSigma;
    tModuleAICaps ai = *module.aiCaps.module;
    module.aiCaps.module = &ai;
    ai.oversample = {2, 12, {{.factor = 4}, {.factor = 2, .divisors = {1, 3}}}};
    chooseTimebase(12.8e6);
    // Factor 4 has no divisors of its own and gives 4, 8 and 12; factor 2 times 1 and 3 adds 2 and
    // 6. The result is sorted, and 10 is missing because factor 2 does not list 5.
    EXPECT_EQ(capsOf(controller, {module}).discreteDivisorTimebases.front().divisors,
              (tVector<uint32_t>{2, 4, 6, 8, 12}));
}

TEST_F(MultiTaskSync, aModuleWithAReferenceClockOffersTheTimebaseOfItsTimingMode)
{
    const tTaskTimingCaps caps = capsOf(usb, {singleReference, {}, 1, 4});
    EXPECT_TRUE(caps.refClkNarrowed);
    tCaseInsensitiveWString json;
    tStatus2 status;
    writeCapsJSON({&caps, 1}, json, status);
    EXPECT_EQ(asciiOf(json), R"({"version":"1.0","task":{"timingModel":"integerDivisorRangeSingleRefClk",)"
                             R"("rangeDivisorSingleRefClkTimebases":[{"name":"/rack/Onboard Clock",)"
                             R"("refClkRate":12800000,"timebaseRate":5000000,"divisorRangeMin":1,)"
                             R"("divisorRangeMax":16384,"replicationDivisorRangeMin":1,)"
                             R"("replicationDivisorRangeMax":16384}]}})");

    const tTaskTimingCaps none = capsOf(usb, {singleReference}, statuses::capabilityEntryNotFound);
    EXPECT_TRUE(none.rangeDivisorSingleRefClkTimebases.empty());
    EXPECT_FALSE(none.refClkNarrowed);
}

TEST_F(MultiTaskSync, writesWhatTheModulesHaveInCommonOrNothing)
{
    chooseTimebase(12.8e6);
    controller.maximumSampleRate = 1750;
    // The limit of 1750 Hz puts the least divisor of the multiplexed module at 12.8 MHz / 1750,
    // rounded up to 7315. Of the multiples of 256 up to 7936 this leaves 7424, 7680 and 7936.
    const tTaskTimingCaps modules[] = {capsOf(controller, {multiplexed, {}, 1}), capsOf(controller, {deltaSigma})};
    tCaseInsensitiveWString json;
    tStatus2 status;
    writeCapsJSON(std::span(modules, 1), json, status);
    EXPECT_NE(json.find(uR"("rangeDivisorTimebases":[{)"), json.npos);
    writeCapsJSON(modules, json, status);
    const std::string written = asciiOf(json);
    EXPECT_NE(written.find(R"("rate":12800000,"discreteDivisors":[7424,7680,7936],)"), written.npos) << written;

    chooseTimebase(80e6);
    // The delta-sigma caps were filled at 12.8 MHz and the new ones offer 80 MHz alone, so nothing
    // matches. The refusal must leave the text of the previous call in place.
    writeCapsJSON(std::array{modules[1], capsOf(controller, {multiplexed, {}, 1})}, json, status);
    EXPECT_EQ(status.code(), statuses::timingCapsDiffer);
    EXPECT_EQ(asciiOf(json), written);
}

TEST_F(MultiTaskSync, describesEveryInputModuleInEveryChassis)
{
    for (const tProductDescriptor& chassis : productDescriptors())
        for (const tProductDescriptor& module : productDescriptors())
        {
            const tModuleAICaps* ai = module.aiCaps.module;
            if (!chassis.chassisCaps || !ai) continue;
            SCOPED_TRACE(std::string(module.productName.c_str()) + " in " + chassis.productName.c_str());
            const int32_t mode = ai->timingModes ? ai->timingModes->defaultMode : 1;
            const tTaskTimingCaps caps = capsOf({u"rack", chassis, rate, source}, {module, {}, ai->channelCount, mode});
            const bool needsAReferenceClock = ai->oversample && !module.timebaseCaps->singleReference;
            // Both sides are truth values: a module gets at least one timebase, unless it
            // oversamples without a single reference and the chassis has no reference clocks.
            EXPECT_EQ(caps.rangeDivisorTimebases.empty() && caps.discreteDivisorTimebases.empty() &&
                          caps.rangeDivisorSingleRefClkTimebases.empty(),
                      needsAReferenceClock && chassis.chassisCaps->referenceClocks.empty());
        }
}

TEST_F(MultiTaskSync, reportsEveryLackOfMemory)
{
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        tTaskTimingCaps modules[3];
        fillModuleCaps(modules[0], controller, {multiplexed, {}, 2}, status);
        fillModuleCaps(modules[1], controller, {deltaSigma}, status);
        fillModuleCaps(modules[2], controller, {singleReference, {}, 1, 5}, status);
        tCaseInsensitiveWString json;
        writeCapsJSON(modules, json, status);
        // The string is new in each run, so text left behind by a failed call would show here.
        EXPECT_EQ(json.empty(), status.isError());
        return status.code();
    });
}
