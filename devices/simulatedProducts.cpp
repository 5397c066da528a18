#include "simulatedProducts.h"

#include "eepromImage.h"
#include "kvdvcu/storeObjects.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "oscillators.h"
#include "sim/networkChassis.h"
#include "sim/resources.h"
#include "sim/routing.h"
#include "sim/storeEntries.h"
#include "sim/terminals.h"
#include "syncCables.h"
#include "terminalGroups.h"
#include "topographyOf.h"

using namespace nSimulation;
using nKVMRX100::tProductDescriptor;

namespace
{

// The sensors of chassis and modules count in sixteenths of a degree.
constexpr uint32_t wordsPerDegree = 16;
constexpr auto firstTemperatureWord = static_cast<uint32_t>(31.5 * wordsPerDegree);

// Remembers with each device which product it is.
struct tProduct : iState
{
    const tProductDescriptor* descriptor = nullptr;
};

// What a module has on the backplane: the blocks and terminals of its slot, which are the chassis's. A reset of the
// module takes them from its tasks, so that the next one can set them up.
struct tSlotOfModule : iState
{
    void deviceWasReset() override
    {
        using namespace nKVMRX100::resourceNames;
        if (!productOf(*chassis)) return;
        const tSlotPlace place = slotPlaceOf(*chassis, *module);
        for (const std::string_view block :
             {cartridgeSPI, cartridgeHSI, cartridgeMiscellaneous, cartridgeProcessor, cartridgeDataMemory,
              cartridgeActionBit, cartridgeTimer, cartridgeLineFilter})
            loseResource(*chassis, block, static_cast<int32_t>(place.position), *module);
        breakConnectionsTo(*chassis, place.name + "/");
    }

    tDevice* chassis = nullptr;
    tDevice* module = nullptr;
};

tDevice& add(tSimulation& simulation, tDevice device, const tProductDescriptor& product)
{
    device.states.get<tProduct>().descriptor = &product;
    return simulation.addDevice(std::move(device));
}

// The two clocks that delta-sigma modules can share.
void applyOversampleClocks(tDevice& device)
{
    fitClock(device, "12.8MHzTimebase", clockRate::timebase12M8Hz);
    fitClock(device, "13.1072MHzTimebase", clockRate::timebase13M1072Hz);
}

// Gives a chassis its timebases. It also limits how many tasks can use the units that keep time: of all other resources
// a chassis has as many as are asked for.
void fitClocks(tDevice& chassis, const tProductDescriptor& product)
{
    constexpr int32_t timeTriggers = 5, timestamps = 8;
    terminalOf(chassis, "High").apply(steadyLevel(true));
    const nKVMRX100::tTimebaseCaps* timebases = product.timebaseCaps;
    for (size_t i = 0; timebases && i < timebases->names.size(); ++i)
    {
        const std::u16string_view name = timebases->names[i];
        fitClock(chassis, std::string(name.begin(), name.end()), timebases->baseRate / timebases->divisors[i]);
    }
    // A chassis that keeps time derives these clocks from the time's own clock.
    if (product.chassisCaps && product.chassisCaps->timeSync)
    {
        fitClock(chassis, "10MHzTimebase", clockRate::timebase10MHz);
        applyOversampleClocks(chassis);
    }
    limitResources(chassis, std::string(nKVMRX100::resourceNames::timeTrigger), timeTriggers);
    limitResources(chassis, std::string(nKVMRX100::resourceNames::timestamp), timestamps);
}

// Gives a delta-sigma module the clock on which its converters run unless they get another one.
void fitOscillator(tDevice& module, const tProductDescriptor& product)
{
    if (!product.timebaseCaps || !product.timebaseCaps->deltaSigma) return;
    applyOversampleClocks(module);
    for (const char* name : {"Oversample", product.aoCaps ? "ao/SampleClockTimebase" : "ai/SampleClockTimebase"})
        fitClock(module, name, product.timebaseCaps->baseRate);
}

// Tells the framework's store which terminal blocks the module's variants have built in.
void offerAccessories(tSimulation& simulation, tDevice& module, const nKVMRX100::tKMODCartridgeCaps& caps)
{
    const auto guard = simulation.lock();
    for (const nKVMRX100::tModuleVariant& variant : caps.variants)
        if (variant.integratedAccessory)
        {
            simulation.states.get<tAccessoryClasses>().names[variant.moduleID] = variant.integratedAccessory;
            module.states.get<tSupportedAccessories>().classIDs.push_back(variant.moduleID);
        }
}

// Makes a module known to the store as one that can share signals by cables, and gives it the clocks that it can send.
void fitSyncConnectors(tDevice& module)
{
    module.properties[storeProperty::syncCapable] = 1;
    module.capabilities[nKVDVC100::syncCapability] = {};
    applyOversampleClocks(module);
}

// A module's EEPROM and the store's copy of it begin with the same content.
void fitEEPROM(tDevice& module, const tProductDescriptor& product, uint32_t moduleID)
{
    if (!product.eepromCaps) return;
    const tBytes image = newEEPROMImage(product, moduleID);
    module.states.get<tEEPROM>().bytes = image;
    module.capabilities[nKVDVC100::calibrationCapability][storeProperty::capabilityData] = image;
}

// Each line of a parallel module has its own wire, so tasks get in each other's way only on the same line. The blocks
// of such a slot are therefore shared, while those of other slots belong to one task at a time.
void letTasksShare(tSimulation& simulation, tDevice& module, const tProductDescriptor& product)
{
    using namespace nKVMRX100::resourceNames;
    if (!product.dioCaps.module || product.dioCaps.module->serial) return;
    tDevice* chassis = simulation.findDevice(module.parent);
    if (!chassis || !productOf(*chassis) || !productOf(*chassis)->dioCaps.chassis) return;
    shareResource(module, cartridgeDIODirection, 0);
    for (const std::string_view block : {cartridgeMiscellaneous, cartridgeProcessor, cartridgeSPI})
        shareResource(*chassis, block, static_cast<int32_t>(slotPlaceOf(*chassis, module).position));
}

}

tDevice& addChassis(tSimulation& simulation, const tProductDescriptor& product, std::string name)
{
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
    chassis.topography = topographyOf(product);
    chassis.terminalGroups = terminalGroupsOf(product);
    fitClocks(chassis, product);
    tDevice& added = add(simulation, std::move(chassis), product);
    if (product.busCaps && product.busCaps->kind == busKind::network)
        putOnNetwork(simulation, added, product.chassisFirmwareCaps->firmwareVersion);
    return added;
}

tDevice& addModule(tSimulation& simulation, const tDevice& chassis, uint32_t slot, const tProductDescriptor& product,
                   std::string name, const nKVMRX100::tModuleVariant* variant)
{
    if (!variant) variant = &product.moduleCaps->variants[0];
    tDevice module{.name = std::move(name),
                   .kind = tDeviceKind::module,
                   .productID = variant->productID.value_or(product.productID),
                   .host = chassis.host,
                   .parent = chassis.guid,
                   .position = slot,
                   .channels = {"nKVMEX100::tKMODCartridgePhysicalChannelSupplier",
                                "nKVMEX100::tKMODCartridgePhysicalChannelMapper"},
                   .topography = topographyOf(product),
                   .terminalGroups = terminalGroupsOf(product)};
    if (product.moduleCaps->temperatureSensorKind != 0) module.temperatureWords = {firstTemperatureWord};
    module.driver = {product.moduleCaps->driver->initializer, product.moduleCaps->driver->client};
    offerAccessories(simulation, module, *product.moduleCaps);
    if (product.productID == syncModuleProductID) fitSyncConnectors(module);
    fitOscillator(module, product);
    fitEEPROM(module, product, variant->moduleID);
    letTasksShare(simulation, module, product);
    tDevice& added = add(simulation, std::move(module), product);
    auto& itsSlot = added.states.get<tSlotOfModule>();
    itsSlot.chassis = simulation.findDevice(chassis.guid);
    itsSlot.module = &added;
    if (product.productID == syncModuleProductID) laySyncRing(simulation);
    return added;
}

const tProductDescriptor* productOf(tDevice& device)
{
    return device.states.get<tProduct>().descriptor;
}

std::string nameOf(const nKVMRX100::tChannelCaps& channel)
{
    const std::u16string_view name = channel.name;
    return {name.begin(), name.end()};
}

std::string segmentPrefix(const nKVMRX100::tChassisCaps& chassis, uint32_t segment)
{
    return chassis.segments > 1 ? "Segment" + std::to_string(segment + 1) + "/" : "";
}

tSlotPlace slotPlaceOf(tDevice& chassis, const tDevice& module)
{
    const nKVMRX100::tChassisCaps& caps = *productOf(chassis)->chassisCaps;
    const uint32_t segment = module.position / caps.slotsPerSegment;
    const uint32_t within = module.position % caps.slotsPerSegment;
    return {segment * caps.slotStride + within, segment, within,
            segmentPrefix(caps, segment) + "Slot" + std::to_string(within + 1)};
}

tDevice* moduleAt(tDevice& chassis, uint32_t position)
{
    for (tDevice& device : tSimulation::inUse()->devices())
        if (device.kind == tDeviceKind::module && device.parent == chassis.guid &&
            slotPlaceOf(chassis, device).position == position)
            return &device;
    return nullptr;
}

std::optional<tInputEngineChoice> chooseInputEngine(tDevice& chassis, int32_t index, uint32_t segment)
{
    // The driver takes the engines of a chassis in another order than it numbers them in its answer.
    constexpr std::pair<const char*, uint16_t> namedEngines[] = {{"ai", 2}, {"te0", 0}, {"te1", 1}, {"di", 3}};
    const nKVMRX100::tChassisCaps& caps = *productOf(chassis)->chassisCaps;
    const bool isNumbered = caps.engineScheme == chassisKind::controller;
    if (index < 0 || index >= (isNumbered ? caps.inputEngines : std::ssize(namedEngines))) return {};
    if (isNumbered) return {{"it" + std::to_string(index), bytesOf(static_cast<uint16_t>(index), uint8_t{0})}};
    const auto [name, number] = namedEngines[index];
    return {{segmentPrefix(caps, segment) + name, bytesOf(number, uint8_t{1})}};
}
