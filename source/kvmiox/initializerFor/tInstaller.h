// Gives the attributes of an expert the defaults and ranges of one product. Each expert runs an installer when it is
// initialized. What it writes is constant data: a *sheet*, with one setting for each attribute. notation.h tells how
// sheets are written down.
#pragma once

#include "kvaqxfu/tAttribute.h"

#include <span>
#include <variant>

namespace nKVMEX100
{

enum class tValueType : uint8_t
{
    i32,
    observedI32, // The attribute's observer is told of the default.
    u32,
    u64,
    f64,
    text,
    textList, // The default is a list with one empty text.
    zeroTime
};

// A number or a text, by the type of the setting. Numbers are doubles, which hold every integer of the sheets exactly.
union tValue
{
    double number = 0;
    const char16_t* text;
};

// The constant data of a range, in whichever form the type of the attribute needs.
using tAnyFlyweight =
    std::variant<std::monostate, nKVEXL200::tDiscreteRangeFlyweight<int32_t>,
                 nKVEXL200::tDiscreteRangeFlyweight<uint32_t>, nKVEXL200::tDiscreteRangeFlyweight<uint64_t>,
                 nKVEXL200::tDiscreteRangeFlyweight<double>,
                 nKVEXL200::tDiscreteRangeFlyweight<tCaseInsensitiveWString>,
                 nKVEXL200::tContinuousRangeFlyweight<uint32_t>, nKVEXL200::tContinuousRangeFlyweight<uint64_t>,
                 nKVEXL200::tContinuousRangeFlyweight<double>, nKVEXL200::tIntervalRangeFlyweight<uint32_t>>;

// Kinds of product that share their sheets, but not every line of them. Each kind is one bit.
using tProfiles = uint8_t;

namespace profile
{
inline constexpr tProfiles all = 0xFF;

inline constexpr tProfiles usb = 1 << 0;
inline constexpr tProfiles plainNetwork = 1 << 1;
inline constexpr tProfiles timedNetwork = 1 << 2;
inline constexpr tProfiles controller = 1 << 3;
inline constexpr tProfiles network = plainNetwork | timedNetwork;
// These keep time, so they have triggers at a time, and timestamps.
inline constexpr tProfiles timed = timedNetwork | controller;

// Counter modules differ by the number of thresholds of their inputs.
inline constexpr tProfiles oneThreshold = 1 << 4;
inline constexpr tProfiles twoThresholds = 1 << 5;
}

// The default and range of one attribute.
struct tSetting
{
    uint32_t id;
    tValueType type;
    tProfiles profiles;
    tValue start;
    tAnyFlyweight allowed; // Without a range here, the attribute keeps the one that it has.
};

using tSheet = std::span<const tSetting>;

struct tInstaller
{
    // Writes the settings in their order, and skips the attributes that the provider lacks. Defaults aren't checked
    // against their ranges, and some lie outside. The first error ends the run, and nothing is taken back.
    void operator()(nKVEXL200::iAttributeProvider&, tStatus2&) const;

    tSheet sheet;
    tProfiles profile = profile::all;
    tSheet changes = {}; // Each of these settings takes the place of the sheet's for the same attribute.
};

// Writes a default that only the caller knows. Each byte of the text becomes one character.
void installTextDefault(uint32_t id, const char* text, nKVEXL200::iAttributeProvider&, tStatus2&);

}
