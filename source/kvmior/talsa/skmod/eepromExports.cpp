#include "kvkiwano/textConversions.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/skmod/exportFrames.h"
#include "numbers/controls.h"

using namespace nKVMRX100;

namespace
{

using tEEPROM = tMIOEEPROMRuntimeManager;

// The EEPROM of the module with that name.
std::unique_ptr<tEEPROM> eepromOf(const char* name, tStatus2& status)
{
    tCaseInsensitiveWString wideName;
    if (checkPointer(name, status))
        withPlainStatus(status, [&](tPlainStatus& record) { nKVKIWANO_1_0::asciiToWide(name, wideName, record); });
    const nKVDVC100::tDVHConfiguration* configuration = getDVHConfigInstance(status);
    if (status.isError()) return nullptr;
    const nKVDVC100::tDeviceConfiguration& devices = configuration->getDeviceConfiguration();
    const tGUID module = devices.getDeviceGuidByDeviceIdentifier(wideName, status);
    const tProductDescriptor* product = getProductDescriptorByID(devices.getProductNumber(module, status), status);
    if (!product || !product->eepromCaps) report(status, statuses::eepromUnreadable);
    if (status.isError()) return nullptr;
    nKVRTL120::tDriverProxy proxy(module, status);
    return createEEPROMRuntimeManager(*product, proxy, status);
}

// Whether the caller hears of a failure to end the access.
enum class tFailedEnd
{
    dropped,
    reported
};

// Runs the access on the open EEPROM, and closes it. The status holds what was found wrong with the arguments.
template <class Access> int32_t withModuleEEPROM(const char* name, tFailedEnd failedEnd, tStatus2 status, Access access)
{
    const auto eeprom = eepromOf(name, status);
    if (!eeprom) return status.code();
    eeprom->open(status);
    if (!status.isError()) access(*eeprom, status);

    tStatus2 ending;
    eeprom->endWrite(ending);
    if (failedEnd == tFailedEnd::reported) status.merge(ending);
    withOwnStatus(status, [&](tStatus2& own) { eeprom->close(own); });
    return status.code();
}

tStatus2 checkBuffer(const uint8_t* bytes, uint32_t count)
{
    tStatus2 status;
    if (count > 0) checkPointer(bytes, status);
    return status;
}

int32_t writeAndCommit(const char* name, uint32_t address, const uint8_t* bytes, uint32_t count, tFailedEnd failedEnd)
{
    tStatus2 arguments = checkBuffer(bytes, count);
    if (uint64_t{address} + count > tEEPROM::addressCount) report(arguments, statuses::eepromAddressOutOfRange);
    return withModuleEEPROM(name, failedEnd, arguments, [&](tEEPROM& eeprom, tStatus2& status) {
        // All addresses are checked before the first byte is written.
        eeprom.checkAddresses(address, count, status);
        eeprom.beginWrite(status);
        for (uint32_t i = 0; i < count && !status.isError(); ++i)
            eeprom.writeEEPROM(controls::primitive::writeEEPROMBytes, address + i, {bytes + i, 1}, status);
        eeprom.commitWrites(status);
    });
}

}

int32_t writeEEPROM(const char* module, uint32_t address, uint8_t value)
{
    return withModuleEEPROM(module, tFailedEnd::dropped, {}, [&](tEEPROM& eeprom, tStatus2& status) {
        eeprom.beginWrite(status);
        eeprom.writeEEPROM(controls::primitive::writeEEPROMByte, address, {&value, 1}, status);
    });
}

int32_t writeEEPROM_MultiByte(const char* module, uint32_t address, const uint8_t* data, uint32_t count)
{
    return writeAndCommit(module, address, data, count, tFailedEnd::dropped);
}

int32_t setEEPROM(const char* module, uint32_t address, const uint8_t* value)
{
    return writeAndCommit(module, address, value, 1, tFailedEnd::reported);
}

int32_t readEEPROM(const char* module, uint32_t address, uint8_t* value)
{
    return readEEPROM_MultiByte(module, address, value, 1);
}

int32_t readEEPROM_MultiByte(const char* module, uint32_t address, uint8_t* data, uint32_t count)
{
    return withModuleEEPROM(module, tFailedEnd::dropped, checkBuffer(data, count),
                            [&](tEEPROM& eeprom, tStatus2& status) {
                                eeprom.beginRead(status);
                                eeprom.readEEPROMBytes(address, {data, count}, status);
                            });
}
