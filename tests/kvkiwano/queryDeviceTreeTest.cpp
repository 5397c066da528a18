/*
 * Searches a simulated device tree for the node of a device and checks which node is found or
 * which code explains the failure. Nodes enter the tree through their entry member and leave it
 * with their scope, so the order of declaration is the order of the search. Finding nothing gives
 * the warning 50002, whereas a broken node on the way gives an error.
 */
#include "kvkiwano/queryDeviceTree.h"

#include "fixtures/refusedAllocations.h"

using nKVKIWANO_1_0::queryDeviceTree;

namespace
{

constexpr tGUID wanted{{1}};
constexpr tGUID other{{2}};

struct tNode : iDeviceTreeNode
{
    tNode(uint32_t nodeType, std::optional<tGUID> nodeGUID, uint32_t kind = 4)
        : type(nodeType), guid(nodeGUID), entry(kind, this)
    {}

    uint32_t getTypeCode() const override { return type; }
    // The GUID is offered under this one property, so a query for another id finds none.
    std::optional<tGUID> getGUIDProperty(uint32_t id) const override { return id == 18756 ? guid : std::nullopt; }
    void setNodeValue(uint32_t, uint32_t, int32_t&) override {}

    uint32_t type;
    std::optional<tGUID> guid;
    // Declared last, the entry is made after the type and GUID that the tree may ask for, and goes
    // before them.
    tDeviceTree::tEntry entry;
};

int32_t codeOfFailedQuery()
{
    tStatus2 status;
    EXPECT_EQ(queryDeviceTree(wanted, status), nullptr);
    return status.code();
}

}

TEST(DeviceTree, findsTheFirstNodeOfTheRightKindTypeAndGUID)
{
    // Each decoy misses in some respect. The foreign one has no GUID either, which must not matter
    // since its type already rules it out.
    const tNode otherKind(0x20646171, wanted, 3), otherType(1, wanted), foreign(1, {}), otherDevice(0x20646171, other);
    for (const uint32_t type : {0x20646171u, 0x64617178u, 0x75736572u})
    {
        EXPECT_EQ(codeOfFailedQuery(), 50002);
        // Two equal matches show that the earlier one wins.
        const tNode first(type, wanted), second(type, wanted);
        expectEveryRefusedAllocationReported([&] {
            tStatus2 status;
            const iDeviceTreeNode* found = queryDeviceTree(wanted, status);
            EXPECT_EQ(found, status.isError() ? nullptr : &first);
            return status.code();
        });
    }
}

TEST(DeviceTree, aBrokenNodeEndsTheSearch)
{
    {
        const tDeviceTree::tEntry withoutInterface(4, nullptr);
        // A perfect match behind the broken entry proves that the search stops there instead of
        // skipping it.
        const tNode behind(0x20646171, wanted);
        EXPECT_EQ(codeOfFailedQuery(), -50004);
    }
    // Unlike the foreign node above, this one has a matching type, so its missing GUID is an
    // error.
    const tNode withoutGUID(0x20646171, {}), behind(0x20646171, wanted);
    EXPECT_EQ(codeOfFailedQuery(), -50104);
}

TEST(DeviceTree, aMachineWithoutOneHasNoNodes)
{
    const tNode node(0x20646171, wanted);
    tDeviceTree::setAvailable(false);
    EXPECT_EQ(codeOfFailedQuery(), 50002);
    // The switch is shared by all tests of the process, so it must be put back.
    tDeviceTree::setAvailable(true);
}
