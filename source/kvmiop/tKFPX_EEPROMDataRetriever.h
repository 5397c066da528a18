// The layout of a module's EEPROM, read from a copy in memory. It has a header with the module's identity, a
// calibration area, and a trailer with the header's checksum. The area starts with the passwords. Then come a block for
// the external calibration and one for self-calibration, each with its date and its calibration data. Numbers have
// their most significant byte first.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <span>

namespace nKVMDP100
{

// This word of the header tells which variant of its product the module is.
inline constexpr uint32_t moduleIDAddress = 6;
// This word of the header has the number in the name of the module's product.
inline constexpr uint32_t modelNumberAddress = 10;

// Each reads a number from the start of the bytes. Too few bytes are eepromUnreadable.
uint16_t readU16(std::span<const uint8_t>, tStatus2&);
int32_t readI32(std::span<const uint8_t>, tStatus2&);

// CRCs of 16 and 8 bits. A sum over several pieces goes on from the sum so far.
uint16_t checksum16(std::span<const uint8_t>, uint16_t soFar = 0xFFFF);
uint8_t checksum8(std::span<const uint8_t>, uint8_t soFar = 0xFF);

// All the bytes as one number, the most significant first.
constexpr uint64_t numberIn(std::span<const uint8_t> bytes)
{
    uint64_t number = 0;
    for (const uint8_t byte : bytes) number = number << 8 | byte;
    return number;
}

// Where a retriever reads an image from.
class iKFPX_EEPROMData
{
public:
    virtual ~iKFPX_EEPROMData() = default;
    virtual void read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2&) const = 0;
};

// An image that has its own copy of the bytes.
class tKFPXVectorEEPROMData final : public iKFPX_EEPROMData
{
public:
    tKFPXVectorEEPROMData(std::span<const uint8_t> bytes, tStatus2&);
    void read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2&) const override;

private:
    tVector<uint8_t> _bytes;
};

// The offset or address of what a layout doesn't have.
inline constexpr uint32_t absent = 0xFFFFFFFF;

// Where the items of a calibration block stand, as offsets within it. The metadata run from the block's start to their
// checksum. One byte of checksum follows the data.
struct tEEPROMBlockLayout
{
    uint32_t time = absent;
    uint32_t temperature = absent;
    uint32_t reference = absent;
    uint32_t checksum = absent;
    uint32_t data = absent;
};

// There are several formats of the calibration area. The first word of an area tells its format.
struct tEEPROMAreaLayout
{
    uint16_t format;
    tEEPROMBlockLayout block; // External and self-calibration have the same layout.
    tEEPROMBlockLayout thirdBlock{};
};

// The 16-bit words of the layout. Nothing is known of the spare ones but where they are.
enum class tEEPROMField : uint32_t
{
    headerChecksum,
    calibrationDataLength,
    areaChecksum,
    areaFormat,
    headerSpare4,
    headerFormat,
    secondMarker,
    selfCalibrationChecksum,
    externalCalibrationChecksum,
    trailerPointer,
    trailerByteCount,
    modelNumber,
    trailerSectionSize,
    trailerSpare2,
    modelCode,
    trailerSpare4,
    thirdBlockChecksum,
    firstMarker,
    checksumPointer,
    headerSpare8
};

// The texts of the layout.
enum class tEEPROMText : uint32_t
{
    firstPassword,
    trailerSection,
    secondPassword,
    calibrationText
};

// The parts of the calibration area. Each has a checksum behind it.
enum class tEEPROMSection : uint32_t
{
    texts,
    externalMetadata,
    externalData,
    selfCalibrationMetadata,
    selfCalibrationData,
    thirdMetadata,
    thirdData
};

struct tEEPROMLocation
{
    uint32_t address = 0;
    uint32_t size = 0;
    bool isInCalibrationArea = false;
};

// Finds the fields and sections of one image. Call parseHeader first.
class tKFPX_EEPROMDataRetriever
{
public:
    // Four bytes of the calibration area stand at this offset. Nothing more is known of them.
    static constexpr uint32_t areaItemOffset = 32;

    // What parseHeader has found. Before it, and after it has failed, everything is absent.
    struct tContents
    {
        bool hasHeader = false;
        const tEEPROMAreaLayout* areaLayout = nullptr; // It is also null for an unknown format.
        uint32_t areaStart = absent;
        uint32_t calibrationDataLength = 0;
        uint32_t externalCalibrationBlock = absent;
        uint32_t internalCalibrationBlock = absent;
        uint32_t thirdBlock = absent;
        uint32_t trailerAddress = absent;
        uint32_t checksumAddress = absent;
        uint32_t modelCode = 0;
    };

    // The image has to outlive the retriever. That of a module in an offline chassis is never parsed.
    tKFPX_EEPROMDataRetriever(const iKFPX_EEPROMData* image, uint32_t eepromSize, bool offline, const tGUID& device,
                              tStatus2&);

    // With an override, nothing is reported as unreadable any more, and a pointer that leads nowhere counts as the
    // usual one.
    void overrideLoadingErrors(bool overrides) { _overridesErrors = overrides; }

    void parseHeader(tStatus2&);
    const tContents& contents() const { return _contents; }

    uint16_t readU16At(uint32_t address, tStatus2&) const;
    uint32_t getFieldAddress(tEEPROMField, tStatus2&) const;
    uint16_t readField(tEEPROMField, tStatus2&) const;
    tEEPROMLocation getSectionLocation(tEEPROMText, tStatus2&) const;

    // The place of a section, without its checksum.
    tEEPROMLocation locateSection(tEEPROMSection, tStatus2&) const;
    // A checksum that differs is only a warning, which nothing overrides.
    void verifySection(tEEPROMSection, tStatus2&) const;

    // Does nothing with an override.
    void reportUnreadableEEPROM(tStatus2&) const;

private:
    uint32_t _addressOf(uint32_t base, uint32_t offset, tStatus2&) const;
    bool _hasOneByteSectionSize(tStatus2&) const;
    void _findTrailer(tStatus2&);
    void _findCalibrationArea(tStatus2&);
    void _verifyHeaderChecksum(tStatus2&) const;
    template <class Sum>
    Sum _checksumOf(uint32_t address, uint32_t size, Sum (*add)(std::span<const uint8_t>, Sum), Sum soFar,
                    tStatus2&) const;

    const iKFPX_EEPROMData* _image;
    uint32_t _eepromSize;
    bool _offline;
    bool _overridesErrors = false;
    tGUID _device;
    tContents _contents;
};

// Whether the administrator wants a damaged EEPROM to be read all the same. Whoever decides which of two images is the
// sound one must not go by that.
bool readsDamagedEEPROMs(tStatus2&);

// Where a whole image has the constants that are in use. These are the ones of the last self-calibration, which an
// external calibration replaces too.
tEEPROMLocation locateConstants(std::span<const uint8_t> image, const tGUID& device, tStatus2&);

}
