/*
 * Creates the version object by its class name and reads version and product name through its
 * interface, first with a clear status and then with one that fails on the way.
 */
#include "kvmior/tNetworkVersion.h"

#include "os/allocationScript.h"

#include <gtest/gtest.h>

namespace
{

TEST(NetworkVersion, tellsWhatPeersCompareUnlessThereIsAnError)
{
    tStatus2 status;
    const auto peer = newInstanceOf<nKVQRPCServer100::iNetworkVersion>("nKVMRX100::tNetworkVersion", status);
    uint32_t version = 0;
    tNarrowString name = "something much longer";
    peer->getVersion(version, status);
    peer->getProductName(name, status);
    EXPECT_EQ(version, 0x1680C0D4u);
    EXPECT_EQ(name.units(), "VI-VAZ");
    EXPECT_EQ(status.code(), 0);

    nAllocationScript::refuse(1);
    tNarrowString marked = "too long to live inside the object";
    version = 7;
    peer->getProductName(marked, status);
    // The out-of-memory error is still in the status, so this call has to leave the 7 alone.
    peer->getVersion(version, status);
    EXPECT_EQ(status.code(), statuses::outOfMemory);
    EXPECT_EQ(marked.units(), "");
    EXPECT_EQ(version, 7u);
}

}
