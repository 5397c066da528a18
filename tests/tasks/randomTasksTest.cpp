// What the fuzz target of tasks promises, for users who do anything at random. The seeds are fixed, so that a failure
// can be run again: KVMRX_DEBUG_OUTPUT=1 shows its steps.
#include <gtest/gtest.h>

#include <random>
#include <span>

void fuzzTasks(std::span<const uint8_t>);

namespace
{

// Together they reach every kind of task on every family of chassis.
constexpr int runs = 8, usersOfOneRun = 12;

class RandomTasks : public testing::TestWithParam<int>
{};

TEST_P(RandomTasks, endLikeNewOnesWithTheSameSettingsAndLeaveNothingBehind)
{
    for (int user = 0; user < usersOfOneRun; ++user)
    {
        std::mt19937 random(static_cast<unsigned>(GetParam() * usersOfOneRun + user));
        std::vector<uint8_t> choices(100 + random() % 400);
        for (uint8_t& choice : choices) choice = static_cast<uint8_t>(random());
        fuzzTasks(choices);
    }
}

INSTANTIATE_TEST_SUITE_P(Users, RandomTasks, testing::Range(0, runs));

}
