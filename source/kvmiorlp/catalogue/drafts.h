// A draft holds a product's records by value, so that a family can be copied and changed field by field. Drafts exist
// only at compile time: describe.h keeps the records that a product has and points its descriptor at them.
//
// What the placeholder*.h files say about a product is not known of the hardware: it was made up to fit what is, and
// the simulated devices follow it. The files of the families hold the known facts and say "placeholder::" wherever they
// lack one. When a real value turns up, write it there and take the placeholder out.
#pragma once

#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "numbers/others.h"

namespace nKVMRX100::catalogue
{

inline constexpr uint32_t noLimit = 0xFFFFFFFF;

namespace backplanes
{
// The numbers are in the order of the fields in tBackplaneCaps.
inline constexpr tBackplaneCaps oneSlot{1, 1, 1, 1, 1, 0x1, 2, 2};
inline constexpr tBackplaneCaps fourSlots{4, 4, 1, 4, 4, 0xF, 2, 2};
inline constexpr tBackplaneCaps fiveSlots{8, 5, 1, 8, 5, 0x1F, 2, 2};
inline constexpr tBackplaneCaps eightSlots{8, 8, 1, 8, 8, 0xFF, 2, 2};
inline constexpr tBackplaneCaps fourteenSlots{16, 14, 2, 8, 7, 0xFF, 4, 4};
}

// The records of a family of chassis or controllers.
struct tChassisDraft
{
    tBusCaps bus{};
    tDriverCaps driver{};
    tChassisFirmwareCaps firmware{};
    tChassisCaps chassis{};

    // A chassis without the timing chip has none of the records that follow.
    bool hasTimingChip = true;
    nKVTMX5RLP100::tTMX5Caps timingChip{};
    tChassisAICaps ai{};
    tChassisAOCaps ao{};
    tChassisDIOCaps dio{};
    tCDIOCaps cdio{};
    tChassisCounterCaps counter{};
    tChannelCapsBlock channels{};
};

// The records of a module.
struct tModuleDraft
{
    // The module's name, and pointers to the records that whole families share.
    tProductDescriptor product{};
    tKMODCartridgeCaps module{};
    std::optional<tCalibrationCaps> calibration{};
    std::optional<tModuleAICaps> ai{};
    std::optional<tModuleAOCaps> ao{};
    std::optional<tModuleDIOCaps> dio{};
    std::optional<tModuleCounterCaps> counter{};
    tChannelCapsBlock channels{};
    // The name of the connector. Where it isn't known, placeholderModules.h picks one.
    std::string_view connectorName{};
    // The pins of the inputs, for each the positive and the negative one. Where they aren't known, placeholderModules.h
    // counts them up.
    std::span<const int32_t> inputPins{};
};

// Makes a table of a module's ranges.
template <tKFPXScaledRange... ranges> constexpr std::array rangeList{ranges...};

using tFirmware = decltype(tKMODCartridgeCaps::firmware);

// For a module that runs the same images in a chassis and in a controller.
constexpr tFirmware sameInControllers(const char* timedImage, const char* staticImage = nullptr)
{
    return {timedImage, timedImage, staticImage, staticImage};
}

// Adds a connector with which the module is built. The first one is the default.
constexpr void addVariant(tModuleDraft& m, uint32_t moduleID, const char* integratedAccessory = nullptr)
{
    m.module.variants.append(
        {.moduleID = moduleID, .isDefault = m.module.variants.empty(), .integratedAccessory = integratedAccessory});
}

// Makes the variant that was added last a product of its own, under the module's name and that of its connector.
constexpr void sellVariant(tModuleDraft& m, std::string_view connector, uint32_t productID)
{
    tModuleVariant& variant = m.module.variants.items[m.module.variants.size() - 1];
    variant.productName = m.product.productName + " (" + connector + ")";
    variant.productID = productID;
}

}
