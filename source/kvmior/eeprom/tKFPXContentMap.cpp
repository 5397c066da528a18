/*
 * Finds places in an EEPROM image held in memory, so that callers can read or write items without
 * knowing the layout. The constructor parses the header through the retriever, which fetches its
 * bytes by calling back into read. The locate functions then turn an item or a data offset into an
 * address, a size and the section whose checksum covers it, and checksumOf computes that checksum
 * from the bytes. Errors travel in the status, and the answer under an error is an empty place.
 */
#include "kvmior/eeprom/tKFPXContentMap.h"

#include "kvdiagu/tReport.h"
#include "numbers/others.h"

using namespace nKVMDP100;

namespace nKVMRX100
{

// The reader is given this object as its source of bytes, so _bytes and _device are declared
// before it and are ready when it is built.
tKFPXContentMap::tKFPXContentMap(std::span<const uint8_t> image, const tGUID& device, bool mayBeDamaged,
                                 tStatus2& status)
    : _bytes(image), _device(device), _mayBeDamaged(mayBeDamaged),
      _reader(this, static_cast<uint32_t>(image.size()), false, device, status)
{
    _reader.overrideLoadingErrors(mayBeDamaged);
    _reader.parseHeader(status);
    // Even a damaged image has to have this section: without it there is nothing to fall back on.
    const tEEPROMLocation last = _reader.locateSection(tSection::selfCalibrationData, status);
    // The comparison is >= because the one checksum byte stands right behind the section. A
    // section of 0x20 bytes at 0x100 has its checksum at 0x120, so the image needs at least 0x121
    // bytes.
    if (!last.isInCalibrationArea || uint64_t{last.address} + last.size >= image.size()) _reportUnreadable(status);
}

void tKFPXContentMap::read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2& status) const
{
    // The sum is taken in 64 bits. In 32 bits, offset 0xFFFFFFFF and count 2 would wrap to 1 and
    // pass.
    if (uint64_t{offset} + count > _bytes.size()) _reportUnreadable(status);
    if (!status.isError()) std::ranges::copy(_bytes.subspan(offset, count), buffer);
}

void tKFPXContentMap::_reportUnreadable(tStatus2& status) const
{
    report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, _device);
}

tEEPROMItem tKFPXContentMap::locateBlock(uint32_t area, tStatus2& status) const
{
    const bool isExternal = area == eepromItem::externalCalibrationArea;
    if (!isExternal && area != eepromItem::selfCalibrationArea) report(status, statuses::calibrationConstantOutOfRange);
    if (status.isError()) return {};
    const uint32_t external = _reader.contents().externalCalibrationBlock;
    // The external block ends where the other begins, so the difference is the size of both.
    // Starts of 0x100 and 0x180 give 0x80 bytes each.
    const uint32_t own = _reader.contents().internalCalibrationBlock;
    // Both areas have the same size, and the external one comes first.
    return {isExternal ? external : own, own - external,
            isExternal ? tSection::externalMetadata : tSection::selfCalibrationMetadata};
}

tEEPROMItem tKFPXContentMap::locate(uint32_t item, uint32_t area, tStatus2& status) const
{
    if (status.isError()) return {};
    const auto text = [&](tEEPROMText which) {
        const tEEPROMLocation place = _reader.getSectionLocation(which, status);
        return tEEPROMItem{place.address, place.size, tSection::texts};
    };
    const auto inBlock = [&](uint32_t offset, uint32_t size) {
        const tEEPROMItem block = locateBlock(area, status);
        // An item that this layout lacks has the offset absent, which must not be added to an
        // address.
        if (offset == absent) _reportUnreadable(status);
        return status.isError() ? tEEPROMItem() : tEEPROMItem{block.address + offset, size, block.section};
    };

    // Four bytes of the calibration area, of which nothing more is known.
    constexpr uint32_t areaItem = 15507;
    const tEEPROMBlockLayout& layout = _reader.contents().areaLayout->block;
    switch (item)
    {
    case eepromItem::calibrationTime: return inBlock(layout.time, 8);
    case eepromItem::calibrationTemperature: return inBlock(layout.temperature, 1);
    case eepromItem::calibrationReference: return inBlock(layout.reference, 4);
    case eepromItem::calibrationText: return text(tEEPROMText::calibrationText);
    // The password that users change stands behind the other one.
    case eepromItem::secondPassword: return text(tEEPROMText::firstPassword);
    case eepromItem::password: return text(tEEPROMText::secondPassword);
    case areaItem: return {_reader.contents().areaStart + _reader.areaItemOffset, 4, tSection::texts};
    // An unknown item is answered like one that the layout lacks, with eepromUnreadable.
    default: return inBlock(absent, 0);
    }
}

tEEPROMItem tKFPXContentMap::locateData(size_t offset, uint32_t size, uint32_t area, tStatus2& status) const
{
    const tSection section = locateBlock(area, status).section == tSection::externalMetadata
                                 ? tSection::externalData
                                 : tSection::selfCalibrationData;
    const tEEPROMLocation data = _reader.locateSection(section, status);
    // The size leaves out the checksum. In 64 bytes of data, 4 bytes at offset 60 still fit, and
    // at 61 they don't.
    if (offset + size > data.size) _reportUnreadable(status);
    if (status.isError()) return {};
    return {data.address + static_cast<uint32_t>(offset), size, section};
}

auto tKFPXContentMap::checksumOf(tSection section, tStatus2& status) const -> tChecksum
{
    const tEEPROMLocation place = _reader.locateSection(section, status);
    if (status.isError()) return {};
    // A checksum stands directly behind the bytes it covers: one byte for the two data sections,
    // two bytes for the others.
    const std::span<const uint8_t> covered = _bytes.subspan(place.address, place.size);
    if (section == tSection::externalData || section == tSection::selfCalibrationData)
        return {{place.address + place.size, 1, section}, checksum8(covered)};
    return {{place.address + place.size, 2, section}, checksum16(covered)};
}

}
