// How sheets are written down. A sheet holds the defaults and ranges of one expert's attributes on one family of
// products. Each line gives an attribute's type, ID, default and, if there is one, range:
//
//     inline constexpr tLines example{
//         f64(id::sampleClockRate, 1000, between(1, 80e6)),
//         i32(id::sampleClockActiveEdge, edge::rising, oneOf(edge::rising, edge::falling)),
//         sharedBlock,
//         only(profile::controller, u32(id::singlePointSetting1, 100)),
//     };
//
// Lines are installed in their order. Allowed values keep their order too, and errors list them in it. An attribute or
// value whose meaning nobody knows stands as its number.
//
// Lines exist for the compiler alone. It makes constant settings of them, sheet<example>, and only these reach the
// library, so that loading it runs no code for them.
#pragma once

#include "kvmiox/initializerFor/tInstaller.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

#include <array>
#include <limits>
#include <utility>

namespace nKVMEX100::sheets
{

namespace id = attributes;
using namespace values;
namespace transfer = dataTransferActiveTransferMode;
namespace inputCondition = inputDataTransferCondition;
namespace outputCondition = outputDataTransferCondition;

inline constexpr double infinity = std::numeric_limits<double>::infinity();
inline constexpr double largestFinite = std::numeric_limits<double>::max();
inline constexpr double smallestPositive = std::numeric_limits<double>::min();
inline constexpr uint32_t largestU32 = std::numeric_limits<uint32_t>::max();
inline constexpr uint32_t unassigned = specialValue::none;

// Ranges

// The range of a line. Lines make it by the functions below.
struct tAllowed
{
    enum class tKind
    {
        noRange,
        onlyDefault,
        oneOf,
        between,
        inSteps
    };

    constexpr void add(double number) { values[count++] = {.number = number}; }
    constexpr void add(const char16_t* text) { values[count++] = {.text = text}; }

    tKind kind = tKind::noRange;
    std::array<tValue, 17> values = {};
    uint32_t count = 0;
    std::array<uint32_t, 3> words = {}; // The framework keeps these with the range. Nobody knows what they mean.
};

constexpr tAllowed oneOf(auto... values)
{
    tAllowed allowed{tAllowed::tKind::oneOf};
    (allowed.add(values), ...);
    return allowed;
}

// Both ends are allowed.
constexpr tAllowed between(double minimum, double maximum)
{
    return {tAllowed::tKind::between, {{{minimum}, {maximum}}}, 2};
}

// A value between two steps becomes the next higher one.
constexpr tAllowed inSteps(double minimum, double maximum, double step)
{
    return {tAllowed::tKind::inSteps, {{{minimum}, {maximum}, {step}}}, 3};
}

// Adds the extra words that the framework wants with some ranges.
constexpr tAllowed withWords(tAllowed allowed, uint32_t first, uint32_t second, uint32_t third = 0)
{
    allowed.words = {first, second, third};
    return allowed;
}

// The attribute can't be changed.
inline constexpr tAllowed onlyDefault{tAllowed::tKind::onlyDefault};
inline constexpr tAllowed anyFinite = between(-largestFinite, largestFinite);

// Lines

// One attribute of a sheet, as the functions below write it.
struct tLine
{
    uint32_t id = 0;
    tValueType type = {};
    tValue start = {};
    tAllowed allowed = {};
    tProfiles profiles = profile::all;
};

constexpr tLine line(uint32_t attribute, tValueType type, tValue start, const tAllowed& allowed)
{
    const bool isOnlyDefault = allowed.kind == tAllowed::tKind::onlyDefault;
    return {attribute, type, start, isOnlyDefault ? tAllowed{tAllowed::tKind::oneOf, {start}, 1} : allowed};
}

constexpr tLine i32(uint32_t attribute, int32_t start, const tAllowed& allowed = {})
{
    return line(attribute, tValueType::i32, {static_cast<double>(start)}, allowed);
}

// For an attribute whose expert acts on every change of it, and so also on its default.
constexpr tLine observedI32(uint32_t attribute, int32_t start, const tAllowed& allowed = {})
{
    return line(attribute, tValueType::observedI32, {static_cast<double>(start)}, allowed);
}

constexpr tLine u32(uint32_t attribute, uint32_t start, const tAllowed& allowed = {})
{
    return line(attribute, tValueType::u32, {static_cast<double>(start)}, allowed);
}

constexpr tLine u64(uint32_t attribute, uint32_t start, const tAllowed& allowed = {})
{
    return line(attribute, tValueType::u64, {static_cast<double>(start)}, allowed);
}

constexpr tLine f64(uint32_t attribute, double start, const tAllowed& allowed = {})
{
    return line(attribute, tValueType::f64, {start}, allowed);
}

constexpr tLine text(uint32_t attribute, const char16_t* start, const tAllowed& allowed = {})
{
    return line(attribute, tValueType::text, {.text = start}, allowed);
}

constexpr tLine textList(uint32_t attribute)
{
    return {attribute, tValueType::textList};
}

constexpr tLine zeroTime(uint32_t attribute)
{
    return {attribute, tValueType::zeroTime};
}

// Blocks

// Lines and other blocks, one after the other. The compiler counts them.
template <size_t count> struct tLines
{
    constexpr explicit tLines(const auto&... parts)
    {
        [[maybe_unused]] size_t next = 0;
        (add(parts, next), ...);
    }

    std::array<tLine, count> lines = {};

private:
    constexpr void add(const tLine& line, size_t& next) { lines[next++] = line; }
    template <size_t n> constexpr void add(const tLines<n>& block, size_t& next)
    {
        for (const tLine& line : block.lines) add(line, next);
    }
};

template <class Part> inline constexpr size_t lineCount = 1;
template <size_t count> inline constexpr size_t lineCount<tLines<count>> = count;
template <class... Parts> tLines(const Parts&...) -> tLines<(0 + ... + lineCount<Parts>)>;

// The lines count only for products of these profiles.
constexpr auto only(tProfiles profiles, const auto&... parts)
{
    tLines block{parts...};
    for (tLine& line : block.lines) line.profiles &= profiles;
    return block;
}

// The lines count for all products but those of these profiles.
constexpr auto except(tProfiles profiles, const auto&... parts)
{
    return only(profile::all ^ profiles, parts...);
}

// From lines to settings

// An attribute points to the values of its range for as long as it lives, so they need a place of their own.
template <class T, const auto& block, size_t index>
inline constexpr auto allowedValues = [] {
    constexpr const tAllowed& allowed = block.lines[index].allowed;
    std::array<typename nKVEXL200::tDiscreteRangeFlyweight<T>::tElement, allowed.count> typed = {};
    for (size_t i = 0; i < allowed.count; ++i)
    {
        if constexpr (std::is_arithmetic_v<T>)
            typed[i] = static_cast<T>(allowed.values[i].number);
        else
            typed[i] = allowed.values[i].text;
    }
    return typed;
}();

// A kind of range that the type of the line doesn't have is a compile error.
template <class T, const auto& block, size_t index> constexpr tAnyFlyweight flyweightOf()
{
    using namespace nKVEXL200;
    constexpr const tAllowed& allowed = block.lines[index].allowed;
    constexpr const auto& values = allowedValues<T, block, index>;
    if constexpr (allowed.kind == tAllowed::tKind::oneOf)
        return tDiscreteRangeFlyweight<T>{values.data(), allowed.count, allowed.words};
    else if constexpr (allowed.kind == tAllowed::tKind::between)
        return tContinuousRangeFlyweight<T>{values[0], values[1], allowed.words[0]};
    else
        return tIntervalRangeFlyweight<T>{values[0], values[1], values[2], {allowed.words[0], allowed.words[1]}};
}

template <const auto& block, size_t index> constexpr tSetting settingOf()
{
    constexpr const tLine& line = block.lines[index];
    const auto with = [](tAnyFlyweight allowed) {
        return tSetting{line.id, line.type, line.profiles, line.start, allowed};
    };
    if constexpr (line.allowed.kind == tAllowed::tKind::noRange)
        return with({});
    else if constexpr (line.type == tValueType::u32)
        return with(flyweightOf<uint32_t, block, index>());
    else if constexpr (line.type == tValueType::u64)
        return with(flyweightOf<uint64_t, block, index>());
    else if constexpr (line.type == tValueType::f64)
        return with(flyweightOf<double, block, index>());
    else if constexpr (line.type == tValueType::text)
        return with(flyweightOf<tCaseInsensitiveWString, block, index>());
    else
        return with(flyweightOf<int32_t, block, index>());
}

template <const auto& block, size_t... index> constexpr auto settingsOf(std::index_sequence<index...>)
{
    return std::array<tSetting, sizeof...(index)>{settingOf<block, index>()...};
}

// The settings of a block, which tInstaller writes into an expert's attributes.
template <const auto& block>
inline constexpr auto sheet = settingsOf<block>(std::make_index_sequence<block.lines.size()>());

}
