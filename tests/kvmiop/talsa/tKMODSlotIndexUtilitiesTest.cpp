/*
 * Checks the conversion between logical slot numbers and physical positions in both directions,
 * first on hand-made chassis descriptions and then on the products of the catalogue. Good pairs
 * have to convert into each other with status 0. Bad input has to give the fixed results 0 and -1
 * with an error status; since 0 is also a real position, the status is what tells the two apart.
 */
#include "kvmiop/talsa/tKMODSlotIndexUtilities.h"

#include "numbers/others.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

namespace
{

using namespace nKVMEX100::tKMODSlotIndexUtilities;
using namespace nKVMRX100;

// A segment takes 4 positions and holds 3 slots, so logical 5 is at 5 / 3 * 4 + 5 % 3 = 6, and
// positions 3 and 7 hold no slot.
constexpr tChassisCaps twoSegments{{.slotPositions = 8, .moduleSlots = 6, .slotStride = 4, .slotsPerSegment = 3}};
constexpr tChassisCaps withoutStride{{.slotPositions = 8, .slotsPerSegment = 3}};
constexpr tChassisCaps withoutSlots{{.slotPositions = 8, .slotStride = 4}};

TEST(SlotIndex, skipsThePositionsBetweenSegments)
{
    const tProductDescriptor chassis{.chassisCaps = &twoSegments};
    for (const auto& [logical, physical] : {std::pair(0, 0u), {2, 2}, {3, 4}, {5, 6}})
    {
        tStatus2 status;
        EXPECT_EQ(toPhysicalSlotIndex(chassis, logical, status), physical);
        EXPECT_EQ(toLogicalSlotIndex(chassis, physical, status), logical);
        EXPECT_EQ(status.code(), 0);
    }
}

TEST(SlotIndex, refusesWhatIsNoSlotOfTheChassis)
{
    const struct
    {
        const tChassisCaps* caps;
        uint32_t logical, physical;
    } cases[] = {{&twoSegments, specialValue::none, 3},
                 {&twoSegments, 6, 7},
                 {&twoSegments, 0xC0000000, 8}, // would wrap round to position 0
                 {&withoutStride, 0, 0},
                 {&withoutSlots, 0, 0},
                 {nullptr, 0, 0}};
    for (const auto& [caps, logical, physical] : cases)
    {
        // With one shared status, the error of the first call could hide that the second reported
        // none.
        tStatus2 toPhysical, toLogical;
        EXPECT_EQ(toPhysicalSlotIndex({.chassisCaps = caps}, logical, toPhysical), 0u);
        EXPECT_EQ(toLogicalSlotIndex({.chassisCaps = caps}, physical, toLogical), -1);
        EXPECT_EQ(toPhysical.code(), statuses::internalFault);
        EXPECT_EQ(toLogical.code(), statuses::internalFault);
    }
}

TEST(SlotIndex, reachesEverySlotOfEveryChassisInTheCatalogue)
{
    // A product without chassisCaps is skipped, because the condition tests the pointer before it
    // reads moduleSlots.
    for (const tProductDescriptor& product : productDescriptors())
        for (uint32_t slot = 0; product.chassisCaps && slot < product.chassisCaps->moduleSlots; ++slot)
        {
            tStatus2 status;
            EXPECT_EQ(toLogicalSlotIndex(product, toPhysicalSlotIndex(product, slot, status), status), int32_t(slot))
                << product.productName.c_str();
        }
}

}
