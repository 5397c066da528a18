// The catalogue: one constant descriptor for each chassis, controller and module, and the ways to find it.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/chassisCaps.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tChannelCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvtmx5ru/tTMX5Caps.h"

namespace nKVMRX100
{

enum class tFamilyTag : uint32_t
{
    chassis = 0x746D7835,  // "tmx5": built on the timing chip, controllers too
    module = 0x20747361,   // " tsa"
    endOfLife = 0x20656F6C // " eol"
};

// A chassis and a module describe the same function in different terms. A product has at most one of the two.
template <typename tOfChassis, typename tOfModule> struct tFunctionCaps
{
    const tOfChassis* chassis = nullptr;
    const tOfModule* module = nullptr;

    explicit operator bool() const { return chassis || module; }
};

// A null record means that the product lacks the feature.
struct tProductDescriptor
{
    tProductName productName{};
    tProductName displayName{};
    uint32_t productID = 0; // specialValue::variantProductID: that of the first variant stands for it
    tFamilyTag familyTag = tFamilyTag::module;
    bool unsupported = false;
    bool enabled = true; // otherwise served only with the driver parameter "OverrideDisabledDevices"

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

// In the order in which the look-ups walk them.
std::span<const tProductDescriptor> productDescriptors();

// These two also know the variants that are products of their own, and refuse an unsupported product.
const tProductDescriptor* getProductDescriptorByID(uint32_t productID, tStatus2&);
const tProductDescriptor* findProductDescriptorByName(std::string_view name, tStatus2&);

// The product that a detected module belongs to, supported or not.
const tProductDescriptor* findParentProductDescriptor(uint32_t moduleID, tStatus2&);

// Module IDs count too.
bool isKnownProductID(uint32_t id, const tStatus2&);

}
