// A draft holds a product's records by value, so that a family can be copied and changed field by field. Drafts exist
// only at compile time: describe.h keeps the records that a product has and points its descriptor at them.
//
// What the placeholder*.h files say about a product is not known of the hardware: it was made up to fit what is, and
// the simulated devices follow it. The files of the families hold the known facts and say "placeholder::" wherever they
// lack one. When a real value turns up, write it there and take the placeholder out.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "numbers/others.h"

namespace nKVMRX100::catalogue
{

inline constexpr uint32_t noLimit = 0xFFFFFFFF;

namespace backplanes
{
// Positions, slots, segments, stride, slots per segment, slot mask, digital ports, immediate base.
inline constexpr tBackplaneCaps oneSlot{1, 1, 1, 1, 1, 0x1, 2, 2};
inline constexpr tBackplaneCaps fourSlots{4, 4, 1, 4, 4, 0xF, 2, 2};
inline constexpr tBackplaneCaps fiveSlots{8, 5, 1, 8, 5, 0x1F, 2, 2};
inline constexpr tBackplaneCaps eightSlots{8, 8, 1, 8, 8, 0xFF, 2, 2};
inline constexpr tBackplaneCaps fourteenSlots{16, 14, 2, 8, 7, 0xFF, 4, 4};
}

struct tChassisDraft
{
    tBusCaps bus{};
    tDriverCaps driver{};
    tChassisFirmwareCaps firmware{};
    tChassisCaps chassis{};

    bool hasTimingChip = true; // without one it has none of the following
    nKVTMX5RLP100::tTMX5Caps timingChip{};
    tChassisAICaps ai{};
    tChassisAOCaps ao{};
    tChassisDIOCaps dio{};
    tCDIOCaps cdio{};
    tChassisCounterCaps counter{};
    tChannelCapsBlock channels{};
};

struct tModuleDraft
{
    tProductDescriptor product{}; // the name, and the records that whole families share
    tKMODCartridgeCaps module{};
    std::optional<tCalibrationCaps> calibration{};
    std::optional<tModuleAICaps> ai{};
    std::optional<tModuleAOCaps> ao{};
    std::optional<tModuleDIOCaps> dio{};
    std::optional<tModuleCounterCaps> counter{};
    tChannelCapsBlock channels{};
    std::string_view connectorName{};     // where it is known
    std::span<const int32_t> inputPins{}; // likewise: the positive and the negative one of each input
};

template <tKFPXScaledRange... ranges> constexpr std::array rangeList{ranges...};

using tFirmware = decltype(tKMODCartridgeCaps::firmware);

// For a module that runs the same images in a chassis and in a controller.
constexpr tFirmware sameInControllers(const char* timedImage, const char* staticImage = nullptr)
{
    return {timedImage, timedImage, staticImage, staticImage};
}

constexpr void addVariant(tModuleDraft& m, uint32_t moduleID, const char* integratedAccessory = nullptr)
{
    m.module.variants.append(
        {.moduleID = moduleID, .isDefault = m.module.variants.empty(), .integratedAccessory = integratedAccessory});
}

// The variant added last is sold as a product of its own, under the module's name and that of its connector.
constexpr void sellVariant(tModuleDraft& m, std::string_view connector, uint32_t productID)
{
    tModuleVariant& variant = m.module.variants.items[m.module.variants.size() - 1];
    variant.productName = m.product.productName + " (" + connector + ")";
    variant.productID = productID;
}

}
