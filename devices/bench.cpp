/*
 * Turns catalogue entries into simulated devices. The find functions settle product and variant,
 * and `assembleBench` goes through their results once, so the order of the list decides which
 * chassis and slot a module gets. An error in the status ends that walk, and what was added before
 * it stays. Accessories come afterwards, since they need the module they hang on.
 */
#include "bench.h"

#include "kvdvcu/channelDirectory.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/others.h"

using namespace nSimulation;
using nKVMRX100::tProductDescriptor;

namespace
{

// Has the store learn the channels, as when a device is installed. So the first task on it does what any later one
// does.
void enterChannels(const tDevice& chassis, tStatus2& status)
{
    nKVDVC100::withConfigurationOf({}, status, [&](nKVDVC100::tDVHConfiguration& configuration) {
        nKVDVC100::learnPhysicalChannels(configuration, chassis.guid, status);
    });
}

// A product without an ID of its own is its first variant.
tBenchProduct withVariant(const tProductDescriptor* product, auto isMeant)
{
    // A product that wasn't found stays null here, and one without module data, such as a chassis,
    // has no variants to choose from.
    if (!product || !product->moduleCaps) return product;
    const auto& variants = product->moduleCaps->variants;
    for (const nKVMRX100::tModuleVariant& variant : variants)
        if (isMeant(variant)) return {product, &variant};
    // A matching variant has won by now. A product with an ID of its own is sold without a
    // variant, and any other needs at least one in its list.
    if (product->productID != specialValue::variantProductID) return product;
    return {product, &variants[0]};
}

}

tBenchProduct findBenchProduct(std::string_view name, tStatus2& status)
{
    return withVariant(nKVMRX100::findProductDescriptorByName(name, status),
                       [=](const auto& variant) { return variant.productName.view() == name; });
}

tBenchProduct findBenchProduct(uint32_t productID, tStatus2& status)
{
    return withVariant(nKVMRX100::getProductDescriptorByID(productID, status),
                       [=](const auto& variant) { return variant.productID == productID; });
}

void assembleBench(tSimulation& simulation, std::span<const tBenchProduct> products, tStatus2& status)
{
    const tDevice* chassis = nullptr;
    // The names count on through the whole list, but the slots begin again with each chassis. A
    // two-slot chassis, a module, null, another chassis and a module give mod1 in slot 0 of rack1
    // and mod2 in slot 0 of rack2.
    uint32_t racks = 0, modules = 0, slot = 0, slots = 0;
    for (const auto& [product, variant] : products)
    {
        const bool isChassis = product && product->chassisCaps;
        // Before the first chassis both numbers are 0, so this also catches a module without one,
        // and `chassis` isn't null further down. A null entry needs a free slot too. The report
        // counts slots from 1.
        if (!isChassis && slot == slots)
            report(status, statuses::valueOutOfRange).item(reportItem::slotNumber, slot + 1);
        if (status.isError()) return;
        if (isChassis)
        {
            chassis = &addChassis(simulation, *product, "rack" + std::to_string(++racks));
            slots = product->chassisCaps->moduleSlots;
            slot = 0;
            enterChannels(*chassis, status);
            continue;
        }
        if (product) addModule(simulation, *chassis, slot, *product, "mod" + std::to_string(++modules), variant);
        ++slot;
    }
}

tDevice& addAccessory(tSimulation& simulation, const tDevice& module, uint32_t productID, uint32_t connector)
{
    // The terminal blocks with cold-junction sensors.
    constexpr uint32_t withSensors[] = {0x753E, 0x77B7, 0x781B};
    const auto add = [&](const tDevice& parent, const std::string& suffix, uint32_t position) -> tDevice& {
        return simulation.addDevice({.name = parent.name + suffix,
                                     .kind = tDeviceKind::accessory,
                                     .productID = productID,
                                     .host = parent.host,
                                     .parent = parent.guid,
                                     .position = position});
    };
    tDevice& accessory = add(module, "-connector" + std::to_string(connector), connector);
    // The sensors hang below the terminal block, not the module, and share its product ID. On mod1
    // they are called "mod1-connector0-sensors". The caller gets the block itself.
    if (std::ranges::count(withSensors, productID) != 0) add(accessory, "-sensors", 0);
    return accessory;
}
