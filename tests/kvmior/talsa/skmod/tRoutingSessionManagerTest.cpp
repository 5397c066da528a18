/*
 * Exercises how session handles are numbered, and how threads that use and destroy the same
 * session get on with one another. What useSession returns is kept in a variable to hold a session
 * busy, and its reset lets a waiting destroySession go on.
 */
#include "kvmior/talsa/skmod/tRoutingSessionManager.h"

#include "fixtures/simulation.h"

#include <thread>

using namespace std::chrono_literals;

TEST(RoutingSessionManager, handlesWrapPastThoseThatAreNeverIssuedOrStillInUse)
{
    tTestSimulation simulation;
    // Two below the wrap, so that the first handles show 0xFFFFFFFF and 0 being left out:
    // 0xFFFFFFFE, then 1.
    nKVMRX100::tRoutingSessionManager manager(0xFFFFFFFE);
    tStatus2 status;
    for (const uint32_t handle : {0xFFFFFFFEu, 1u, 2u}) EXPECT_EQ(manager.createSession(status), handle);
    manager.destroySession(2, status);
    EXPECT_EQ(manager.createSession(status), 2u);
    EXPECT_EQ(manager.createSession(status), 3u);
    EXPECT_EQ(status.code(), 0);
}

TEST(RoutingSessionManager, aThreadThatWaitsForASessionKeepsNobodyFromAnother)
{
    tTestSimulation simulation;
    nKVMRX100::tRoutingSessionManager manager;
    tStatus2 status, statusOfWaiting;
    const uint32_t busy = manager.createSession(status), free = manager.createSession(status);
    auto inUse = manager.useSession(busy, status);
    const std::jthread waiting([&] { manager.destroySession(busy, statusOfWaiting); });
    for (int round = 0; round < 20; ++round, std::this_thread::sleep_for(1ms))
        EXPECT_TRUE(manager.useSession(free, status));
    // The thread is joined before inUse would be destroyed, so without this reset the join would
    // wait forever.
    inUse.reset();
}

TEST(RoutingSessionManager, threadsThatWaitForASessionHearOfItsEnd)
{
    tTestSimulation simulation;
    nKVMRX100::tRoutingSessionManager manager;
    tStatus2 status;
    const uint32_t handle = manager.createSession(status);
    auto inUse = manager.useSession(handle, status);
    int32_t codes[4] = {};
    {
        std::vector<std::jthread> threads;
        for (int32_t& code : codes)
            threads.emplace_back([&] {
                tStatus2 own;
                manager.destroySession(handle, own);
                code = own.code();
            });
        std::this_thread::sleep_for(10ms);
        inUse.reset();
    }
    // Which thread succeeds is open, so the codes are compared in order of size.
    std::ranges::sort(codes);
    EXPECT_EQ(std::to_array(codes), (std::array{-229852, -229852, -229852, 0}));
}
