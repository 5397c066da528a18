// The EEPROM of a module, read from a copy in memory: a header with its identity, a calibration area, and a trailer
// with the header's checksum. The area starts with the passwords; then come a block for the external calibration and
// one for self-calibration, each with its date and its calibration data. Numbers have their most significant byte
// first.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <span>

namespace nKVMDP100
{

// Two words of the header, which tell what the module is.
inline constexpr uint32_t moduleIDAddress = 6;
inline constexpr uint32_t modelNumberAddress = 10;

// Too few bytes are eepromUnreadable.
uint16_t readU16(std::span<const uint8_t>, tStatus2&);
int32_t readI32(std::span<const uint8_t>, tStatus2&);

uint16_t checksum16(std::span<const uint8_t>, uint16_t soFar = 0xFFFF);
uint8_t checksum8(std::span<const uint8_t>, uint8_t soFar = 0xFF);

// An EEPROM has the most significant byte first.
constexpr uint64_t numberIn(std::span<const uint8_t> bytes)
{
    uint64_t number = 0;
    for (const uint8_t byte : bytes) number = number << 8 | byte;
    return number;
}

class iKFPX_EEPROMData
{
public:
    virtual ~iKFPX_EEPROMData() = default;
    virtual void read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2&) const = 0;
};

class tKFPXVectorEEPROMData final : public iKFPX_EEPROMData
{
public:
    tKFPXVectorEEPROMData(std::span<const uint8_t> bytes, tStatus2&);
    void read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2&) const override;

private:
    tVector<uint8_t> _bytes;
};

inline constexpr uint32_t absent = 0xFFFFFFFF;

// Offsets within a block. Its metadata run from its start to their checksum; one byte of checksum follows the data.
struct tEEPROMBlockLayout
{
    uint32_t time = absent;
    uint32_t temperature = absent;
    uint32_t reference = absent;
    uint32_t checksum = absent;
    uint32_t data = absent;
};

struct tEEPROMAreaLayout
{
    uint16_t format;
    tEEPROMBlockLayout block; // external and self-calibration alike
    tEEPROMBlockLayout thirdBlock{};
};

// All are words of 16 bits. Nothing is known of the spare ones but where they are.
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

enum class tEEPROMText : uint32_t
{
    firstPassword,
    trailerSection,
    secondPassword,
    calibrationText
};

// The parts of the calibration area, each with a checksum behind it.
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

class tKFPX_EEPROMDataRetriever
{
public:
    // Offsets in the calibration area.
    static constexpr uint32_t areaItemOffset = 32; // four bytes

    // All is absent before parseHeader, and after it has failed.
    struct tContents
    {
        bool hasHeader = false;
        const tEEPROMAreaLayout* areaLayout = nullptr; // null for an unknown format too
        uint32_t areaStart = absent;
        uint32_t calibrationDataLength = 0;
        uint32_t externalCalibrationBlock = absent;
        uint32_t internalCalibrationBlock = absent;
        uint32_t thirdBlock = absent;
        uint32_t trailerAddress = absent;
        uint32_t checksumAddress = absent;
        uint32_t modelCode = 0;
    };

    // The image has to outlive it. That of a module in an offline chassis is never parsed.
    tKFPX_EEPROMDataRetriever(const iKFPX_EEPROMData* image, uint32_t eepromSize, bool offline, const tGUID& device,
                              tStatus2&);

    // From then on nothing is reported as unreadable, and a pointer that leads nowhere counts as the usual one.
    void overrideLoadingErrors(bool overrides) { _overridesErrors = overrides; }

    void parseHeader(tStatus2&);
    const tContents& contents() const { return _contents; }

    uint16_t readU16At(uint32_t address, tStatus2&) const;
    uint32_t getFieldAddress(tEEPROMField, tStatus2&) const;
    uint16_t readField(tEEPROMField, tStatus2&) const;
    tEEPROMLocation getSectionLocation(tEEPROMText, tStatus2&) const;

    // Without its checksum.
    tEEPROMLocation locateSection(tEEPROMSection, tStatus2&) const;
    // A checksum that differs is only a warning, which nothing overrides.
    void verifySection(tEEPROMSection, tStatus2&) const;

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

// Where a whole image has the constants that are in use: those of the last self-calibration, which an external
// calibration replaces too.
tEEPROMLocation locateConstants(std::span<const uint8_t> image, const tGUID& device, tStatus2&);

}
