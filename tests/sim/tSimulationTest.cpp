/*
 * Checks the simulated hardware by itself, with no driver task in between. Scripts such as
 * refuse(), answer(), delay() and vanish() are set first, then ask() sends a device operation
 * whose fallback answer is the byte 42, so a 42 shows that no script stepped in. The log, the
 * simulated clock or the leftovers are compared afterwards. The last test also leaves the
 * simulation's scope to see the real clock take over.
 */
#include "fixtures/simulation.h"
#include "numbers/statuses.h"

namespace
{

using namespace nSimulation;
using namespace std::chrono_literals;

tAnswer ask(tSimulation& simulation, const std::string& target, uint32_t code)
{
    return simulation.serve({tRequest::deviceOperation, target, "", code}, [] { return tAnswer{{42}}; });
}

TEST(Simulation, refusesOnlyTheNthRequestOfAKindFromNow)
{
    tTestSimulation simulation;
    ask(simulation, "rack", 1);
    // Counting starts here, so the request above is left out, and the two route requests below
    // don't count either. Code 2 is the first device operation from now and code 3 the second,
    // which gets the -7.
    simulation.refuse(tRequest::deviceOperation, 2, -7);

    EXPECT_EQ(admit({tRequest::route}), 0);
    EXPECT_EQ(ask(simulation, "rack", 2).status, 0);
    EXPECT_EQ(admit({tRequest::route}), 0);
    EXPECT_EQ(ask(simulation, "rack", 3).status, -7);
    EXPECT_EQ(ask(simulation, "rack", 4).status, 0);

    const auto log = simulation.log();
    ASSERT_EQ(log.size(), 6u);
    EXPECT_EQ(log[3].request, tRequest::route);
    EXPECT_EQ(log[4].status, -7);
    EXPECT_EQ(log[4].out, tBytes());
    EXPECT_EQ(log[5].out, tBytes{42});
}

TEST(Simulation, usesUpAnswersInTurnBeforeTheStandingOne)
{
    tTestSimulation simulation;
    simulation.answer("rack", 11, bytesOf(uint16_t{0x0102}));
    // The queue goes first: status 5, then the byte 9. After that the standing answer is repeated,
    // 0x0102 with its low byte first.
    simulation.answerInTurn("rack", 11, {{{}, 5}, {{9}}});

    EXPECT_EQ(ask(simulation, "other", 11).bytes, tBytes{42});
    EXPECT_EQ(ask(simulation, "rack", 12).bytes, tBytes{42});
    EXPECT_EQ(ask(simulation, "rack", 11).status, 5);
    EXPECT_EQ(ask(simulation, "rack", 11).bytes, tBytes{9});
    EXPECT_EQ(ask(simulation, "rack", 11).bytes, (tBytes{2, 1}));
    EXPECT_EQ(ask(simulation, "rack", 11).bytes, (tBytes{2, 1}));
}

TEST(Simulation, letsOneTargetAnswerLateOrVanish)
{
    tTestSimulation simulation;
    simulation.delay("slow", 3s);
    simulation.vanish("gone");

    EXPECT_EQ(ask(simulation, "gone", 1).status, statuses::connectionLost50405);
    EXPECT_EQ(simulation.clock.elapsed(), 0s);
    EXPECT_EQ(ask(simulation, "slow", 1).status, 0);
    EXPECT_EQ(simulation.clock.elapsed(), 3s);

    simulation.clearScripts();
    EXPECT_EQ(ask(simulation, "gone", 1).status, 0);
}

TEST(Simulation, gathersLeftoversFromItselfItsHostsAndItsDevices)
{
    struct tHeld : iState
    {
        void listLeftovers(std::vector<std::string>& lines) const override { lines.push_back(what); }
        std::string what;
    };
    tSimulation simulation;
    simulation.addDevice({.name = "rack", .host = "far"}).states.get<tHeld>().what = "engine";
    simulation.findHost("FAR")->states.get<tHeld>().what = "thread";
    simulation.states.get<tHeld>().what = "ID";

    // The order is simulation, host, device, though they were filled the other way round.
    EXPECT_EQ(simulation.leftovers(), (std::vector<std::string>{"ID", "thread", "engine"}));
}

TEST(Clock, isTheSimulationsWhileThereIsOne)
{
    {
        tTestSimulation simulation;
        clockInUse().sleep(1500ms);
        // 2024 began 3786912000 s after 1904.
        EXPECT_EQ(clockInUse().absoluteTime(), (tSSTimeAbsolute{uint64_t{1} << 63, 3786912001}));
    }
    const auto before = std::chrono::steady_clock::now();
    clockInUse().sleep(2ms);
    EXPECT_GE(std::chrono::steady_clock::now() - before, 2ms);
    EXPECT_NEAR(double(clockInUse().absoluteTime().seconds - epochOffset::from1904To1970), double(time(nullptr)), 5);
}

}
