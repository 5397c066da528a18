#include "simulatedProducts.h"

#include "terminalGroups.h"

using namespace nSimulation;
using nKVMRX100::tProductDescriptor;

tDevice& addChassis(tSimulation& simulation, const tProductDescriptor& product, std::string name)
{
    constexpr uint32_t wordsPerDegree = 16;
    constexpr auto firstTemperatureWord = static_cast<uint32_t>(31.5 * wordsPerDegree);

    tDevice chassis{.name = std::move(name),
                    .productID = product.productID,
                    .channels = {.supplier = "nKVMEX100::tPhysicalChannelSupplier"},
                    .wantsDetectionThread = true,
                    .dmaBufferSizes = {4096, 4096, 1024, 512}};
    if (const nKVMRX100::tDriverCaps* driver = product.driverCaps)
        chassis.driver = {driver->initializer, driver->client, driver->finalizer};
    const uint32_t sensors = product.chassisCaps ? product.chassisCaps->temperatureSensors : 0;
    for (uint32_t sensor = 0; sensor < sensors; ++sensor)
        chassis.temperatureWords.push_back(static_cast<uint16_t>(firstTemperatureWord + sensor * wordsPerDegree));
    chassis.terminalGroups = terminalGroupsOf(product);
    return simulation.addDevice(std::move(chassis));
}

tDevice& addModule(tSimulation& simulation, const tDevice& chassis, uint32_t slot, const tProductDescriptor& product,
                   std::string name)
{
    const bool isKnownByVariant = product.productID == specialValue::variantProductID;
    return simulation.addDevice(
        {.name = std::move(name),
         .kind = tDeviceKind::module,
         .productID = isKnownByVariant ? product.moduleCaps->variants[0].productID.value() : product.productID,
         .host = chassis.host,
         .parent = chassis.guid,
         .position = slot,
         .channels = {"nKVMEX100::tKMODCartridgePhysicalChannelSupplier",
                      "nKVMEX100::tKMODCartridgePhysicalChannelMapper"},
         .terminalGroups = terminalGroupsOf(product)});
}
