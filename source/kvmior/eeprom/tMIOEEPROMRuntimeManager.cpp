/*
 * Opens a module's EEPROM through a runtime of driver primitives and moves bytes between it, the
 * caller and a copy in memory. Opening finds the module's place, starts the runtime and fills the
 * copy. After that each operation goes through _control, which refuses to work on a closed EEPROM.
 * The copy sets the bounds for writeEEPROM and readEEPROM, and is changed only after the driver
 * has succeeded. The destructor renews the image in the store if writes were committed.
 */
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"

#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvfwku/parameterBlocks.h"
#include "kvmior/askDevice.h"
#include "kvmior/eeprom/tKMODCartridgeCalCFSLoader.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"

using nKVRTL100::tFixedSizeControlParameterBlock;

namespace nKVMRX100
{
namespace
{

namespace operations = controls::primitive;

// The catalogue names a manager class by text, and createEEPROMRuntimeManager makes the instance
// from that name, so these names have to match the catalogue's.
const tRegistration<tMIOEEPROMRuntimeManager> general{"nKVMRX100::tMIOEEPROMRuntimeManager"};
const tRegistration<tKFPXCartridgeEEPROMRuntimeManager> ofControllers{"nKVMRX100::tKFPXCartridgeEEPROMRuntimeManager"};
const tRegistration<tKMODCartridgeEEPROMRuntimeManager> ofChassis{"nKVMRX100::tKMODCartridgeEEPROMRuntimeManager"};

}

std::unique_ptr<tMIOEEPROMRuntimeManager> createEEPROMRuntimeManager(const tProductDescriptor& product,
                                                                     nKVRTL120::tDriverProxy& module, tStatus2& status)
{
    if (!product.eepromCaps) report(status, statuses::missingObject);
    if (status.isError()) return nullptr;
    auto manager = newInstanceOf<tMIOEEPROMRuntimeManager>(product.eepromCaps->runtimeManager, status);
    if (manager) manager->initialize(module, status);
    return status.isError() ? nullptr : std::move(manager);
}

tMIOEEPROMRuntimeManager::~tMIOEEPROMRuntimeManager()
{
    // Only commitWrites sets the flag, and it needs an open EEPROM, so _product isn't null here.
    if (_wasWritten && _product->calibrationCaps)
        withDroppedStatus([&](tStatus2& dropped) {
            // Opening closes the old runtime first, so the load works on a fresh one.
            open(dropped);
            tVector<uint8_t> image;
            tKMODCartridgeCalCFSLoader::load(_device, _host, *this, *_product, image, dropped);
        });
    // This status is a new one, because close does nothing under an error and the load may have
    // left one.
    withDroppedStatus([&](tStatus2& dropped) { close(dropped); });
}

void tMIOEEPROMRuntimeManager::initialize(nKVRTL120::tDriverProxy& module, tStatus2& status)
{
    // This only shows that the driver is there: the EEPROM of a simulated module is reached like any other.
    askIsSimulated(module, status);
    if (status.isError()) return;
    _device = module.getDeviceGUID();
    _host.assign(module.getHostname());
    if (!checkAllocation(_host, status)) return;
    // The error of a module that can't name its product is dropped, and the fallback product takes
    // its place.
    _product = withDroppedStatus([&](tStatus2& dropped) { return askProduct(module, dropped); });
    if (!_product) _product = getProductDescriptorByID(specialValue::fallbackModuleProductID, status);
}

void tMIOEEPROMRuntimeManager::open(tStatus2& status)
{
    close(status);
    if (!_product) report(status, statuses::missingObject);
    if (status.isError()) return;
    // The way to the EEPROM of an unknown module is that of the product which the store expects in its slot.
    const tModulePlace place = findModulePlace(_host, _device, _product->eepromCaps ? _product : nullptr, status);
    // _startRuntime takes the name of the supervisor from these caps, so they have to be there.
    if (!status.isError() && !place.product->eepromCaps) report(status, statuses::missingObject);
    if (status.isError()) return;

    _runtime.emplace(place, status);
    _startRuntime(status);
    if (status.isError()) return _runtime.reset();
    // Until this has filled the copy, _inCopy refuses every access of one byte or more.
    readWholeImage(_copy, status);
    // The runtime is up by now and has to be taken down in order. Under the failed status close
    // would return at once.
    if (status.isError()) withOwnStatus(status, [&](tStatus2& own) { close(own); });
}

void tMIOEEPROMRuntimeManager::_startRuntime(tStatus2& status)
{
    if (status.isError()) return;
    _runtime->addBatch(status);
    _runtime->addSPI(calibrationAsOwner, status);
    tEEPROMSettings eeprom;
    eeprom.resource.assign(_device, resourceNames::eeprom, 0, status);
    // The EEPROM's primitive refers to the serial interface by its ID, so addSPI has to come
    // before.
    eeprom.spiPrimitiveID = static_cast<int32_t>(_runtime->interfaceID());
    const tModulePlace& place = _runtime->place();
    _id = _runtime->add(eeprom, place.product->eepromCaps->supervisor, status);

    if (_reestablishesConnection && place.chassisProduct->busCaps->kind == busKind::network)
    {
        nKVCNR100::tConnectionReestablishingSettings connection;
        connection.device = place.chassis;
        _runtime->add(connection, "nKVCNR100::tConnectionReestablishingSupervisor",
                      nKVRTL100::tEnvironmentID::userMode(), status);
    }
    // The commit is addressed to the EEPROM's primitive, so the runtime is brought up before it is
    // sent.
    _runtime->bringUp(status);
    _runtime->send({{_id, controls::supervisor::commit}}, status);
}

void tMIOEEPROMRuntimeManager::readWholeImage(tVector<uint8_t>& image, tStatus2& status)
{
    beginRead(status);
    if (status.isError()) return;
    const uint32_t size = getImageSize(status);
    // After an error the size is UINT32_MAX, which must not reach resize.
    if (!status.isError()) image.resize(size);
    checkAllocation(image, status);
    readEEPROMImage(image, status);
    withOwnStatus(status, [&](tStatus2& own) { endWrite(own); });
}

void tMIOEEPROMRuntimeManager::close(tStatus2& status)
{
    // Without a runtime there is nothing to undo, so a second call does nothing. The steps below
    // reverse those of _startRuntime.
    if (status.isError() || !_runtime) return;
    _runtime->send({{_id, controls::supervisor::uncommit}}, status);
    _runtime->takeDown(status);
    _runtime.reset();
    _copy = {};
}

void tMIOEEPROMRuntimeManager::finishAccess(tStatus2& status)
{
    // Each step has its own status, so the EEPROM is closed even if ending the access fails.
    withOwnStatus(status, [&](tStatus2& own) { endWrite(own); });
    withOwnStatus(status, [&](tStatus2& own) { close(own); });
}

bool tMIOEEPROMRuntimeManager::_checkOpen(tStatus2& status) const
{
    // The answer is false under an earlier error too, so callers can use it as their only check
    // before they go on.
    if (!_runtime) report(status, statuses::missingObject);
    return !status.isError();
}

void tMIOEEPROMRuntimeManager::_control(uint32_t code, nKVRTL100::iControlParameterBlock* in, std::span<uint8_t> answer,
                                        tStatus2& status)
{
    tFixedSizeControlParameterBlock out(answer.data(), answer.size(), status);
    // An operation that answers nothing gets a null block instead of an empty one.
    if (_checkOpen(status)) _runtime->runtime().control({_id, code}, in, answer.empty() ? nullptr : &out, status);
}

void tMIOEEPROMRuntimeManager::_ask(uint32_t code, std::initializer_list<uint32_t> arguments, std::span<uint8_t> answer,
                                    tStatus2& status)
{
    // Each argument takes four bytes, in the order given: the two arguments of readEEPROMImage
    // make a block of 8 bytes.
    tFixedSizeControlParameterBlock in(arguments.size() * sizeof(uint32_t), status);
    for (const uint32_t argument : arguments) in.writeU32(argument, status);
    _control(code, &in, answer, status);
}

uint32_t tMIOEEPROMRuntimeManager::_askNumber(uint32_t code, tStatus2& status)
{
    uint8_t bytes[sizeof(uint32_t)] = {};
    _control(code, nullptr, bytes, status);
    return nKVOBX100::tByteReader(bytes).readU32(status);
}

void tMIOEEPROMRuntimeManager::beginRead(tStatus2& status)
{
    _control(operations::beginEEPROMRead, nullptr, {}, status);
}

void tMIOEEPROMRuntimeManager::beginWrite(tStatus2& status)
{
    _control(operations::beginEEPROMWrite, nullptr, {}, status);
}

void tMIOEEPROMRuntimeManager::endWrite(tStatus2& status)
{
    // One operation ends both reading and writing. The check keeps _control from reporting
    // missingObject for a closed EEPROM.
    if (_runtime) _control(operations::endEEPROMAccess, nullptr, {}, status);
}

uint32_t tMIOEEPROMRuntimeManager::getImageSize(tStatus2& status)
{
    const uint32_t size = _askNumber(operations::getEEPROMSize, status);
    // A size of 65536 bytes is still accepted, and 65537 is refused.
    if (size > addressCount) report(status, statuses::eepromAddressOutOfRange);
    return status.isError() ? UINT32_MAX : size;
}

bool tMIOEEPROMRuntimeManager::mayLackCalibrationCapability(tStatus2& status)
{
    return _askNumber(operations::hasNoCalibrationCapability, status) != 0;
}

std::span<uint8_t> tMIOEEPROMRuntimeManager::_inCopy(uint32_t address, size_t count, tStatus2& status)
{
    // In a copy of 64 bytes, 4 bytes at address 60 fit and 5 don't. The answer points into the
    // copy itself, so it is valid only until the EEPROM is closed or opened again.
    if (_checkOpen(status) && uint64_t{address} + count > _copy.size())
        report(status, statuses::eepromAddressOutOfRange);
    return status.isError() ? std::span<uint8_t>() : std::span(_copy).subspan(address, count);
}

void tMIOEEPROMRuntimeManager::writeEEPROM(uint32_t operation, uint32_t address, std::span<const uint8_t> bytes,
                                           tStatus2& status)
{
    const std::span<uint8_t> copy = _inCopy(address, bytes.size(), status);
    // The block holds the address, the count and then the bytes, so writing 2 bytes takes 10.
    tFixedSizeControlParameterBlock in(2 * sizeof(uint32_t) + bytes.size(), status);
    in.writeU32(address, status);
    in.writeU32(static_cast<uint32_t>(bytes.size()), status);
    for (const uint8_t byte : bytes) in.writeU8(byte, status);
    _control(operation, &in, {}, status);
    // The copy changes only after the driver has taken the bytes, so a failed write leaves it as
    // it was.
    if (!status.isError()) std::ranges::copy(bytes, copy.begin());
}

void tMIOEEPROMRuntimeManager::readEEPROM(uint32_t address, std::span<uint8_t> bytes, tStatus2& status)
{
    const std::span<uint8_t> copy = _inCopy(address, bytes.size(), status);
    _ask(operations::readEEPROMBytes, {address, static_cast<uint32_t>(bytes.size())}, bytes, status);
    if (!status.isError()) std::ranges::copy(bytes, copy.begin());
}

void tMIOEEPROMRuntimeManager::readEEPROMBytes(uint32_t address, std::span<uint8_t> bytes, tStatus2& status)
{
    _ask(operations::readEEPROMRange, {address, 1, static_cast<uint32_t>(bytes.size())}, bytes, status);
}

void tMIOEEPROMRuntimeManager::readEEPROMImage(std::span<uint8_t> bytes, tStatus2& status)
{
    // This can't go through _inCopy, because open uses it to fill a copy that is still empty.
    _ask(operations::readEEPROMImage, {0, static_cast<uint32_t>(bytes.size())}, bytes, status);
}

uint16_t tMIOEEPROMRuntimeManager::readWord(uint32_t address, tStatus2& status)
{
    uint8_t high = 0xFF, low = 0xFF;
    readEEPROM(address, {&high, 1}, status);
    readEEPROM(address + 1, {&low, 1}, status);
    // The byte at the lower address is the high one: 0x12 followed by 0x34 gives 0x1234.
    return static_cast<uint16_t>(high << 8 | low);
}

}
