/*
 * Checks the reading of module EEPROM images: bounds, checksums, field addresses for each format,
 * and the search for sections and texts. Tests start from a sound simulated image, change words or
 * single bits in it, and recompute the checksum where the change should pass as valid. The image
 * is then wrapped in a data source, given to the retriever and its header parsed, after which
 * fields and sections can be asked for. Problems show in one status, which tests empty between
 * steps when they expect several.
 */
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"

#include "eepromImage.h"
#include "fixtures/descriptionText.h"
#include "fixtures/products.h"
#include "fixtures/refusedAllocations.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

using namespace nKVMDP100;
using nSimulation::tBytes;

namespace
{

constexpr uint32_t trailer = 992, checksumRecord = 1020;
constexpr tGUID device = tGUID::fromText("00000000-0000-0000-0000-000000000007");

// Of 1024 bytes, with 64 of calibration data.
struct tImage
{
    explicit tImage(uint32_t moduleID = 0x1234)
        : bytes(nSimulation::newEEPROMImage(productNamed("kMOD-Q142"), moduleID))
    {}

    // Stores a word with its high byte first and leaves the checksum as it was. Returns the image,
    // so that calls can be chained.
    tImage& set(uint32_t address, uint16_t word)
    {
        bytes[address] = static_cast<uint8_t>(word >> 8);
        bytes[address + 1] = static_cast<uint8_t>(word);
        return *this;
    }
    // Continues the checksum of header bytes 2 to 47 over the trailer and stores it at
    // checksumRecord. It has to come after the changes it is to cover, and a moved or shorter
    // trailer needs its own address and length.
    tImage& reseal(uint32_t trailerAt = trailer, uint32_t trailerBytes = 10)
    {
        const uint16_t ofHeader = checksum16(std::span(bytes).subspan(2, 46));
        return set(checksumRecord, checksum16(std::span(bytes).subspan(trailerAt, trailerBytes), ofHeader));
    }

    tBytes bytes;
};

struct tParsed
{
    explicit tParsed(const tImage& image, bool overrides = false, bool offline = false)
        : data(image.bytes, status), reader(&data, static_cast<uint32_t>(image.bytes.size()), offline, device, status)
    {
        // Has to precede the parsing, which is where the loading errors arise.
        reader.overrideLoadingErrors(overrides);
        reader.parseHeader(status);
    }
    // Empties the status as well, so that an expected error does not affect the next step.
    int32_t takeCode() { return std::exchange(status, {}).code(); }

    // Members are built in this order: the data reports into the status, and the reader takes the
    // address of the data.
    tStatus2 status;
    tKFPXVectorEEPROMData data;
    tKFPX_EEPROMDataRetriever reader;
};

}

TEST(EEPROMImage, checksumsAndNumbersAreTheKnownOnes)
{
    const uint8_t digits[] = {'1', '2', '3', '4', '5', '6', '7', '8', '9'};
    EXPECT_EQ(checksum8(digits), 0xFB);
    EXPECT_EQ(checksum16(digits), 0x52AC);

    tStatus2 status;
    // The high byte comes first, so the four bytes are 0xFFFFFE0C, which is -500. Three bytes are
    // too few for the number and give 0 with an error.
    const uint8_t bytes[] = {0xFF, 0xFF, 0xFE, 0x0C};
    EXPECT_EQ(readI32(bytes, status), -500);
    EXPECT_EQ(readU16(std::span(bytes).last(2), status), 0xFE0C);
    EXPECT_EQ(readI32(std::span(bytes).first(3), status), 0);
    EXPECT_EQ(status.code(), statuses::eepromUnreadable);
}

TEST(EEPROMImage, isReadOnlyWithinItsBounds)
{
    const uint8_t bytes[] = {1, 2, 3};
    const auto read = [&](uint32_t offset, uint32_t count, bool hasBuffer = true) {
        tStatus2 status;
        uint8_t buffer[3];
        tKFPXVectorEEPROMData(bytes, status).read(offset, count, hasBuffer ? buffer : nullptr, status);
        return status.code();
    };
    EXPECT_EQ(read(1, 3), statuses::imageAddressOutOfRange);
    // In 32 bits the end of this range would wrap to 1 and seem to lie within the three bytes.
    EXPECT_EQ(read(0xFFFFFFFF, 2), statuses::imageAddressOutOfRange);
    EXPECT_EQ(read(0, 1, false), statuses::missingObject);
    expectEveryRefusedAllocationReported([&] { return read(1, 2); });

    tStatus2 empty, missing;
    tKFPXVectorEEPROMData none({}, empty);
    tKFPX_EEPROMDataRetriever reader(nullptr, 0, false, device, missing);
    EXPECT_EQ(empty.code(), statuses::internalFault);
    EXPECT_EQ(missing.code(), statuses::internalFault);
}

TEST(EEPROMImage, thatOfEveryNewModuleIsSoundInAllSections)
{
    for (const auto& product : nKVMRX100::productDescriptors())
    {
        if (!product.eepromCaps) continue;
        SCOPED_TRACE(product.productName.c_str());
        tImage image;
        image.bytes = nSimulation::newEEPROMImage(product, 0x4321);
        tParsed parsed(image);
        // Nothing empties the status in this loop, so the 0 expected at the end covers the
        // parsing, the five sections and the field.
        for (uint32_t section = 0; section <= 4; ++section)
            parsed.reader.verifySection(tEEPROMSection{section}, parsed.status);
        EXPECT_EQ(parsed.reader.contents().modelCode, 0x4321u);
        EXPECT_EQ(parsed.reader.readField(tEEPROMField::modelNumber, parsed.status),
                  product.moduleCaps->modelDesignation);
        EXPECT_EQ(parsed.status.code(), 0);
    }
}

TEST(EEPROMImage, eachFormatHasItsFieldsWhereTheyBelong)
{
    // Each row lists the addresses by field number. A field that its format lacks must answer 0
    // together with an error, so none serves as marker and as expected answer.
    constexpr uint32_t none = 0;
    const std::pair<uint16_t, std::vector<uint32_t>> cases[] = {
        {0x0101, {1020, 84, 86, 48, 4, 20, 1022, 173, 97, 22, 992, 10, 1000, 994, 6, 996, none, 2, 998, 8, none}},
        {0x0102, {1020, 84, 86, 48, 4, 20, 1022, 181, 101, 22, 992, 10, 1000, 994, 6, 996, none, 2, 998, 8, none}},
        {0x0103, {1020, 84, 86, 48, 4, 20, 1022, 181, 101, 22, 992, 10, 1000, 994, 6, 996, 257, 2, 998, 8, none}},
        {0x0104, {1020, none, none, 48, 4, 20, 1022, none, none, 22, 992, 10, 1000, 994, 6, 996, none, 2, 998, 8}}};
    for (const auto& [format, addresses] : cases)
    {
        // The format word at 48 lies just past the bytes under the header's checksum, so the image
        // needs no new one.
        tParsed parsed(tImage().set(48, format));
        ASSERT_EQ(parsed.takeCode(), 0);
        for (uint32_t field = 0; field < addresses.size(); ++field)
        {
            SCOPED_TRACE(testing::Message() << "format " << format << ", field " << field);
            EXPECT_EQ(parsed.reader.getFieldAddress(tEEPROMField{field}, parsed.status), addresses[field]);
            EXPECT_EQ(parsed.takeCode(), addresses[field] == none ? statuses::eepromUnreadable : 0);
        }
    }

    // Braces, because with parentheses this would declare a function.
    tParsed parsed{tImage()};
    // By kind of text, as address and size. The second begins at 1002, right after the ten bytes
    // of the trailer at 992, and is empty. The last kind does not exist.
    const std::pair<uint32_t, uint32_t> texts[] = {{50, 10}, {1002, 0}, {60, 10}, {70, 10}, {0, 0}};
    for (uint32_t kind = 0; kind < std::size(texts); ++kind)
    {
        const tEEPROMLocation place = parsed.reader.getSectionLocation(tEEPROMText{kind}, parsed.status);
        EXPECT_EQ(std::pair(place.address, place.size), texts[kind]);
        EXPECT_EQ(parsed.takeCode(), kind == 4 ? statuses::eepromUnreadable : 0);
    }
}

TEST(EEPROMImage, anyChangeInHeaderOrTrailerIsNoticedUnlessErrorsAreOverridden)
{
    // The three ranges are the checksummed header, the trailer and the checksum record. One bit in
    // one byte is flipped at a time, and after the error the contents must look as if nothing had
    // been parsed.
    for (const auto& [first, end] : {std::pair(2u, 48u), {trailer, trailer + 10}, {checksumRecord, 1024u}})
        for (uint32_t address = first; address < end; ++address)
        {
            SCOPED_TRACE(address);
            tImage image;
            image.bytes[address] ^= 1;
            tParsed parsed(image);
            EXPECT_TRUE(parsed.status.isError());
            EXPECT_FALSE(parsed.reader.contents().hasHeader);
            EXPECT_EQ(parsed.reader.contents().areaStart, absent);
        }

    // The checksum is left stale on purpose of the case, and word 22, the address of the trailer,
    // points outside the image. With errors overridden the trailer is still found at 992, while
    // offline nothing is parsed and no error arises.
    const tImage unknown = tImage().set(20, 0x0202).set(22, 0xFFFF);
    tParsed refused(unknown), overridden(unknown, true), offline(unknown, false, true);
    EXPECT_EQ(refused.status.code(), statuses::eepromUnreadable);
    EXPECT_TRUE(mentions(refused.status, "000000000007"));
    EXPECT_EQ(overridden.status.code(), 0);
    EXPECT_EQ(overridden.reader.contents().trailerAddress, trailer);
    EXPECT_EQ(overridden.reader.contents().internalCalibrationBlock, 168u);
    EXPECT_EQ(offline.status.code(), 0);
    EXPECT_FALSE(offline.reader.contents().hasHeader);
}

TEST(EEPROMImage, aTrailerWithinTheHeaderLeavesNoCalibrationArea)
{
    // The trailer now takes bytes 40 to 47 and so ends where the header does. Those bytes enter
    // the checksum twice, once with the header and once as the trailer.
    const tImage image = tImage().set(22, 40).set(40, 8).set(46, checksumRecord).reseal(40, 8);
    tParsed parsed(image), overridden(image, true);
    EXPECT_EQ(parsed.status.code(), 0);
    EXPECT_EQ(parsed.reader.contents().areaStart, absent);
    EXPECT_EQ(overridden.reader.contents().areaStart, 48u);
}

TEST(EEPROMImage, twoEarlyModelsHaveOneByteForTheSizeOfTheTrailersSection)
{
    for (const auto& [model, isEarly] : {std::pair(28836u, true), {28837u, true}, {28838u, false}})
    {
        // The bytes at 1000 and 1001 are 5 and 0. An early model reads only the first, so its
        // section has 5 bytes and starts at 1001, and its checksum covers nine bytes of trailer.
        // The other model reads both as 0x500 and starts at 1002.
        tParsed parsed(tImage(model).set(trailer + 8, 0x0500).reseal(trailer, isEarly ? 9 : 10));
        const tEEPROMLocation place = parsed.reader.getSectionLocation(tEEPROMText::trailerSection, parsed.status);
        EXPECT_EQ(parsed.status.code(), 0);
        EXPECT_EQ(place.size, isEarly ? 5u : 0x500u);
        EXPECT_EQ(place.address, isEarly ? 1001u : 1002u);
    }
}

TEST(EEPROMImage, aDamagedSectionGivesTheWarningOfItsChecksum)
{
    // One address inside each section, in the order of the section numbers. They lie outside
    // header and trailer, so the parsing itself still succeeds.
    const uint32_t withinSection[] = {83, 100, 166, 180, 246};
    for (uint32_t damaged = 0; damaged < std::size(withinSection); ++damaged)
    {
        tImage image;
        image.bytes[withinSection[damaged]] ^= 0x10;
        tParsed parsed(image);
        for (uint32_t section = 0; section < std::size(withinSection); ++section)
        {
            parsed.reader.verifySection(tEEPROMSection{section}, parsed.status);
            // Only the damaged section may warn, with 200046 for sections 2 and 4 and 200047 for
            // the others. Taking the code empties the status before the next section is verified.
            EXPECT_EQ(parsed.takeCode(), section != damaged ? 0 : section == 2 || section == 4 ? 200046 : 200047);
        }
    }
}
