// The arithmetic of converters and of pacing that no product of the catalogue exercises in full.
#include "kvmiorlp/oversampling.h"

#include "kvmiorlp/tIdlePacing.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;

namespace
{

struct tChoice
{
    double timebase;
    double rate;
    uint32_t factor;
    uint32_t divisor;
};

// The mode is dereferenced even where no way fits, so the chooser must return one then too; the
// cases expect the first mode with divisor 0.
void expectChoices(const tOversampleCaps& caps, std::initializer_list<tChoice> cases)
{
    for (const tChoice& c : cases)
    {
        const tOversampling chosen = chooseOversampling(caps, c.timebase, c.rate);
        EXPECT_EQ(std::pair(chosen.mode->factor, chosen.divisor), std::pair(c.factor, c.divisor)) << c.rate;
    }
}

TEST(Oversampling, takesTheSlowestWayThatReachesTheRateAndOfEqualOnesTheLast)
{
    const tOversampleCaps caps{.modes = {{100, {1, 6}}, {300, {1, 4}}}};
    // A way yields timebase / (factor x divisor). For 25e3, 12e6 / (100 x 4) = 30e3 is the slowest
    // that still reaches it. For 20e3, 100 x 6 and 300 x 2 tie, and the later mode wins. 7e3 lies
    // below the slowest way, 12e6 / 1200 = 10e3, and is refused just as 121e3 is.
    expectChoices(caps, {{12e6, 120e3, 100, 1},
                         {12e6, 25e3, 100, 4},
                         {12e6, 20e3, 300, 2},
                         {12e6, 12e3, 300, 3},
                         {12e6, 121e3, 100, 0},
                         {12e6, 7e3, 100, 0},
                         {12e6, 0, 100, 0},
                         {12e6, NAN, 100, 0}});
    EXPECT_EQ(highestRateWithin(caps, 12e6, 35e3), 30e3);
    EXPECT_EQ(highestRateWithin(caps, 12e6, 40e3), 40e3);
}

TEST(Oversampling, keepsToListedDecimationsThatTheTimebaseIsFastEnoughFor)
{
    const tDecimation decimations[] = {{1}, {2, 0, 0.5}, {8, 10e6}};
    const uint32_t fixedDelays[] = {10, 20, 30};
    const double delaysPerDivisor[] = {1, 1.5};
    const tOversampleCaps caps{.modes = {{.factor = 100,
                                          .decimations = decimations,
                                          .fixedDelayTicks = fixedDelays,
                                          .delayPerDivisor = delaysPerDivisor}}};
    // Decimation 8 needs a timebase of 10e6, so at 8e6 even a rate of 1 stays with 2. Unlike a
    // divisor range, the list accepts rates far below its slowest way.
    expectChoices(
        caps, {{12e6, 20e3, 100, 2}, {12e6, 15e3, 100, 8}, {12e6, 1, 100, 8}, {8e6, 1, 100, 2}, {8e6, 81e3, 100, 0}});

    const tOversampling halved{&caps.modes[0], 2}, last{&caps.modes[0], 8};
    EXPECT_EQ(halved.decimation()->gain, 0.5);
    EXPECT_EQ(halved.delayOfDivisor(), 3);
    // Divisor 8 is third in the list, but only two delays per divisor are given; the absent one
    // counts as 0.
    EXPECT_EQ(last.delayOfDivisor(), 0);
    EXPECT_EQ(last.fixedDelayOfDecimation(), 30u);
    EXPECT_EQ(last.fixedDelay(), 20u);
}

TEST(IdlePacing, holdsARateByWholeIdleTicks)
{
    // A scan of 4 takes 2 x 10 x 4 - 2 = 78 ticks of 20 MHz, and then 2 to 922 idle ones.
    const tIdleTimingCaps caps{.sampleCycles = 8, .gapCycles = 2, .idleTicks = {2, 922}, .clockRate = 10e6};
    const tIdlePacing pacing{caps, 2, 4};
    EXPECT_TRUE(pacing.reaches(1e6) && pacing.reaches(80e3));
    EXPECT_FALSE(pacing.reaches(1.000001e6) || pacing.reaches(79999) || pacing.reaches(NAN));
    // 300e3 over 4 channels is 75e3 scans, or 266.7 ticks each; less the 78 busy ones that leaves
    // 188.7, rounded to 189.
    EXPECT_EQ(pacing.idleTicksFor(300e3), 189u);
    EXPECT_EQ(pacing.rateWith(122), 400e3);

    // Beside a module with 2 channels: 80e6 / 960 of 4 in 6 channels, and 40e6 / 80 of 2 in 6.
    const tLimits allowed = pacing.ratesOfChassis(6, 2, 4);
    // The shorter scan bounds the low end: 2 channels take 38 + 922 = 960 ticks at most, and 20e6
    // / 960 x 6 = 125000. The longer one bounds the high end: 20e6 / 80 x 6 = 1500000.
    EXPECT_NEAR(allowed.low, 125000, 1);
    EXPECT_NEAR(allowed.high, 1500000, 1);
}

}
