/*
 * Tells which variant of a product a module is, by comparing IDs with the variants in the
 * product's capabilities. getCapabilityRecord chooses the way: a simulated module is looked up by
 * the product ID in the store, a real one by the module ID that readModuleID takes from the EEPROM
 * image. Both ways fall back on the default variant when no ID fits. The answers point into the
 * product's capabilities and are not copies, so they live as long as these do.
 */
#include "kvmiox/capabilityRecords.h"

#include "kvkiwano/configurationStore.h"
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

using namespace nKVMRX100;
using nKVDVC100::IcfsObjectEZPtr;
using nKVMDP100::moduleIDAddress;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\expertToolbox";
constexpr uint16_t noModuleID = 0xFFFF;

template <class Matches> const tModuleVariant* matchingOrDefault(const tKMODCartridgeCaps& caps, Matches matches)
{
    // Two passes are needed, since an exact match must win even over a default variant that stands
    // before it in the list.
    auto found = std::ranges::find_if(caps.variants, matches);
    if (found == caps.variants.end()) found = std::ranges::find_if(caps.variants, &tModuleVariant::isDefault);
    return found == caps.variants.end() ? nullptr : &*found;
}

}

const tModuleVariant* findCapabilityRecord(const tKMODCartridgeCaps& caps, uint16_t productID)
{
    const tModuleVariant* found =
        matchingOrDefault(caps, [&](const tModuleVariant& variant) { return variant.productID == productID; });
    if (found) return found;
    // Without a break, the last such variant wins: if the second and the fourth have no product
    // ID, the answer is the fourth.
    for (const tModuleVariant& variant : caps.variants)
        if (!variant.productID) found = &variant;
    return found;
}

uint16_t readModuleID(const IcfsObjectEZPtr& module, tStatus2& status)
{
    // A failed read of the flag must not pass for a real module, so the status is checked after
    // the value.
    if (getDVHAttributeU32(module, storeProperty::isSimulated, status) != 0 || status.isError()) return noModuleID;
    IcfsObjectEZPtr capability;
    if (module.getCapabilityByCLSID(nKVDVC100::calibrationCapability, capability) < 0)
    {
        report(status, statuses::capabilityDataMissing, sourceFile, 278);
        return noModuleID;
    }
    tVector<uint8_t> image;
    report(status, storeStatusCode(capability.getBlob(storeProperty::capabilityData, image)));
    // The ID takes two bytes from moduleIDAddress on. An image that ends before them is refused
    // here, and the error keeps the next line from cutting a span past its end.
    if (image.size() < moduleIDAddress + 2) report(status, statuses::capabilityBlobTooShort, sourceFile, 300);
    return status.isError() ? noModuleID : nKVMDP100::readU16(std::span(image).subspan(moduleIDAddress), status);
}

const tModuleVariant* getCapabilityRecord(const IcfsObjectEZPtr& module, const tProductDescriptor* product,
                                          tStatus2& status)
{
    if (status.isError() || !product || !product->moduleCaps) return nullptr;
    const tModuleVariant* found = nullptr;
    if (getDVHAttributeU32(module, storeProperty::isSimulated, status) != 0)
    {
        const uint32_t productID = getDVHAttributeU32(module, storeProperty::productID, status);
        // The store keeps the product ID in 32 bits, but variants are compared by the low 16:
        // 0x12345 would be looked up as 0x2345.
        found = findCapabilityRecord(*product->moduleCaps, static_cast<uint16_t>(productID));
    }
    else
    {
        const uint16_t moduleID = readModuleID(module, status);
        // After a failed read the ID is 0xFFFF, and the default variant may be found for it. The
        // status check at the end keeps that from being answered.
        found = matchingOrDefault(*product->moduleCaps,
                                  [&](const tModuleVariant& variant) { return variant.moduleID == moduleID; });
    }
    if (!found) report(status, statuses::internalFault, sourceFile, 354);
    return status.isError() ? nullptr : found;
}

const tConnectorCaps* getConnector(const IcfsObjectEZPtr& module, const tProductDescriptor& product, tStatus2& status)
{
    return product.moduleCaps->connectorOf(getCapabilityRecord(module, &product, status));
}

}
