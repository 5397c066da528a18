/*
 * Copies a module's EEPROM into the configuration store of its host. The stored image is fetched
 * first, because it shows whether the store has a place for one and later serves for comparison.
 * Then the EEPROM is read through the manager, which the caller has opened, and both images are
 * judged by the same examination.
 */
#include "kvmior/eeprom/tKMODCartridgeCalCFSLoader.h"

#include "kvdvcu/tStorageSession.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmiorlp/moduleCaps.h"

using namespace nKVDVC100;

namespace nKVMRX100::tKMODCartridgeCalCFSLoader
{
namespace
{

// The answer is empty where the store has no place for an image.
std::optional<tVector<uint8_t>> storedImageOf(const tGUID& module, tWideView host, tStatus2& status)
{
    const auto configuration = readStoreOf(host, status);
    if (!configuration) return {};
    IcfsObjectEZPtr entry, capability;
    report(status, storeStatusCode(configuration->getStorage().getObject(module, entry)));
    if (status.isError()) return {};

    // A missing capability is no error here: the empty answer lets load decide. An image that is
    // there but has no bytes is still an answer.
    int32_t result = entry.getCapabilityByCLSID(calibrationCapability, capability);
    if (result == storeResult::objectNotFound) return {};
    tVector<uint8_t> image;
    if (result >= 0) result = capability.getBlob(storeProperty::capabilityData, image);
    report(status, result == storeResult::propertyNotFound ? statuses::capabilityDataMissing : storeStatusCode(result));
    return image;
}

// An error where the image can't be read, and a warning where one of its checksums is wrong.
tStatus2 examine(std::span<const uint8_t> image, const tGUID& module)
{
    tStatus2 finding;
    // The map is told that the image may not be damaged, since verify would otherwise check
    // nothing.
    const tKFPXContentMap map(image, module, false, finding);
    for (const auto section : tKFPXContentMap::sections) map.verify(section, finding);
    return finding;
}

}

void load(const tGUID& module, tNarrowView host, tMIOEEPROMRuntimeManager& eeprom, const tProductDescriptor& product,
          tVector<uint8_t>& image, tStatus2& status)
{
    tCaseInsensitiveWString wideHost;
    convertMultiByteToWide(host, wideHost, status);
    const std::optional<tVector<uint8_t>> stored = storedImageOf(module, wideHost, status);
    if (!stored && !eeprom.mayLackCalibrationCapability(status)) report(status, statuses::capabilityDataMissing);
    if (!stored) return;
    if (!product.calibrationCaps || product.calibrationCaps->storageKind != 1 || !product.eepromCaps ||
        product.eepromCaps->format != 1)
        report(status, statuses::notSupported);

    const uint32_t size = eeprom.getImageSize(status);
    if (!status.isError()) image.resize(size);
    checkAllocation(image, status);
    eeprom.beginRead(status);
    // Nothing was begun, so there is nothing to end.
    if (status.isError()) return;
    eeprom.readEEPROMImage(image, status);

    const tStatus2 finding = examine(image, module);
    // An unreadable image doesn't make the load fail. Only warnings are passed on.
    if (!finding.isError()) status.merge(finding);
    // A sound image always goes into the store. A damaged one does so only when the store has nothing better.
    if (finding.code() == 0 || examine(*stored, module).code() != 0)
    {
        nKVRSC100::tStorageSession session(wideHost, status);
        session.setBlob(module, calibrationCapability, storeProperty::capabilityData, image, status);
        session.save(status);
    }
    // The access is ended under a status of its own, so that an earlier error can't prevent it.
    withOwnStatus(status, [&](tStatus2& own) { eeprom.endWrite(own); });
}

}
