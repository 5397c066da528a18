// What is done once when the driver of a module starts. Its constants go to the store, its outputs to zero, its lines
// get their directions, and the connector that comes with it is entered as its accessory.
#include "kvdvcu/tStorageSession.h"
#include "kvfwku/driverInterfaces.h"
#include "kvkiwano/textConversions.h"
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"
#include "kvmior/askDevice.h"
#include "kvmior/eeprom/tKMODCartridgeCalCFSLoader.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/talsa/module/moduleStartUp.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

using nKVRTL100::tDriverProxy;

namespace nKVMRX100
{
namespace
{

constexpr uint16_t unknownModuleID = 0xFFFF;

// Copies the EEPROM into the store, where tasks look for the constants, and brings the outputs to zero with them. The
// answer is the module ID in the EEPROM.
uint16_t applyCalibration(const tGUID& module, const tProductDescriptor& product, tStatus2& status)
{
    tDriverProxy proxy(module, status);
    const auto eeprom = createEEPROMRuntimeManager(product, proxy, status);
    if (!eeprom) return unknownModuleID;
    eeprom->setNoConnectionReestablishing(true);
    eeprom->open(status);
    tVector<uint8_t> image;
    tKMODCartridgeCalCFSLoader::load(module, {}, *eeprom, product, image, status);
    eeprom->beginRead(status);
    const uint16_t moduleID = eeprom->readWord(nKVMDP100::moduleIDAddress, status);
    eeprom->finishAccess(status);
    zeroAnalogOutputs(module, {}, product, image, status);
    return moduleID;
}

// Modules of one product come in variants, which the module ID tells apart.
const tModuleVariant* variantOf(const tKMODCartridgeCaps& caps, uint16_t moduleID)
{
    const tModuleVariant* found = std::ranges::find(caps.variants, moduleID, &tModuleVariant::moduleID);
    if (found == caps.variants.end()) found = std::ranges::find(caps.variants, true, &tModuleVariant::isDefault);
    return found == caps.variants.end() ? nullptr : found;
}

// Enters the accessory in the store. One that the user has connected stays.
void connectIntegratedAccessory(tNarrowView name, const tGUID& module, tStatus2& status)
{
    constexpr uint32_t connector = 0;
    tCaseInsensitiveWString wanted;
    convertMultiByteToWide(name, wanted, status);
    nKVRSC100::tStorageSession session({}, status);
    tGUID accessory = session.getConnectedAccessory(module, connector, status);
    const tVector<uint32_t> classes = session.getSupportedClassIDs(module, status);
    if (!accessory.isNull()) return;

    const auto* found = std::ranges::find_if(
        classes, [&](uint32_t classID) { return session.getAccessoryClassName(classID, status) == wanted; });
    if (found != classes.end()) accessory = session.createAccessory(*found, module, connector, status);
    if (accessory.isNull()) report(status, statuses::internalFault);
    session.save(status);
}

class tKMODCartridgeDriverInitializer final : public nKVRTL100::iDriverInitializer
{
public:
    static inline tClassKey<tKMODCartridgeDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverInitializer>(this, key); }

    void initialize(tDriverProxy& proxy, tStatus2& status) override
    {
        // A simulated module has no hardware to bring into a state.
        const bool isSimulated = askIsSimulated(proxy, status);
        const tProductDescriptor* product = askProduct(proxy, status);
        if (!product || !product->moduleCaps) report(status, statuses::missingObject);
        if (status.isError()) return;

        const tGUID& module = proxy.getDeviceGUID();
        uint16_t moduleID = unknownModuleID;
        if (!isSimulated && product->calibrationCaps) moduleID = applyCalibration(module, *product, status);
        if (!isSimulated && product->dioCaps) buildKMODCartridgeDIODirectionRuntimeSpecification(module, {}, status);

        const tModuleVariant* variant = variantOf(*product->moduleCaps, moduleID);
        if (variant && variant->integratedAccessory)
            connectIntegratedAccessory(variant->integratedAccessory, module, status);
    }
};

const tRegistration<tKMODCartridgeDriverInitializer> registration{"nKVMRX100::tKMODCartridgeDriverInitializer"};

}
}
