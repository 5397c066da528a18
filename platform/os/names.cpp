/*
 * Compares and lowers names unit by unit, changing only A to Z, so narrow and wide names can be
 * compared.
 */
#include "os/names.h"

#include <algorithm>
#include <cstdint>

namespace
{

template <class Unit> uint32_t lowered(Unit unit)
{
    // Where char is signed, a byte such as 0xE9 would otherwise be widened to 0xFFFFFFE9.
    const uint32_t value = static_cast<std::make_unsigned_t<Unit>>(unit);
    return value >= 'A' && value <= 'Z' ? value - 'A' + 'a' : value;
}

}

bool isSameName(std::string_view a, std::string_view b)
{
    return std::ranges::equal(a, b, {}, lowered<char>, lowered<char>);
}

bool isSameName(std::string_view a, std::u16string_view b)
{
    return std::ranges::equal(a, b, {}, lowered<char>, lowered<char16_t>);
}

std::string lowerCase(std::string_view name)
{
    std::string lower(name);
    for (char& letter : lower) letter = static_cast<char>(lowered(letter));
    return lower;
}
