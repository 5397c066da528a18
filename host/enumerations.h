// The names of the values of an attribute. No list ties attributes to enumerations, so where several have a number or a
// name, the one counts whose own name has the most words in common with the attribute's.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Empty when that doesn't settle it.
std::string_view enumerationName(uint32_t attribute, int32_t value);
// The name may carry its enumeration, as in "triggerType::none".
std::optional<int64_t> enumerationValue(uint32_t attribute, std::string_view name);
