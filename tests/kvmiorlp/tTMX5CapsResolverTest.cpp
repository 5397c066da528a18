/*
 * Creates the timing capabilities resolver by its class name and asks it for products by ID and by
 * name. Both ways must lead to the very object in the catalogue and to the same code.
 */
#include "kvtmx5ru/iTMX5CapsResolver.h"

#include "fixtures/products.h"
#include "kvobxu/tClass.h"

#include <gtest/gtest.h>

namespace
{

TEST(TimingChipCapsResolver, answersByIDAndByName)
{
    tStatus2 created;
    const auto resolver = newInstanceOf<nKVTMX5R100::iTMX5CapsResolver>("nKVMRX100::tTMX5CapsResolver", created);
    ASSERT_NE(resolver, nullptr);

    // A product without a timing chip, such as kMOD-Q142, gives null without an error; unsupported
    // and unknown products give null with one.
    const struct
    {
        uint32_t id;
        const char* name;
        const nKVTMX5RLP100::tTMX5Caps* caps;
        int32_t code;
    } cases[] = {{0x7739, "kMOD-Q123", productWithID(0x7739).timingChipCaps, 0},
                 {0x7903, "kFPX-Q108", productWithID(0x7903).timingChipCaps, 0},
                 {0x72C5, "kMOD-Q142", nullptr, 0},
                 {0x71E7, "kMOD-Q173", nullptr, statuses::productUnsupported},
                 {0x1234, "kMOD", nullptr, statuses::productNotFound}};
    for (const auto& c : cases)
    {
        tStatus2 byID, byName;
        EXPECT_EQ(resolver->getTimingCapsByProductID(nullptr, c.id, byID), c.caps) << c.name;
        EXPECT_EQ(resolver->getTimingCapsByName(c.name, byName), c.caps) << c.name;
        EXPECT_EQ(byID.code(), c.code);
        EXPECT_EQ(byName.code(), c.code);
    }
}

}
