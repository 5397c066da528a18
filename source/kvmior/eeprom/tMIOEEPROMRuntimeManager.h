// The EEPROM of a module, as bytes and as the storage of its calibration. While it is open it holds the module's serial
// link, and has a copy of the whole EEPROM that follows every access.
#pragma once

#include "kvaqxfu/calibrationInterfaces.h"
#include "kvmior/eeprom/tKFPXContentMap.h"
#include "kvmior/tModuleRuntime.h"

namespace nKVMRX100
{

// Any access to a closed one is missingObject. An EEPROM without a readable layout can be opened and written: only what
// needs the content map is eepromUnreadable.
class tMIOEEPROMRuntimeManager : public nKVCLB110::iCalibrationStorage
{
public:
    static inline tClassKey<tMIOEEPROMRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationStorage>(this, key); }

    static constexpr uint32_t addressCount = 0x10000;

    // After writes were committed, it brings the store's copy of a calibrated module's EEPROM up to date.
    ~tMIOEEPROMRuntimeManager() override;

    // A module that doesn't tell what it is counts as an unknown one, so that it can be given an identity.
    void initialize(nKVRTL120::tDriverProxy&, tStatus2&);
    // For the start of the driver, which is part of establishing the connection to a network chassis.
    void setNoConnectionReestablishing(bool leftOut) { _reestablishesConnection = !leftOut; }

    // A failure leaves it closed.
    void open(tStatus2&) override;
    // Like any operation it does nothing under an error: see finishAccess.
    void close(tStatus2&) override;
    // Ends reading or writing and closes, also under an error, and merges how that went.
    void finishAccess(tStatus2&);

    void setCalibrationType(uint32_t area, tStatus2&) override;
    uint32_t getCalibrationType(tStatus2&) override { return _area; }
    void beginRead(tStatus2&) override;
    void beginWrite(tStatus2&) override;
    // Nothing when it is closed.
    void endWrite(tStatus2&) override;
    void commitWrites(tStatus2&) override;
    void copyCalibrationSection(tStatus2&) override;
    // A date, a temperature, or one constant of a channel: that of the range in the context, else of the first.
    void writeValue(const nKVCLB110::tCalibrationContext&, const nKVVLU100::iValue&, tStatus2&) override;
    uint32_t getImageSize(tStatus2&) override;
    // Whether it is in order that the store has no place for a copy.
    bool mayLackCalibrationCapability(tStatus2&);

    // Bytes. The driver has two operations for writing, and three for reading.
    void writeEEPROM(uint32_t operation, uint32_t address, std::span<const uint8_t>, tStatus2&);
    void readEEPROM(uint32_t address, std::span<uint8_t>, tStatus2&);
    // These two leave the copy as it is.
    void readEEPROMBytes(uint32_t address, std::span<uint8_t>, tStatus2&);
    void readEEPROMImage(std::span<uint8_t> fromItsStart, tStatus2&);
    // Begins and ends the reading itself.
    void readWholeImage(tVector<uint8_t>&, tStatus2&);
    void checkAddresses(uint32_t first, size_t count, tStatus2& status) { _inCopy(first, count, status); }
    // Byte by byte. What isn't read is all ones, as in a blank EEPROM.
    uint16_t readWord(uint32_t address, tStatus2&);
    uint64_t readU64BigEndian(uint32_t address, bool fromDevice, tStatus2&);

    // Items of the selected area. A write refreshes the checksum over the item, and a read warns when that is wrong.
    void writeCalibrationTime(uint64_t seconds, tStatus2&);
    void writeCalibrationTemperature(int8_t degrees, tStatus2&);
    void writeCalibrationReference(uint32_t, tStatus2&);
    uint64_t readCalibrationTime(tStatus2&);
    int8_t readCalibrationTemperature(tStatus2&);
    uint32_t readCalibrationReference(tStatus2&);
    // Constants of that area that don't agree with their checksum are eepromUnreadable, whatever the administrator
    // overrides.
    void checkConstants(uint32_t area, tStatus2&) const;
    // By eepromItem. A text is cut to four characters.
    void writeTextItem(uint32_t item, tWideView, tStatus2&);
    tCaseInsensitiveWString readTextItem(uint32_t item, tStatus2&);

private:
    bool _checkOpen(tStatus2&) const;
    void _startRuntime(tStatus2&);
    void _control(uint32_t code, nKVRTL100::iControlParameterBlock* in, std::span<uint8_t> answer, tStatus2&);
    void _ask(uint32_t code, std::initializer_list<uint32_t> arguments, std::span<uint8_t> answer, tStatus2&);
    uint32_t _askNumber(uint32_t code, tStatus2&);
    // Empty, with eepromAddressOutOfRange, for bytes beyond the end.
    std::span<uint8_t> _inCopy(uint32_t address, size_t count, tStatus2&);

    tKFPXContentMap _contentMap(tStatus2&) const;
    // Most significant byte first.
    void _writeNumber(const tEEPROMItem&, uint64_t, tStatus2&);
    void _writeItem(uint32_t item, uint64_t, tStatus2&);
    std::span<const uint8_t> _readItem(uint32_t item, tStatus2&);
    void _refreshChecksum(nKVMDP100::tEEPROMSection, tStatus2&);
    void _writeConstant(const nKVCLB110::tCalibrationContext&, const nKVVLU100::iValue&, tStatus2&);

    tGUID _device;
    tNarrowString _host;
    const tProductDescriptor* _product = nullptr;
    bool _reestablishesConnection = true;
    uint32_t _area = eepromItem::selfCalibrationArea;
    bool _wasWritten = false;

    std::optional<tModuleRuntime> _runtime;
    uint32_t _id = noRuntimePrimitiveID;
    tVector<uint8_t> _copy;
};

// All modules of this family keep their EEPROM alike, so these two only give the names by which they are created.
class tKFPXCartridgeEEPROMRuntimeManager : public tMIOEEPROMRuntimeManager
{
public:
    static inline tClassKey<tKFPXCartridgeEEPROMRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tMIOEEPROMRuntimeManager>(this, key); }
};

class tKMODCartridgeEEPROMRuntimeManager final : public tKFPXCartridgeEEPROMRuntimeManager
{
public:
    static inline tClassKey<tKMODCartridgeEEPROMRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tKFPXCartridgeEEPROMRuntimeManager>(this, key);
    }
};

// Of the class that the product names, and initialized. Null exactly when the status ends with an error.
std::unique_ptr<tMIOEEPROMRuntimeManager> createEEPROMRuntimeManager(const tProductDescriptor&,
                                                                     nKVRTL120::tDriverProxy&, tStatus2&);

// Now, in whole seconds.
uint64_t currentCalibrationTime();

}
