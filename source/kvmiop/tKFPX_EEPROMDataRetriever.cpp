#include "kvmiop/tKFPX_EEPROMDataRetriever.h"

#include "kvdiagu/tReport.h"
#include "kvrtk/driverParameters.h"

#include <array>

namespace nKVMDP100
{
namespace
{

// Offsets from the start of the EEPROM.
namespace header
{
constexpr uint16_t knownFormat = 0x0101;
constexpr uint32_t firstMarker = 2;
constexpr uint32_t format = 20;
constexpr uint32_t trailerPointer = 22;
constexpr uint32_t end = 48;
}

// Offsets from the start of the trailer.
namespace trailer
{
constexpr uint32_t byteCount = 0;
constexpr uint32_t checksumPointer = 6;
constexpr uint32_t sectionSize = 8;
constexpr uint32_t section = 10;
}

// Offsets from the start of the calibration area.
namespace area
{
constexpr uint32_t firstPassword = 2;
constexpr uint32_t secondPassword = 12;
constexpr uint32_t calibrationText = 22;
constexpr uint32_t textSize = 10;
constexpr uint32_t dataLength = 36;
constexpr uint32_t checksum = 38;
constexpr uint32_t externalBlock = 40;
}

constexpr uint32_t secondMarkerOffset = 2; // It counts from the header's checksum.

constexpr tEEPROMBlockLayout shortBlock{.time = 0, .temperature = 8, .checksum = 9, .data = 11};
constexpr tEEPROMBlockLayout blockWithReference{
    .time = 0, .temperature = 8, .reference = 9, .checksum = 13, .data = 15};
constexpr tEEPROMAreaLayout areaLayouts[] = {{eepromFormat::areaFormat1, shortBlock},
                                             {eepromFormat::areaFormat2, blockWithReference},
                                             {eepromFormat::areaFormat3, blockWithReference, shortBlock}};
constexpr tEEPROMAreaLayout noAreaLayout{0, {}};

// Table for a CRC with this polynomial: what shifting out the top byte adds to the sum.
template <class Sum, uint32_t polynomial>
constexpr auto remainders = [] {
    constexpr uint32_t bits = 8 * sizeof(Sum);
    std::array<Sum, 256> table{};
    for (uint32_t byte = 0; byte < table.size(); ++byte)
    {
        uint32_t sum = byte << (bits - 8);
        for (int bit = 0; bit < 8; ++bit) sum = sum << 1 ^ (sum >> (bits - 1) & 1) * polynomial;
        table[byte] = static_cast<Sum>(sum);
    }
    return table;
}();

uint32_t readNumber(std::span<const uint8_t> bytes, size_t size, tStatus2& status)
{
    if (bytes.size() < size) report(status, statuses::eepromUnreadable);
    return status.isError() ? 0 : static_cast<uint32_t>(numberIn(bytes.first(size)));
}

// Calibration data have a checksum of one byte, all else has two.
bool hasLongChecksum(tEEPROMSection section)
{
    using enum tEEPROMSection;
    return section != externalData && section != selfCalibrationData && section != thirdData;
}

}

uint16_t readU16(std::span<const uint8_t> bytes, tStatus2& status)
{
    return static_cast<uint16_t>(readNumber(bytes, sizeof(uint16_t), status));
}

int32_t readI32(std::span<const uint8_t> bytes, tStatus2& status)
{
    return static_cast<int32_t>(readNumber(bytes, sizeof(int32_t), status));
}

// Each byte enters the sum with a zero behind it.
uint16_t checksum16(std::span<const uint8_t> bytes, uint16_t sum)
{
    for (const uint8_t byte : bytes)
        for (const uint8_t next : {byte, uint8_t{0}})
            sum = static_cast<uint16_t>(remainders<uint16_t, 0x8005>[sum >> 8 ^ next] ^ sum << 8);
    return sum;
}

uint8_t checksum8(std::span<const uint8_t> bytes, uint8_t sum)
{
    for (const uint8_t byte : bytes) sum = remainders<uint8_t, 0x07>[sum ^ byte];
    return sum;
}

tKFPXVectorEEPROMData::tKFPXVectorEEPROMData(std::span<const uint8_t> bytes, tStatus2& status)
{
    if (status.isError()) return;
    _bytes.appendAll(bytes);
    if (checkAllocation(_bytes, status) && _bytes.empty()) report(status, statuses::internalFault);
}

void tKFPXVectorEEPROMData::read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2& status) const
{
    if (uint64_t{offset} + count > _bytes.size()) report(status, statuses::imageAddressOutOfRange);
    if (!buffer) report(status, statuses::missingObject);
    if (!status.isError()) std::copy_n(_bytes.begin() + offset, count, buffer);
}

tKFPX_EEPROMDataRetriever::tKFPX_EEPROMDataRetriever(const iKFPX_EEPROMData* image, uint32_t eepromSize, bool offline,
                                                     const tGUID& device, tStatus2& status)
    : _image(image), _eepromSize(eepromSize), _offline(offline), _device(device)
{
    if (!image) report(status, statuses::internalFault);
}

void tKFPX_EEPROMDataRetriever::parseHeader(tStatus2& status)
{
    if (status.isError() || _offline) return;
    if (readU16At(header::format, status) != header::knownFormat) reportUnreadableEEPROM(status);
    _contents = {.hasHeader = true};
    _findTrailer(status);
    // A module without a calibration area has its trailer right behind the header.
    if (_contents.trailerAddress > header::end) _findCalibrationArea(status);
    _verifyHeaderChecksum(status);
    if (status.isError()) _contents = {};
}

void tKFPX_EEPROMDataRetriever::_findTrailer(tStatus2& status)
{
    // An EEPROM of the usual layout ends with the trailer, and that with the checksum and a marker.
    const uint32_t usualTrailer = _eepromSize >= 32 ? _eepromSize - 32 : absent;
    const uint32_t usualChecksum = _eepromSize >= 4 ? _eepromSize - 4 : absent;
    const auto pointer = [&](tEEPROMField field, uint32_t usual) {
        const uint32_t address = readField(field, status);
        return _overridesErrors && address > _eepromSize ? usual : address;
    };
    _contents.trailerAddress = pointer(tEEPROMField::trailerPointer, usualTrailer);
    _contents.checksumAddress = pointer(tEEPROMField::checksumPointer, usualChecksum);
    _contents.modelCode = readField(tEEPROMField::modelCode, status);
    if (!_overridesErrors || _contents.trailerAddress >= header::end) return;
    _contents.trailerAddress = usualTrailer;
    _contents.checksumAddress = usualChecksum;
}

void tKFPX_EEPROMDataRetriever::_findCalibrationArea(tStatus2& status)
{
    _contents.areaStart = header::end;
    const auto* layout = std::ranges::find(areaLayouts, readU16At(header::end, status), &tEEPROMAreaLayout::format);
    // A later format can't be read, but the header is still good.
    if (layout == std::end(areaLayouts)) return;

    _contents.areaLayout = layout;
    _contents.calibrationDataLength = readField(tEEPROMField::calibrationDataLength, status);
    const uint32_t blockSize = layout->block.data + _contents.calibrationDataLength + 1;
    _contents.externalCalibrationBlock = _contents.areaStart + area::externalBlock;
    _contents.internalCalibrationBlock = _contents.externalCalibrationBlock + blockSize;
    if (layout->thirdBlock.data != absent) _contents.thirdBlock = _contents.internalCalibrationBlock + blockSize;
}

template <class Sum>
Sum tKFPX_EEPROMDataRetriever::_checksumOf(uint32_t address, uint32_t size, Sum (*add)(std::span<const uint8_t>, Sum),
                                           Sum sum, tStatus2& status) const
{
    // An image may be large, so it is read in pieces.
    uint8_t piece[64];
    for (uint32_t done = 0; done < size && !status.isError(); done += sizeof piece)
    {
        const uint32_t count = std::min<uint32_t>(size - done, sizeof piece);
        _image->read(_addressOf(address, done, status), count, piece, status);
        if (!status.isError()) sum = add({piece, count}, sum);
    }
    return sum;
}

void tKFPX_EEPROMDataRetriever::_verifyHeaderChecksum(tStatus2& status) const
{
    if (readField(tEEPROMField::firstMarker, status) != eepromFormat::firstMarker ||
        readField(tEEPROMField::secondMarker, status) != eepromFormat::secondMarker)
        reportUnreadableEEPROM(status);
    const uint32_t trailerBytes = readField(tEEPROMField::trailerByteCount, status);
    uint16_t sum =
        _checksumOf<uint16_t>(header::firstMarker, header::end - header::firstMarker, checksum16, 0xFFFF, status);
    // The count in a damaged image must not lead out of it.
    if (_overridesErrors && uint64_t{_contents.trailerAddress} + trailerBytes > _eepromSize) return;
    sum = _checksumOf(_contents.trailerAddress, trailerBytes, checksum16, sum, status);
    if (sum != readField(tEEPROMField::headerChecksum, status)) reportUnreadableEEPROM(status);
}

uint16_t tKFPX_EEPROMDataRetriever::readU16At(uint32_t address, tStatus2& status) const
{
    if (!_image) report(status, statuses::internalFault);
    if (status.isError()) return 0;
    uint8_t bytes[2] = {};
    _image->read(address, sizeof bytes, bytes, status);
    return readU16(bytes, status);
}

uint32_t tKFPX_EEPROMDataRetriever::_addressOf(uint32_t base, uint32_t offset, tStatus2& status) const
{
    if (uint64_t{base} + offset < absent) return status.isError() ? 0 : base + offset;
    reportUnreadableEEPROM(status);
    return 0;
}

uint32_t tKFPX_EEPROMDataRetriever::getFieldAddress(tEEPROMField field, tStatus2& status) const
{
    const tContents& c = _contents;
    const tEEPROMAreaLayout& layout = c.areaLayout ? *c.areaLayout : noAreaLayout;
    const uint32_t start = c.hasHeader ? 0 : absent;
    const uint32_t knownArea = c.areaLayout ? c.areaStart : absent;
    const auto at = [&](uint32_t base, uint32_t offset) { return _addressOf(base, offset, status); };

    using enum tEEPROMField;
    switch (field)
    {
    case firstMarker: return at(start, header::firstMarker);
    case headerSpare4: return at(start, 4);
    case modelCode: return at(start, moduleIDAddress);
    case headerSpare8: return at(start, 8);
    case modelNumber: return at(start, modelNumberAddress);
    case headerFormat: return at(0, header::format);
    case trailerPointer: return at(start, header::trailerPointer);
    case areaFormat: return at(c.areaStart, 0);
    case calibrationDataLength: return at(knownArea, area::dataLength);
    case areaChecksum: return at(knownArea, area::checksum);
    case externalCalibrationChecksum: return at(c.externalCalibrationBlock, layout.block.checksum);
    case selfCalibrationChecksum: return at(c.internalCalibrationBlock, layout.block.checksum);
    case thirdBlockChecksum: return at(c.thirdBlock, layout.thirdBlock.checksum);
    case trailerByteCount: return at(c.trailerAddress, trailer::byteCount);
    case trailerSpare2: return at(c.trailerAddress, 2);
    case trailerSpare4: return at(c.trailerAddress, 4);
    case checksumPointer: return at(c.trailerAddress, trailer::checksumPointer);
    case trailerSectionSize: return at(c.trailerAddress, trailer::sectionSize);
    case headerChecksum: return at(c.checksumAddress, 0);
    case secondMarker: return at(c.checksumAddress, secondMarkerOffset);
    }
    return at(absent, 0);
}

// Two early models have a single byte for the size, and their trailer's section starts in what would be the other.
bool tKFPX_EEPROMDataRetriever::_hasOneByteSectionSize(tStatus2& status) const
{
    return (_contents.modelCode == eepromFormat::singleByteTrailerModel1 ||
            _contents.modelCode == eepromFormat::singleByteTrailerModel2) &&
           readU16At(getFieldAddress(tEEPROMField::trailerSectionSize, status), status) > 255;
}

uint16_t tKFPX_EEPROMDataRetriever::readField(tEEPROMField field, tStatus2& status) const
{
    const uint16_t word = readU16At(getFieldAddress(field, status), status);
    const bool isCount = field == tEEPROMField::trailerByteCount;
    if ((!isCount && field != tEEPROMField::trailerSectionSize) || !_hasOneByteSectionSize(status)) return word;
    return static_cast<uint16_t>(isCount ? word - 1 : word >> 8);
}

tEEPROMLocation tKFPX_EEPROMDataRetriever::getSectionLocation(tEEPROMText text, tStatus2& status) const
{
    const auto inArea = [&](uint32_t offset) -> tEEPROMLocation {
        const uint32_t address = _addressOf(_contents.areaLayout ? _contents.areaStart : absent, offset, status);
        return address == 0 ? tEEPROMLocation() : tEEPROMLocation{address, area::textSize, true};
    };
    switch (text)
    {
    case tEEPROMText::firstPassword: return inArea(area::firstPassword);
    case tEEPROMText::secondPassword: return inArea(area::secondPassword);
    case tEEPROMText::calibrationText: return inArea(area::calibrationText);
    case tEEPROMText::trailerSection:
        const uint32_t offset = trailer::section - _hasOneByteSectionSize(status);
        return {_addressOf(_contents.trailerAddress, offset, status),
                readField(tEEPROMField::trailerSectionSize, status)};
    }
    return inArea(absent);
}

tEEPROMLocation tKFPX_EEPROMDataRetriever::locateSection(tEEPROMSection section, tStatus2& status) const
{
    const tContents& c = _contents;
    const tEEPROMAreaLayout& layout = c.areaLayout ? *c.areaLayout : noAreaLayout;
    const auto at = [&](uint32_t base, uint32_t offset, uint32_t size) {
        const uint32_t address = _addressOf(base, offset, status);
        return address == 0 ? tEEPROMLocation() : tEEPROMLocation{address, size, true};
    };

    using enum tEEPROMSection;
    switch (section)
    {
    case texts: return at(c.areaLayout ? c.areaStart : absent, 0, area::checksum);
    case externalMetadata: return at(c.externalCalibrationBlock, 0, layout.block.checksum);
    case externalData: return at(c.externalCalibrationBlock, layout.block.data, c.calibrationDataLength);
    case selfCalibrationMetadata: return at(c.internalCalibrationBlock, 0, layout.block.checksum);
    case selfCalibrationData: return at(c.internalCalibrationBlock, layout.block.data, c.calibrationDataLength);
    case thirdMetadata: return at(c.thirdBlock, 0, layout.thirdBlock.checksum);
    case thirdData: return at(c.thirdBlock, layout.thirdBlock.data, c.calibrationDataLength);
    }
    return at(absent, 0, 0);
}

void tKFPX_EEPROMDataRetriever::verifySection(tEEPROMSection section, tStatus2& status) const
{
    const tEEPROMLocation place = locateSection(section, status);
    if (status.isError()) return;
    const uint32_t end = place.address + place.size;
    if (hasLongChecksum(section))
    {
        if (_checksumOf<uint16_t>(place.address, place.size, checksum16, 0xFFFF, status) != readU16At(end, status))
            report(status, statuses::checksumMismatch2).item(reportItem::deviceGUID, _device);
        return;
    }
    // A sum over a section and its own checksum comes to 0.
    if (_checksumOf<uint8_t>(place.address, place.size + 1, checksum8, 0xFF, status) != 0)
        report(status, statuses::checksumMismatch1).item(reportItem::deviceGUID, _device);
}

void tKFPX_EEPROMDataRetriever::reportUnreadableEEPROM(tStatus2& status) const
{
    if (!_overridesErrors) report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, _device);
}

bool readsDamagedEEPROMs(tStatus2& status)
{
    using namespace nKVRTK100;
    return getGlobalDriverParameter(driverParameters::overrideEEPROMLoadingError, tRead::cached, status) != 0;
}

tEEPROMLocation locateConstants(std::span<const uint8_t> image, const tGUID& device, tStatus2& status)
{
    constexpr auto constants = tEEPROMSection::selfCalibrationData;
    const tKFPXVectorEEPROMData data(image, status);
    tKFPX_EEPROMDataRetriever reader(&data, static_cast<uint32_t>(image.size()), false, device, status);
    reader.overrideLoadingErrors(readsDamagedEEPROMs(status));
    reader.parseHeader(status);
    const tEEPROMLocation place = reader.locateSection(constants, status);
    // This holds with the override too: there is no place to fall back on.
    if (!place.isInCalibrationArea || uint64_t{place.address} + place.size >= image.size())
        report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, device);
    reader.verifySection(constants, status);
    return status.isError() ? tEEPROMLocation() : place;
}

}
