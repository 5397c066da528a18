// Where the items of a calibration stand in an image of a module's EEPROM. A write can move them, so a map is made for
// one use only. Every place that it answers lies within the image.
#pragma once

#include "kvmiop/tKFPX_EEPROMDataRetriever.h"

namespace nKVMRX100
{

// The place of an item.
struct tEEPROMItem
{
    uint32_t address = 0;
    uint32_t size = 0;
    nKVMDP100::tEEPROMSection section{}; // The checksum of this section covers the item.
};

class tKFPXContentMap final : nKVMDP100::iKFPX_EEPROMData
{
public:
    using tSection = nKVMDP100::tEEPROMSection;

    // The sections to which the library writes.
    static constexpr tSection sections[] = {tSection::texts, tSection::externalMetadata, tSection::externalData,
                                            tSection::selfCalibrationMetadata, tSection::selfCalibrationData};

    // The image has to outlive the map. One without a whole calibration area is eepromUnreadable. With mayBeDamaged the
    // map finds what it can, and checks nothing.
    tKFPXContentMap(std::span<const uint8_t> image, const tGUID& device, bool mayBeDamaged, tStatus2&);
    tKFPXContentMap(const tKFPXContentMap&) = delete;

    // Item and area are values of eepromItem. Both areas share the texts.
    tEEPROMItem locate(uint32_t item, uint32_t area, tStatus2&) const;
    // The place of `size` bytes, from an offset in the area's calibration data on.
    tEEPROMItem locateData(size_t offset, uint32_t size, uint32_t area, tStatus2&) const;
    // The place of the whole area, checksums included.
    tEEPROMItem locateBlock(uint32_t area, tStatus2&) const;

    // Where the checksum of a section stands, and what it should be.
    struct tChecksum
    {
        tEEPROMItem place;
        uint16_t value = 0;
    };
    tChecksum checksumOf(tSection, tStatus2&) const;
    // A checksum that differs is only a warning.
    void verify(tSection section, tStatus2& status) const
    {
        if (!_mayBeDamaged) _reader.verifySection(section, status);
    }

private:
    void read(uint32_t offset, uint32_t count, uint8_t* buffer, tStatus2&) const override;
    void _reportUnreadable(tStatus2&) const;

    const std::span<const uint8_t> _bytes;
    const tGUID _device;
    const bool _mayBeDamaged;
    nKVMDP100::tKFPX_EEPROMDataRetriever _reader;
};

}
