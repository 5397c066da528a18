// What a buffered output puts out when it is refilled, left alone, or started again.
#include "analogOutputs.h"
#include "fixtures/tasks.h"

#include <cmath>

using namespace nSimulation;

namespace
{

// One channel at 1 kHz, with a buffer of four scans.
struct OutputStream : testing::TestWithParam<const char*>
{
    OutputStream() { task.range(-10, 10).clock(1000).set(attributes::outputBufferSize, 4); }

    // An empty list writes nothing, so the task starts with the scans that its buffer still holds
    // from before.
    void startWith(const std::vector<double>& volts)
    {
        if (!volts.empty()) task.write({volts});
        task.start();
        // Taken only once the start has returned, since putOut and waitUntilMillisecond count from
        // here.
        start = now();
    }
    void waitUntilMillisecond(double ms) { waitUntil(start + timeOf(ms / 1000)); }

    // In the middle of each period so far.
    std::vector<double> putOut()
    {
        std::vector<double> volts;
        // Looks at 0.5 ms, 1.5 ms and so on, away from the updates: 13 ms after the start there
        // are 13 values, the last from 12.5 ms.
        for (tTime time = start + timeOf(0.0005); time <= now(); time += timeOf(0.001))
            volts.push_back(std::round(analogOutputOf(bench.device("mod1"), "ao0").valueAt(time)));
        return volts;
    }

    tTestBench bench{GetParam(), "kMOD-Q190"};
    tTestTask task{u"mod1/ao0"};
    tTime start{};
};

}

TEST_P(OutputStream, repeatsItsScansUntilOthersTakeTheirPlaces)
{
    startWith({1, 2, 3});
    waitUntilMillisecond(4.2);
    // At 4.2 ms the second pass is at its 2. It still ends with 3, then 4 to 7 follow, and from
    // then on the last three scans repeat, since the loop stays as long as the first write made
    // it.
    task.write({{4, 5, 6, 7}});
    // The last of them had to wait until the first had gone out.
    EXPECT_NEAR(secondsOf(now() - start), 0.006, 1e-6);
    waitUntilMillisecond(13);
    EXPECT_EQ(putOut(), (std::vector<double>{1, 2, 3, 1, 2, 3, 4, 5, 6, 7, 5, 6, 7}));
}

TEST_P(OutputStream, startsAgainWithTheSameScansOrWithNewOnes)
{
    startWith({1, 2, 3});
    waitUntilMillisecond(2);
    // Only 1 and 2 have gone out by now, and still the next start begins with 1 and not with 3.
    task.stop();
    startWith({});
    waitUntilMillisecond(4);
    EXPECT_EQ(putOut(), (std::vector<double>{1, 2, 3, 1}));
    task.stop();
    startWith({8, 9});
    waitUntilMillisecond(3);
    EXPECT_EQ(putOut(), (std::vector<double>{8, 9, 8}));
}

TEST_P(OutputStream, withoutRegenerationKeepsTheLastScanAndTellsThatItRanDry)
{
    task.set(attributes::regenerationMode, values::regenerationMode::doNotAllow);
    startWith({1, 2});
    task.write({{3, 4, 5, 6, 7}});
    EXPECT_EQ(task.takeCode(), 0);
    waitUntilMillisecond(9);
    // The seventh and last scan begins at 6 ms, so by 9 ms the output has run dry. The late 8 is
    // refused and never shows up below.
    EXPECT_EQ(task.write({{8}}).takeCode(), statuses::sampleMissing);
    EXPECT_EQ(task.stop().takeCode(), statuses::sampleMissing);
    EXPECT_EQ(putOut(), (std::vector<double>{1, 2, 3, 4, 5, 6, 7, 7, 7}));
}

TEST_P(OutputStream, takesNoMoreThanItsBufferHoldsAndDoesNotStartEmpty)
{
    EXPECT_EQ(task.start().takeCode(), statuses::sampleMissing);
    // The fifth value is refused, but the four that fit stay in the buffer and go out after the
    // start.
    EXPECT_EQ(task.write({{1, 2, 3, 4, 5}}).takeCode(), statuses::sampleMissing);
    startWith({});
    waitUntilMillisecond(5);
    EXPECT_EQ(putOut(), (std::vector<double>{1, 2, 3, 4, 1}));
}

INSTANTIATE_TEST_SUITE_P(, OutputStream, testing::Values("kMOD-Q123", "kFPX-Q108"));
