#include "kvfwku/tSettingsRecord.h"

#include "fixtures/typedStreams.h"
#include "kvobxu/byteStreams.h"
#include "os/allocationScript.h"

namespace
{

struct tEntry
{
    uint32_t width = 3;
    bool enabled = true;
    uint32_t notStreamed = 7;
    tVector<uint16_t> codes;
    void fields(tFields& f) { f(lowByte(width), enabled, codes); }
};
constexpr size_t smallestEntryBytes = 6;

struct tSampleSettings : tSettingsRecord<tSampleSettings>
{
    uint32_t first = 1;
    tVector<tEntry> entries;
    tEntry nested;
    uint32_t last = 2;
    void fields(tFields& f) { f(first, entries, nested, last); }
};

struct tDerivedSettings : tSettingsRecord<tDerivedSettings, tSampleSettings>
{
    tVector<tGeneralIdentifier> resources;
    void fields(tFields& f) { f(resources); }
};

const tRegistration<tSampleSettings> sample{"nRecordTest::tSampleSettings"};
const tRegistration<tDerivedSettings> derived{"nRecordTest::tDerivedSettings"};

tStatus2 statusWith(int32_t code)
{
    tStatus2 status;
    report(status, code);
    return status;
}

TEST(SettingsRecord, narrowFieldsTravelAsOneByteAndUnlistedOnesOnlyInCopies)
{
    tSampleSettings sent;
    sent.entries.append({.width = 0x1234, .enabled = false, .notStreamed = 8, .codes = {}});
    tStatus2 status;
    tTypedValues stream = typedStreamOf(sent, status);
    ASSERT_EQ(stream[2], "u8=52");
    ASSERT_EQ(stream[3], "u8=0");

    stream[3] = "u8=200";
    tSampleSettings received;
    tTypedReader reader(stream);
    received.readExternal(reader, status);
    EXPECT_EQ(received.entries[0].width, 0x34u);
    EXPECT_EQ(typedStreamOf(received, status)[3], "u8=1");
    EXPECT_EQ(received.entries[0].notStreamed, 7u);

    const auto clone = cloneOf(sent, status);
    EXPECT_EQ(clone->entries[0].width, 0x1234u);
    EXPECT_EQ(clone->entries[0].notStreamed, 8u);
}

TEST(SettingsRecord, aWarningStopsNothingAndAnErrorEverything)
{
    tSampleSettings record;
    tStatus2 warning = statusWith(statuses::endOfBlock);
    record.setRuntimePrimitiveID(5, warning);
    const tTypedValues stream = typedStreamOf(record, warning);
    EXPECT_EQ(stream.back(), "u32=5");
    EXPECT_TRUE(record.clone(warning));
    EXPECT_EQ(warning.code(), statuses::endOfBlock);

    tStatus2 error = statusWith(statuses::internalFault);
    tTypedReader reader(stream);
    record.setRuntimePrimitiveID(6, error);
    record.readExternal(reader, error);
    EXPECT_FALSE(record.clone(error));
    EXPECT_EQ(error.code(), statuses::internalFault);
    EXPECT_EQ(typedStreamOf(record, warning), stream);
}

TEST(SettingsRecord, aListWithoutMemoryDeepInsideStopsWritingReadingAndCloningUntilItIsCleared)
{
    tSampleSettings record;
    record.entries.resize(2);
    record.entries[1].codes.markAllocationFailed();

    tStatus2 writing, reading, cloning;
    EXPECT_EQ(typedStreamOf(record, writing), tTypedValues());
    tTypedReader reader({"u32=9"});
    record.readExternal(reader, reading);
    EXPECT_FALSE(reader.isAtEnd());
    EXPECT_FALSE(record.clone(cloning));
    for (const tStatus2& status : {writing, reading, cloning}) EXPECT_EQ(status.code(), statuses::outOfMemory);

    record.entries.clear();
    EXPECT_FALSE(record.allocationFailed());
}

TEST(SettingsRecord, refusesACountThatTheStreamCannotHoldBeforeItTakesMemory)
{
    constexpr uint8_t room = 10;
    for (const uint8_t count : {room, uint8_t{room + 1}})
    {
        // The entries use up the stream, so the fields behind them are past its end.
        std::vector<uint8_t> bytes(8 + room * smallestEntryBytes);
        bytes[4] = count;
        tSampleSettings record;
        record.entries.resize(1);
        tStatus2 status;
        nKVOBX100::tByteReader reader(bytes);
        const uint64_t askedBefore = nAllocationScript::askedByThisThread().bytes;
        record.readExternal(reader, status);

        const bool fits = count == room;
        EXPECT_EQ(status.code(), fits ? statuses::endOfBlock : statuses::outOfMemory);
        EXPECT_EQ(record.entries.size(), fits ? room : 0);
        EXPECT_EQ(record.last, fits ? 0u : 2u);
        EXPECT_EQ(nAllocationScript::askedByThisThread().bytes - askedBefore >= room * sizeof(tEntry), fits);
    }
}

TEST(SettingsRecord, takesAListOfEmptyElementsThatFillsTheStream)
{
    struct tEveryKind
    {
        tGeneralIdentifier resource;
        tGUID device;
        tNarrowString narrow;
        tCaseInsensitiveWString wide;
        std::array<double, 2> values{};
        tEntry nested;
        void fields(tFields& f) { f(resource, device, narrow, wide, values, nested); }
    };
    tVector<tEveryKind> sent, received;
    sent.resize(3);
    tStatus2 status;
    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter writer(bytes);
    nKVRTL100::writeRecord(sent, writer, status);
    nKVOBX100::tByteReader reader(bytes);
    nKVRTL100::readRecord(received, reader, status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(received.size(), 3u);
}

TEST(SettingsRecord, afterAFailedReadNumbersAreZeroAndNestedRecordsUntouched)
{
    tSampleSettings record;
    tTypedReader reader({"u32=9"});
    tStatus2 status;
    record.readExternal(reader, status);
    EXPECT_EQ(status.code(), statuses::internalFault);
    EXPECT_EQ(record.first, 9u);
    EXPECT_EQ(record.nested.width, 3u);
    EXPECT_EQ(record.last, 0u);
}

TEST(SettingsRecord, streamingAllocatesOnlyTheListsThatAreRead)
{
    tSampleSettings sent;
    sent.entries.resize(50);
    sent.nested.codes.resize(50);
    std::array<uint8_t, 1000> bytes{};
    nKVOBX100::tByteWriter writer(bytes);
    nKVOBX100::tByteReader reader(bytes);
    tStatus2 status;

    const uint64_t before = nAllocationScript::askedByThisThread().requests;
    sent.writeExternal(writer, status);
    tSampleSettings().readExternal(reader, status);
    EXPECT_EQ(nAllocationScript::askedByThisThread().requests - before, 2u);
    EXPECT_EQ(status.code(), 0);
}

TEST(SettingsRecord, aDerivedRecordIsItsBaseTooAndStreamsItLast)
{
    tDerivedSettings record;
    record.first = 9;
    tStatus2 status;
    const auto clone = cloneOf<tSampleSettings>(record, status);
    EXPECT_TRUE(castTo<tDerivedSettings>(clone.get()));
    EXPECT_EQ(typedStreamOf(*clone, status),
              (tTypedValues{"u32=0", "u32=9", "u32=0", "u8=3", "u8=1", "u32=0", "u32=2", "u32=4294967295"}));

    EXPECT_FALSE(newInstanceOf<tDerivedSettings>("nRecordTest::tSampleSettings", status));
    EXPECT_EQ(status.code(), statuses::wrongInterface);
}

TEST(SettingsRecord, itsResourcesAreTheIdentifiersThatWereFilled)
{
    tDerivedSettings record;
    tStatus2 status;
    record.resources.resize(3);
    record.resources[0].assign({}, "AITiming", 0, status);
    record.resources[2].assign({}, "AITiming", 1, status);
    EXPECT_EQ(record.getResources(status),
              (tVector<const tGeneralIdentifier*>{&record.resources[0], &record.resources[2]}));
}

}
