// The module Q158 takes its signals through an exchangeable accessory. The accessory decides how a channel is wired and
// what it may measure. Its product number is the module's mode, which is 0 without one.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"
#include "numbers/others.h"

#include <optional>

namespace nKVMRX100::tKFPXQ158Enums
{

// Each accessory has three forms, which follow the same rules.
enum class tFamilyName
{
    q228,
    q229,
    q230,
    q231,
    q232,
    q233
};

// One accessory.
struct tModel
{
    uint32_t mode;
    const char16_t* name;
    tFamilyName family;
};

inline constexpr tModel models[] = {
    {accessory::q228L, u"KV Q228L", tFamilyName::q228}, {accessory::q228D, u"KV Q228D", tFamilyName::q228},
    {accessory::q228F, u"KV Q228F", tFamilyName::q228}, {accessory::q229L, u"KV Q229L", tFamilyName::q229},
    {accessory::q229D, u"KV Q229D", tFamilyName::q229}, {accessory::q229F, u"KV Q229F", tFamilyName::q229},
    {accessory::q230L, u"KV Q230L", tFamilyName::q230}, {accessory::q230D, u"KV Q230D", tFamilyName::q230},
    {accessory::q230F, u"KV Q230F", tFamilyName::q230}, {accessory::q231L, u"KV Q231L", tFamilyName::q231},
    {accessory::q231D, u"KV Q231D", tFamilyName::q231}, {accessory::q231F, u"KV Q231F", tFamilyName::q231},
    {accessory::q232L, u"KV Q232L", tFamilyName::q232}, {accessory::q232D, u"KV Q232D", tFamilyName::q232},
    {accessory::q232F, u"KV Q232F", tFamilyName::q232}, {accessory::q233L, u"KV Q233L", tFamilyName::q233},
    {accessory::q233D, u"KV Q233D", tFamilyName::q233}, {accessory::q233F, u"KV Q233F", tFamilyName::q233},
};

// What is printed at the pins of a channel.
struct tTerminalLabels
{
    tWideView positiveInput{};
    tWideView negativeInput{};
    tWideView positiveExcitation{};
    tWideView negativeExcitation{};
    tWideView fifth{}; // Only some accessories have a fifth pin.
};

// Where the resistor is over which a current is measured.
namespace shuntCode
{
inline constexpr uint32_t internal = 1;
inline constexpr uint32_t external = 2;
}

// What a user has set for a channel, to be checked against the accessory.
struct tChannelConfiguration
{
    int32_t usageType = 0;
    uint32_t bridgeCode = 0;
    double bridgeResistance = 0;
    double excitation = 0;
    uint32_t shuntCode = 0;
};

// What the accessory wants in place of the channel's values. A field is empty where the channel's value will do.
struct tRequiredValues
{
    std::optional<double> bridgeResistance{};
    std::optional<double> excitation{};
};

tWideView getModeName(uint32_t mode, tStatus2&);

// The position of the range in the module's wiring table. It is -1 for an unknown mode, without an error. The range may
// be null.
int32_t getRangeIndex(uint32_t mode, const tKFPXScaledRange*, tStatus2&);

// Without an excitation its two labels are left as they are.
void getTerminalLabels(uint32_t mode, const tKFPXScaledRange*, double excitation, tTerminalLabels&, tStatus2&);

// Reports a usage type that the accessory can't serve.
void checkMeasurementType(tWideView channelName, uint32_t mode, int32_t usageType, tStatus2&);

// Reports a wrong bridge or shunt. For a wrong resistance or excitation it only answers the right one: reporting those
// is up to the caller.
tRequiredValues checkChannelConfiguration(tWideView channelName, uint32_t mode, const tChannelConfiguration&,
                                          tStatus2&);

}
