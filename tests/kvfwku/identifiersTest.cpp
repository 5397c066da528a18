#include "kvfwku/identifiers.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/typedStreams.h"
#include "kvfwku/tEnvironmentID.h"

using namespace nKVRTL100;

namespace
{

constexpr tGUID chassis = tGUID::fromText("F39B43AD-97EF-3AFC-6A55-A74AE9A6B459");

TEST(GeneralIdentifier, isEqualOnlyInDeviceNameAndIndex)
{
    tStatus2 status;
    const tGeneralIdentifier timing(chassis, "AOTiming", 1, status);
    const tGeneralIdentifier same(chassis, "AOTiming", 1, status);
    EXPECT_TRUE(timing.equalTo(&same));
    EXPECT_EQ(timing.getHashCode(), same.getHashCode());

    for (const tGeneralIdentifier& other :
         {tGeneralIdentifier({}, "AOTiming", 1, status), tGeneralIdentifier(chassis, "aoTiming", 1, status),
          tGeneralIdentifier(chassis, "AOTiming", -1, status)})
    {
        EXPECT_FALSE(timing.equalTo(&other));
        EXPECT_NE(timing.getHashCode(), other.getHashCode());
    }
    const tNumberIdentifier number;
    EXPECT_FALSE(timing.equalTo(&number));
    EXPECT_FALSE(timing.equalTo(nullptr));
}

TEST(GeneralIdentifier, reportsANameWithoutMemory)
{
    expectEveryRefusedAllocationReported([] {
        tStatus2 status;
        const tGeneralIdentifier identifier(chassis, "kMODCartridgeMiscellaneous", 0, status);
        return status.code();
    });
}

TEST(EnvironmentID, differsInEitherWordAndInItsBytes)
{
    tStatus2 status;
    const tEnvironmentID driver(2, 0, status);
    EXPECT_FALSE(driver != tEnvironmentID::kernelMode());
    EXPECT_TRUE(driver != tEnvironmentID::userMode());
    EXPECT_TRUE(driver != tEnvironmentID(2, 1, status));

    tEnvironmentID one = driver, two = driver;
    one.bytes = {1};
    two.bytes = {1, 0};
    EXPECT_TRUE(one != two);
    two.bytes = {2};
    EXPECT_TRUE(one != two);

    tEnvironmentID received;
    tTypedReader reader(typedStreamOf(two, status));
    received.readExternal(reader, status);
    EXPECT_TRUE(received == two);
}

TEST(EnvironmentID, reportsALackOfMemoryWhenMadeAndCopied)
{
    const tVector<uint8_t> bytes{1, 2};
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        tEnvironmentID environment(1, 0, status);
        copyVectorWithStatus(environment.bytes, bytes, status);
        EXPECT_EQ(environment.bytes == bytes, !status.isError());
        return status.code();
    });
}

}
