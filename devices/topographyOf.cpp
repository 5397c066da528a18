/*
 * Composes the name from a fixed prefix and suffix around a family, which is read off the
 * descriptor's capabilities. A descriptor with moduleCaps is judged as a module, otherwise as a
 * chassis. Digital modules are split further by their ports.
 */
#include "topographyOf.h"

#include "kvmiorlp/moduleCaps.h"

using namespace nKVMRX100;

namespace
{

std::string familyOfChassis(const tProductDescriptor& chassis)
{
    const std::string_view driver = chassis.driverCaps ? chassis.driverCaps->kernelDriver : "";
    // The first match wins. A missing driver name is searched as empty text, which leaves the
    // choice to the slot count.
    for (const char* family : {"Tovin", "Sorvik", "Brimco"})
        if (driver.find(family) != driver.npos) return family;
    return chassis.chassisCaps && chassis.chassisCaps->moduleSlots == 1 ? "Quaddette" : "Vardo";
}

std::string familyOfDigitalModule(const tModuleDIOCaps& caps)
{
    // The test for an empty list has to come first, because the lines below read ports[0].
    if (caps.serial || caps.ports.empty()) return "kMODSerialDIO";
    if (caps.ports[0].lines <= 4) return "kMODParallel4DIO";
    return caps.ports[0].direction == tPortDirection::output ? "kMODParallelDO" : "kMODParallelDI";
}

std::string familyOfModule(const tProductDescriptor& module)
{
    const std::string_view name = module.productName.c_str();
    for (const char* model : {"Q145", "Q195", "Q196", "Q197", "Q199", "Q200", "Q211", "Q227"})
        if (name == std::string("kMOD-") + model) return std::string("kMOD") + model;
    for (const char* bank : {"Q105", "Q106", "Q107"})
        if (name.ends_with(bank)) return std::string("bdFPX") + bank;

    const bool deltaSigma = module.timebaseCaps && module.timebaseCaps->deltaSigma;
    // Inputs are asked about before outputs, so a module with both is named after its inputs.
    if (const tModuleAICaps* input = module.aiCaps.module)
        return deltaSigma ? "kMOD_DSA_AI" : input->multiplexed ? "kMOD_MIO_AI" : "kMOD_SMIO_AI";
    if (module.aoCaps) return deltaSigma ? "kMOD_DSA_AO" : "kMOD_AO";
    return module.dioCaps.module ? familyOfDigitalModule(*module.dioCaps.module) : "kMODSerialDIO";
}

}

std::string topographyOf(const tProductDescriptor& product)
{
    return "n" + (product.moduleCaps ? familyOfModule(product) : familyOfChassis(product)) + "::tTopography";
}
