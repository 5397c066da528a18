#include "eepromImage.h"

#include "kvmiorlp/inputConstants.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/others.h"

#include <cmath>

using namespace nKVMRX100;

namespace nSimulation
{
namespace
{

constexpr size_t calibrationArea = 48;
// 2023-10-28, in seconds since 1904.
constexpr uint64_t calibrationDate = 3'781'296'000;
constexpr uint8_t calibrationDegrees = 23;
// 5 V as a binary fraction of 40 V.
constexpr uint32_t fiveVoltReference = 0x20000000;
constexpr std::u16string_view password = u"KV";

// Appends a number with its most significant byte first.
void append(tBytes& bytes, uint64_t number, size_t size)
{
    while (size-- > 0) bytes.push_back(static_cast<uint8_t>(number >> (8 * size)));
}

// A CRC with the polynomial 0x8005. Every byte is followed by a zero byte, which is why each takes 16 steps.
uint16_t longChecksum(std::span<const uint8_t> bytes, uint32_t crc = 0xFFFF)
{
    for (const uint32_t byte : bytes)
    {
        crc ^= byte << 8;
        for (int bit = 0; bit < 16; ++bit) crc = crc << 1 ^ (crc & 0x8000 ? 0x8005 : 0);
    }
    return static_cast<uint16_t>(crc);
}

// A CRC with the polynomial 0x07.
uint8_t shortChecksum(std::span<const uint8_t> bytes)
{
    uint32_t crc = 0xFF;
    for (const uint32_t byte : bytes)
    {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc & 0x80 ? 0x07 : 0);
    }
    return static_cast<uint8_t>(crc);
}

// Each section of the image ends with the checksum of its bytes.
void closeSection(tBytes& image, size_t start)
{
    append(image, longChecksum(std::span(image).subspan(start)), 2);
}

// A calibration block: when, at what temperature and against which reference the module was calibrated, then the
// constants.
void appendBlock(tBytes& image, const tBytes& data)
{
    const size_t start = image.size();
    append(image, calibrationDate, 8);
    append(image, calibrationDegrees, 1);
    append(image, fiveVoltReference, 4);
    closeSection(image, start);
    image.insert(image.end(), data.begin(), data.end());
    image.push_back(shortChecksum(data));
}

// The calibration area has a head with two passwords, and two blocks: one from the last calibration against an outside
// reference, and one from the last self-calibration. A new module has the same constants in both.
void appendCalibrationArea(tBytes& image, const tBytes& data)
{
    constexpr size_t textBytes = 10;
    append(image, eepromFormat::areaFormat2, 2);
    for (const std::u16string_view text : {password, password, std::u16string_view()})
    {
        for (const char16_t unit : text) append(image, unit, 2);
        image.resize(image.size() + textBytes - 2 * text.size());
    }
    append(image, 0, 4);
    append(image, data.size(), 2);
    closeSection(image, calibrationArea);
    // The first block is that of the external calibration, and the second one that of the self-calibration.
    appendBlock(image, data);
    appendBlock(image, data);
}

// Appends constants of a perfect converter: no offset, and the weight of one code as the gain.
void appendEntries(tBytes& data, size_t count, double span, uint32_t resolution, int32_t gainExponent)
{
    const auto gain = static_cast<uint64_t>(std::llround(span / std::exp2(resolution) / std::pow(10, gainExponent)));
    for (size_t i = 0; i < count; ++i) append(data, gain, constantsEntryBytes);
}

}

tBytes newCalibrationData(const tProductDescriptor& product)
{
    tBytes data;
    if (!product.calibrationCaps || product.powerCaps) return data;
    if (const tModuleAICaps* ai = product.aiCaps.module)
        for (const auto& [range, offsetExponent, gainExponent] : product.calibrationCaps->ranges->scalings)
            appendEntries(data, sharesInputConstants(*ai) ? 1 : ai->channelCount,
                          valueToDouble(range.high) - valueToDouble(range.low), ai->resolution, gainExponent);
    if (const tModuleAOCaps* ao = product.aoCaps.module)
    {
        constexpr size_t zeroCodeBytes = 3;
        appendEntries(data, ao->channelCount, ao->outputLimits.high - ao->outputLimits.low, ao->resolution,
                      product.calibrationCaps->outputFormat->gainExponent);
        if (ao->soundAndVibration) data.resize(data.size() + ao->channelCount * zeroCodeBytes);
    }
    return data;
}

tBytes newEEPROMImage(const tProductDescriptor& product, uint32_t moduleID)
{
    return newEEPROMImage(product, moduleID, newCalibrationData(product));
}

tBytes newEEPROMImage(const tProductDescriptor& product, uint32_t moduleID, const tBytes& calibrationData)
{
    constexpr uint32_t trailerBytes = 10;
    const uint32_t trailer = product.eepromCaps->size - 32;
    const uint32_t checksumRecord = product.eepromCaps->size - 4;
    const uint32_t model = product.moduleCaps->modelDesignation;

    tBytes image;
    for (const uint32_t word :
         {0u, eepromFormat::firstMarker, 0u, moduleID, 0u, model, 0u, 0u, 0u, 0u, 0x0101u, trailer})
        append(image, word, 2);
    image.resize(calibrationArea);
    appendCalibrationArea(image, calibrationData);
    image.resize(trailer);
    for (const uint32_t word : {trailerBytes, 0u, 0u, checksumRecord, 0u}) append(image, word, 2);
    image.resize(checksumRecord);

    const std::span<const uint8_t> bytes = image;
    const uint16_t ofHeader = longChecksum(bytes.subspan(2, calibrationArea - 2));
    append(image, longChecksum(bytes.subspan(trailer, trailerBytes), ofHeader), 2);
    append(image, eepromFormat::secondMarker, 2);
    return image;
}

}
