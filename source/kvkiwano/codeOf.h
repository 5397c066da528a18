// Looks up the hardware's code for a value of an enumeration, and back, in a table of {value, code}. Use these in place
// of a `switch`, so that both ways share one table. When a value or code occurs twice, its first row counts.
#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

template <typename tValue, typename tCode, size_t size>
constexpr tCode codeOf(const std::pair<tValue, tCode> (&table)[size], std::type_identity_t<tValue> value,
                       std::type_identity_t<tCode> otherwise)
{
    for (const auto& row : table)
        if (row.first == value) return row.second;
    return otherwise;
}

template <typename tValue, typename tCode, size_t size>
constexpr tValue valueOfCode(const std::pair<tValue, tCode> (&table)[size], std::type_identity_t<tCode> code,
                             std::type_identity_t<tValue> otherwise)
{
    for (const auto& row : table)
        if (row.second == code) return row.first;
    return otherwise;
}
