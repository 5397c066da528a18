// Tasks whose clock ticks less than once a second, and so count as rates of less than one in whatever is sized by them.
#include "analogOutputs.h"
#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"

using namespace nSimulation;
using namespace std::chrono_literals;

TEST(SlowClocks, paceInputsOfEveryKind)
{
    // Each row goes through four chassis and two sample counts, which makes eight runs of an
    // input.
    const std::tuple<const char*, const char16_t*, nKVEXL200::tChannelOptions> inputs[] = {
        {"kMOD-Q142", u"mod1/ai0", {}},
        {"kMOD-Q199", u"mod1/port0", lineInputs},
        {"kMOD-Q197", u"mod1/ctr0", {.type = values::channelType::counterInput}}};
    for (const char* chassis : {usb, twoSegments, network, controller})
        for (const auto& [module, channel, options] : inputs)
            for (const uint64_t samples : {0, 3})
            {
                SCOPED_TRACE(std::string(module) + " in " + chassis);
                tTestBench bench{chassis, module};
                tTestTask task(channel, options);
                task.clock(0.5, samples).start();
                // The first sample comes with the start and the others 2 s apart, so three of them
                // take 4 s and not 6.
                const tTime started = now();
                EXPECT_EQ(task.read(3).at(0).size(), 3u);
                EXPECT_EQ(task.get<double>(attributes::sampleClockRate), 0.5);
                EXPECT_NEAR(secondsOf(now() - started), 4, 0.01);
            }
}

TEST(SlowClocks, paceOutputs)
{
    for (const char* chassis : {usb, twoSegments, network, controller})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, "kMOD-Q190", "kMOD-Q199"};
        tTestTask volts(u"mod1/ao0"), lines(u"mod2/port0", lineOutputs);
        // The two scans take 2 s each and then repeat, so at 5 s the output is back at 1.
        volts.range(-10, 10).clock(0.5).write({{1, 2}}).start();
        lines.clock(0.5).write({{5, 10}}).start();
        const tTime started = now();
        // The times lie in the middle of the periods, so it doesn't matter that the two tasks
        // start one after the other.
        for (const auto& [time, expected] : {std::pair(1s, 1), {3s, 2}, {5s, 1}})
        {
            waitUntil(started + time);
            EXPECT_NEAR(analogOutputOf(bench.device("mod1"), "ao0").valueAt(now()), expected, 1e-3);
            EXPECT_EQ(linesOf(bench, "mod2").levelsAt(), 5u * static_cast<uint32_t>(expected));
        }
    }
}
