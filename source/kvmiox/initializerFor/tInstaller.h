// Gives the attributes of an expert the defaults and ranges of one product. What it writes is constant data: a sheet,
// with one setting for each attribute. notation.h tells how sheets are written down.
#pragma once

#include "kvaqxfu/tAttribute.h"

#include <span>
#include <variant>

namespace nKVMEX100
{

enum class tValueType : uint8_t
{
    i32,
    observedI32, // its observer hears of the default
    u32,
    u64,
    f64,
    text,
    textList, // starts with one empty text
    zeroTime
};

// Every integer of the sheets fits a double.
union tValue
{
    double number = 0;
    const char16_t* text;
};

using tAnyFlyweight =
    std::variant<std::monostate, nKVEXL200::tDiscreteRangeFlyweight<int32_t>,
                 nKVEXL200::tDiscreteRangeFlyweight<uint32_t>, nKVEXL200::tDiscreteRangeFlyweight<uint64_t>,
                 nKVEXL200::tDiscreteRangeFlyweight<double>,
                 nKVEXL200::tDiscreteRangeFlyweight<tCaseInsensitiveWString>,
                 nKVEXL200::tContinuousRangeFlyweight<uint32_t>, nKVEXL200::tContinuousRangeFlyweight<uint64_t>,
                 nKVEXL200::tContinuousRangeFlyweight<double>, nKVEXL200::tIntervalRangeFlyweight<uint32_t>>;

// Kinds of product that share their sheets but not every line of them, one bit for each.
using tProfiles = uint8_t;

namespace profile
{
inline constexpr tProfiles all = 0xFF;

inline constexpr tProfiles usb = 1 << 0;
inline constexpr tProfiles plainNetwork = 1 << 1;
inline constexpr tProfiles timedNetwork = 1 << 2;
inline constexpr tProfiles controller = 1 << 3;
inline constexpr tProfiles network = plainNetwork | timedNetwork;
inline constexpr tProfiles timed = timedNetwork | controller; // they keep time: time triggers, timestamps

// Counter modules, by their inputs.
inline constexpr tProfiles oneThreshold = 1 << 4;
inline constexpr tProfiles twoThresholds = 1 << 5;
}

struct tSetting
{
    uint32_t id;
    tValueType type;
    tProfiles profiles;
    tValue start;
    tAnyFlyweight allowed; // none: the attribute keeps the range that it has
};

using tSheet = std::span<const tSetting>;

struct tInstaller
{
    // Writes the settings in their order, and skips the attributes that the provider lacks. A default isn't held
    // against its range. The first error ends the run, and nothing is taken back.
    void operator()(nKVEXL200::iAttributeProvider&, tStatus2&) const;

    tSheet sheet;
    tProfiles profile = profile::all;
    tSheet changes = {}; // each takes the place of the sheet's setting for the same attribute
};

// For a default that only the caller knows. Each byte becomes one character.
void installTextDefault(uint32_t id, const char* text, nKVEXL200::iAttributeProvider&, tStatus2&);

}
