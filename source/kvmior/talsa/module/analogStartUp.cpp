#include "kvkiwano/tTimerTimeout.h"
#include "kvmiop/tKFPX_EEPROMDataRetriever.h"
#include "kvmior/askDevice.h"
#include "kvmior/eeprom/tMIOEEPROMRuntimeManager.h"
#include "kvmior/tScopedTask.h"
#include "kvmior/talsa/module/moduleStartUp.h"
#include "kvmior/talsa/module/tKMODCartridgeBaseAORuntimeManager.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"

namespace nKVMRX100
{
namespace
{

tVector<uint8_t> readWholeEEPROM(const tProductDescriptor& product, nKVRTL120::tDriverProxy& module, tStatus2& status)
{
    tVector<uint8_t> image;
    const auto eeprom = createEEPROMRuntimeManager(product, module, status);
    if (!eeprom) return image;
    eeprom->open(status);
    eeprom->readWholeImage(image, status);
    withOwnStatus(status, [&](tStatus2& own) { eeprom->close(own); });
    return image;
}

}

void zeroAnalogOutputs(const tGUID& module, tNarrowView host, const tProductDescriptor& product,
                       std::span<const uint8_t> image, tStatus2& status)
{
    const tModuleAOCaps* ao = product.aoCaps.module;
    if (!ao || !product.calibrationCaps || !product.eepromCaps || ao->soundAndVibration) return;
    const uint32_t address = nKVMDP100::locateConstants(image, module, status).address;
    const auto outputs = newInstanceOf<tKMODCartridgeBaseAORuntimeManager>(ao->runtimeManager, status);
    if (!outputs) return;

    // The runtime manager wants its operations in this order.
    outputs->configure(host, module, product, status);
    outputs->readCalibrationData(address, image, status);
    outputs->startRuntime(status);
    outputs->updateOutputs(status);
    if (!status.isError() && ao->startupDelay != 0)
        nKVKIWANO_1_0::tTimerTimeout(ao->startupDelay, status).waitForExpiration(status);
    outputs->stopRuntime(status);
}

void zeroAnalogOutputs(nKVRTL120::tDriverProxy& module, tStatus2& status)
{
    const tProductDescriptor* product = askProduct(module, status);
    if (!product || !product->eepromCaps) return;
    const tVector<uint8_t> image = readWholeEEPROM(*product, module, status);
    zeroAnalogOutputs(module.getDeviceGUID(), module.getHostname(), *product, image, status);
}

// The front end resets the supply when it gets a record with powerReset, so reserving a task on it is enough.
void resetPowerDevice(const nKVRTL120::tDriverProxy& module, tStatus2& status)
{
    if (status.isError()) return;
    tScopedTask task(module.getHostname(), status);
    task.createChannelsOn(module.getDeviceGUID(), u"power",
                          {.type = values::channelType::analogInput, .usage = values::usageTypeAI::power}, status);
    task.setAttribute(nKVEXL200::onChannels(), attributes::powerReset, uint32_t{1}, status);
    task.verify(status);
    task.reserve(status);
}

}
