// The EEPROM of a module, as bytes and as the storage of its calibration. While it is open it holds the module's serial
// link, so no task can have the module. It keeps a copy of the whole EEPROM, which follows every access.
#pragma once

#include "kvaqxfu/calibrationInterfaces.h"
#include "kvmior/eeprom/tKFPXContentMap.h"
#include "kvmior/tModuleRuntime.h"

namespace nKVMRX100
{

// Any access to a closed EEPROM is missingObject. An EEPROM without a readable layout can still be opened and written:
// only what needs the content map is eepromUnreadable.
//
// The usual order is: initialize, open, beginRead or beginWrite, accesses, commitWrites after writing, finishAccess.
class tMIOEEPROMRuntimeManager : public nKVCLB110::iCalibrationStorage
{
public:
    static inline tClassKey<tMIOEEPROMRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationStorage>(this, key); }

    static constexpr uint32_t addressCount = 0x10000; // A larger EEPROM is refused.

    // After writes were committed, this brings the store's copy of a calibrated module's EEPROM up to date.
    ~tMIOEEPROMRuntimeManager() override;

    // A module that doesn't tell what it is counts as an unknown one, so that it can be given an identity.
    void initialize(nKVRTL120::tDriverProxy&, tStatus2&);
    // An open EEPROM of a network chassis normally reestablishes a lost connection. At the start of the driver it
    // can't, because that is itself a part of establishing the connection.
    void setNoConnectionReestablishing(bool leftOut) { _reestablishesConnection = !leftOut; }

    // A failure leaves it closed.
    void open(tStatus2&) override;
    // Does nothing under an error. finishAccess closes the EEPROM in any case.
    void close(tStatus2&) override;
    // Ends reading or writing and closes the EEPROM. It works under an error too, and merges how that went.
    void finishAccess(tStatus2&);

    // Selects the area that the items below are read from and written to.
    void setCalibrationType(uint32_t area, tStatus2&) override;
    uint32_t getCalibrationType(tStatus2&) override { return _area; }
    void beginRead(tStatus2&) override;
    void beginWrite(tStatus2&) override;
    // Ends writing or reading. It does nothing when the EEPROM is closed.
    void endWrite(tStatus2&) override;
    // Brings all checksums up to date, and has the driver finish the writes.
    void commitWrites(tStatus2&) override;
    // Copies the external calibration over the self-calibration, whose constants are those in use.
    void copyCalibrationSection(tStatus2&) override;
    // Writes a date, a temperature, or one constant of a channel. The context says which it is. For a constant it may
    // also name the channel's range, or else the first range is meant.
    void writeValue(const nKVCLB110::tCalibrationContext&, const nKVVLU100::iValue&, tStatus2&) override;
    uint32_t getImageSize(tStatus2&) override;
    // Whether it is in order that the store has no place for a copy.
    bool mayLackCalibrationCapability(tStatus2&);

    // Writes bytes by one of the driver's two operations, writeEEPROMByte and writeEEPROMBytes.
    void writeEEPROM(uint32_t operation, uint32_t address, std::span<const uint8_t>, tStatus2&);
    // Reads bytes, and notes them in the copy.
    void readEEPROM(uint32_t address, std::span<uint8_t>, tStatus2&);
    // Reads bytes past the copy.
    void readEEPROMBytes(uint32_t address, std::span<uint8_t>, tStatus2&);
    // Reads the EEPROM from its start, past the copy.
    void readEEPROMImage(std::span<uint8_t> fromItsStart, tStatus2&);
    // Begins and ends the reading itself.
    void readWholeImage(tVector<uint8_t>&, tStatus2&);
    // Reports eepromAddressOutOfRange unless the EEPROM has all of these bytes.
    void checkAddresses(uint32_t first, size_t count, tStatus2& status) { _inCopy(first, count, status); }
    // Reads the word byte by byte. A byte that can't be read is all ones, as in a blank EEPROM.
    uint16_t readWord(uint32_t address, tStatus2&);
    uint64_t readU64BigEndian(uint32_t address, bool fromDevice, tStatus2&);

    // This and the five functions below are for items of the selected area. A write refreshes the checksum over the
    // item, and a read warns when the checksum is wrong.
    void writeCalibrationTime(uint64_t seconds, tStatus2&);
    void writeCalibrationTemperature(int8_t degrees, tStatus2&);
    void writeCalibrationReference(uint32_t, tStatus2&);
    uint64_t readCalibrationTime(tStatus2&);
    int8_t readCalibrationTemperature(tStatus2&);
    uint32_t readCalibrationReference(tStatus2&);
    // Constants of the area that don't agree with their checksum are eepromUnreadable, even if the administrator lets
    // damaged EEPROMs be read.
    void checkConstants(uint32_t area, tStatus2&) const;
    // The item is a value of eepromItem. A text is cut to four characters.
    void writeTextItem(uint32_t item, tWideView, tStatus2&);
    tCaseInsensitiveWString readTextItem(uint32_t item, tStatus2&);

private:
    bool _checkOpen(tStatus2&) const;
    void _startRuntime(tStatus2&);
    void _control(uint32_t code, nKVRTL100::iControlParameterBlock* in, std::span<uint8_t> answer, tStatus2&);
    void _ask(uint32_t code, std::initializer_list<uint32_t> arguments, std::span<uint8_t> answer, tStatus2&);
    uint32_t _askNumber(uint32_t code, tStatus2&);
    // Answers these bytes of the copy. Beyond its end the answer is empty, with eepromAddressOutOfRange.
    std::span<uint8_t> _inCopy(uint32_t address, size_t count, tStatus2&);

    tKFPXContentMap _contentMap(tStatus2&) const;
    // Writes a number with its most significant byte first.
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
    bool _wasWritten = false; // The store's copy then has to be renewed.

    std::optional<tModuleRuntime> _runtime;
    uint32_t _id = noRuntimePrimitiveID; // This is the EEPROM's primitive.
    tVector<uint8_t> _copy;
};

// Gives the same manager another registered name, which no product of the catalogue uses.
class tKFPXCartridgeEEPROMRuntimeManager : public tMIOEEPROMRuntimeManager
{
public:
    static inline tClassKey<tKFPXCartridgeEEPROMRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tMIOEEPROMRuntimeManager>(this, key); }
};

// Gives the same manager the registered name that the catalogue has for every module.
class tKMODCartridgeEEPROMRuntimeManager final : public tKFPXCartridgeEEPROMRuntimeManager
{
public:
    static inline tClassKey<tKMODCartridgeEEPROMRuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tKFPXCartridgeEEPROMRuntimeManager>(this, key);
    }
};

// A manager of the class that the product names, initialized. It is null exactly when the status ends with an error.
std::unique_ptr<tMIOEEPROMRuntimeManager> createEEPROMRuntimeManager(const tProductDescriptor&,
                                                                     nKVRTL120::tDriverProxy&, tStatus2&);

// The present time as an EEPROM keeps it, in whole seconds.
uint64_t currentCalibrationTime();

}
