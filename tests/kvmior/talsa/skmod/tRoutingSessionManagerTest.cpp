#include "kvmior/talsa/skmod/tRoutingSessionManager.h"

#include "fixtures/simulation.h"

TEST(RoutingSessionManager, handlesWrapPastThoseThatAreNeverIssuedOrStillInUse)
{
    tTestSimulation simulation;
    nKVMRX100::tRoutingSessionManager manager(0xFFFFFFFE);
    tStatus2 status;
    for (const uint32_t handle : {0xFFFFFFFEu, 1u, 2u}) EXPECT_EQ(manager.createSession(status), handle);
    manager.destroySession(2, status);
    EXPECT_EQ(manager.createSession(status), 2u);
    EXPECT_EQ(manager.createSession(status), 3u);
    EXPECT_EQ(status.code(), 0);
}
