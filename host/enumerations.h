// The names of the values of an attribute, such as "thermocouple". No list ties attributes to enumerations. So where
// several enumerations have a number or a name, the one counts whose own name has the most words in common with the
// attribute's.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Answers nothing when several names fit equally well.
std::string_view enumerationName(uint32_t attribute, int32_t value);
// Finds a value by its name, which may carry its enumeration, as in "triggerType::none".
std::optional<int64_t> enumerationValue(uint32_t attribute, std::string_view name);
