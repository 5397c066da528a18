// The catalogue of all products: one constant descriptor for each chassis, controller and module, and the ways to find
// it.
//
// What a product can do stands in *caps* records (capabilities), one for each of its functions, to which the descriptor
// points. Experts and drivers read these, and never ask for a product's name or number. `catalogue/catalogue.cpp` lists
// the products.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/chassisCaps.h"
#include "kvmiorlp/tChannelCaps.h"
#include "kvtmx5ru/tTMX5Caps.h"

namespace nKVMRX100
{

// Whoever reads the caps of a module includes their header, so that a new field there doesn't rebuild everybody:
// tKMODCartridgeCaps.h, tModuleAICaps.h for analog input, and moduleCaps.h for the rest.
struct tCalibrationCaps;
struct tConnectorCaps;
struct tConnectorTerminal;
struct tEEPROMCaps;
struct tKMODCartridgeCaps;
struct tModuleAICaps;
struct tModuleAOCaps;
struct tModuleCounterCaps;
struct tModuleDIOCaps;
struct tModuleVariant;
struct tPowerCaps;
struct tTEDSCaps;

// The family of a product, as four characters in a number.
enum class tFamilyTag : uint32_t
{
    // "tmx5": a chassis or controller, which has the timing chip of that name.
    chassis = 0x746D7835,
    // " tsa": a module.
    module = 0x20747361,
    // " eol": a product that is no longer served.
    endOfLife = 0x20656F6C
};

// The caps of a function that chassis and modules describe in different terms, such as analog input. A product has at
// most one of the two records.
template <typename tOfChassis, typename tOfModule> struct tFunctionCaps
{
    const tOfChassis* chassis = nullptr;
    const tOfModule* module = nullptr;

    explicit operator bool() const { return chassis || module; }
};

// All that is known of a product. A null pointer means that the product lacks that feature.
struct tProductDescriptor
{
    tProductName productName{};
    tProductName displayName{};
    // The number by which the framework knows the product. `specialValue::variantProductID` means that the ID of its
    // first variant stands for it.
    uint32_t productID = 0;
    tFamilyTag familyTag = tFamilyTag::module;
    // The look-ups by ID and by name refuse an unsupported product.
    bool unsupported = false;
    // A product that isn't enabled is served only when the driver parameter "OverrideDisabledDevices" is set.
    bool enabled = true;

    const tBusCaps* busCaps = nullptr;
    const tTimebaseCaps* timebaseCaps = nullptr;
    const tChannelCapsBlock* channelCaps = nullptr;
    tFunctionCaps<tChassisAICaps, tModuleAICaps> aiCaps{};
    tFunctionCaps<tChassisAOCaps, tModuleAOCaps> aoCaps{};
    tFunctionCaps<tChassisDIOCaps, tModuleDIOCaps> dioCaps{};
    tFunctionCaps<tChassisCounterCaps, tModuleCounterCaps> counterCaps{};

    // Chassis and controllers
    const tChassisCaps* chassisCaps = nullptr;
    const nKVTMX5RLP100::tTMX5Caps* timingChipCaps = nullptr;
    const tCDIOCaps* cdioCaps = nullptr;
    const tDriverCaps* driverCaps = nullptr;
    const tChassisFirmwareCaps* chassisFirmwareCaps = nullptr;

    // Modules
    const tKMODCartridgeCaps* moduleCaps = nullptr;
    const tEEPROMCaps* eepromCaps = nullptr;
    const tCalibrationCaps* calibrationCaps = nullptr;
    const tTEDSCaps* tedsCaps = nullptr;
    const tPowerCaps* powerCaps = nullptr;
};

// All products, in the order in which the look-ups walk them. When two fit, the first is found.
std::span<const tProductDescriptor> productDescriptors();

// Finds a product by its ID, or by that of a variant which is a product of its own. An unsupported or unknown one is an
// error.
const tProductDescriptor* getProductDescriptorByID(uint32_t productID, tStatus2&);
// Finds a product by its name, or by that of a variant which is a product of its own. An unsupported or unknown one is
// an error.
const tProductDescriptor* findProductDescriptorByName(std::string_view name, tStatus2&);

// Finds the product to which a detected module belongs, supported or not. The module tells only its module ID, which is
// that of a variant.
const tProductDescriptor* findParentProductDescriptor(uint32_t moduleID, tStatus2&);

// Tells whether the number is the ID of a product or of a module.
bool isKnownProductID(uint32_t id, const tStatus2&);

}
