/*
 * Checks the hashes that give attribute ids their places and the map that stores attributes by
 * them. A map is first initialized with the hash of an expert, then attributes are added, and
 * after that they can be looked up, marked and exported. The hash decides which ids a map accepts
 * and in which order it exports them.
 */
#include "kvmiox/tMIOAttributeMap.h"

#include "fixtures/refusedAllocations.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvobxu/byteStreams.h"

using namespace nKVMEX100;
using namespace nKVMEX100::hashes;
using nKVEXL200::tAttribute;

// A hash with n ids has to use the places 0 to n - 1 once each, so that a map needs neither spare
// places nor a search for collisions.
TEST(AttributeHash, givesEachServedIDAPlaceOfItsOwn)
{
    const struct
    {
        tAttributeHash hash;
        size_t count;
    } cases[] = {
        {tAIWiringSubExpertAttributeHash(), 12},
        {tKMODCartridgeAIChannelExpertAttributeHash(), 79},
        {tKMODCartridgeAIDeviceExpertAttributeHash(), 13},
        {tKMODCartridgeAITimingExpertAttributeHash(), 33},
        {tKMODChassisAIChannelExpertAttributeHash(), 16},
        {tKMODChassisAIDeviceExpertAttributeHash(), 32},
        {tKMODChassisAITimingExpertAttributeHash(), 169},
        {tKMODCartridgeAOChannelExpertAttributeHash(), 24},
        {tKMODCartridgeAODeviceExpertAttributeHash(), 4},
        {tKMODCartridgeAOTimingExpertAttributeHash(), 12},
        {tKMODChassisAOChannelExpertAttributeHash(), 14},
        {tKMODChassisAODeviceExpertAttributeHash(), 15},
        {tKMODChassisAOTimingExpertAttributeHash(), 87},
        {tKMODCartridgeCIChannelExpertAttributeHash(), 16},
        {tKMODCartridgeCIDeviceExpertAttributeHash(), 1},
        {tKMODCartridgeCITimingExpertAttributeHash(), 12},
        {tKMODChassisCIChannelExpertAttributeHash(), 12},
        {tKMODChassisCIDeviceExpertAttributeHash(), 7},
        {tKMODChassisCITimingExpertAttributeHash(), 103},
        {tKMODDutyCycleMeasurementExpertAttributeHash(), 6},
        {tKMODEventCountingExpertAttributeHash(), 36},
        {tKMODFrequencyMeasurementExpertAttributeHash(), 24},
        {tKMODPositionMeasurementExpertAttributeHash(), 25},
        {tKMODPulseWidthMeasurementExpertAttributeHash(), 7},
        {tKMODVelocityMeasurementExpertAttributeHash(), 17},
    };
    for (const auto& [hash, count] : cases)
    {
        std::vector<int> uses(count);
        // An index beyond the count makes at() throw, so a place outside the table fails the test
        // as well.
        for (uint32_t id = 0; id < 13000; ++id)
            if (hash.indexOf(id) != tAttributeHash::notServed) ++uses.at(hash.indexOf(id));
        EXPECT_EQ(uses, std::vector<int>(count, 1));
    }
    // Equals 12493 in its lower 16 bits, so a hash that cut ids to 16 bits would take it for that
    // one.
    EXPECT_EQ(tKMODCartridgeCIDeviceExpertAttributeHash().indexOf(0x10000 + 12493), tAttributeHash::notServed);
}

TEST(AttributeMap, findsWhatWasAddedAndRefusesAStrangeOrSecondAttribute)
{
    // The expected refusals get statuses of their own, since an error in the shared one would
    // reach the calls after it.
    tStatus2 status, strange, twice, wrongType;
    tMIOAttributeMap map;
    tAttribute<double> first(12430), second(12430), other(6343);
    map.initialize(nullptr, tKMODDutyCycleMeasurementExpertAttributeHash(), status);
    map.addAttribute(first, status);
    map.addAttribute(second, twice);
    map.addAttribute(other, strange);

    // This map answers with the attribute whatever the channel is called.
    EXPECT_EQ(map.getAttributePtr(12430, u"any channel", status), &first);
    EXPECT_EQ(typedAttribute<double>(map, 12430, status), &first);
    // An id that was never added gives null without an error, and so does 6343 below, which the
    // hash does not serve at all.
    EXPECT_EQ(map.getAttributePtr(12431, status), nullptr);
    EXPECT_EQ(map.getAttributePtr(6343, status), nullptr);
    EXPECT_EQ(readSyncRole(map, status), 0);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(std::pair(strange.code(), strange.line()), std::pair(statuses::internalFault, 84u));
    // The second attribute with the same id is refused, and the first keeps its place.
    EXPECT_EQ(std::pair(twice.code(), twice.line()), std::pair(statuses::internalFault, 90u));
    EXPECT_EQ(typedAttribute<int32_t>(map, 12430, wrongType), nullptr);
    EXPECT_EQ(wrongType.code(), statuses::wrongInterface);
}

TEST(AttributeMap, exportsTheUsersValuesInTheOrderOfTheExpertsList)
{
    // The bytes are big-endian: 0x30A2 is 12450 and 0x308F is 12431, and each entry ends with the
    // value 7.
    const tVector<uint8_t> expected{0, 0, 0x30, 0xA2, 0, 2, 0, 0, 0, 1, 0, 0, 0, 7, // 12450
                                    0, 0, 0x30, 0x8F, 0, 2, 0, 0, 0, 1, 0, 0, 0, 7};
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        tMIOAttributeMap map;
        map.initialize(nullptr, tKMODDutyCycleMeasurementExpertAttributeHash(), status);
        // Added as 12431, 12450, 12434. The export puts 12450 first, so it follows neither the
        // order of adding nor that of the numbers, and it leaves out 12434, which an expert set.
        tAttribute<uint32_t> last(12431), first(12450), byExpert(12434);
        for (auto* attribute : {&last, &first, &byExpert})
        {
            map.addAttribute(*attribute, status);
            attribute->set(attribute == &byExpert ? attributeState::setByExpert : attributeState::setByUser, 7, status);
        }
        // Marks the value set by the expert too, although that one is not exported.
        map.markAllAttributes(status);
        tVector<uint8_t> bytes;
        nKVOBX100::tByteWriter out(bytes, std::endian::big);
        map.exportUserDesiredValues(out, status);
        // After a refused allocation the bytes may be incomplete, so just the code is handed back.
        if (status.isError()) return status.code();

        EXPECT_TRUE(bytes == expected);
        EXPECT_TRUE(last.verified && first.verified && byExpert.verified);
        return 0;
    });
}
