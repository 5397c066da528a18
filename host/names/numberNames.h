// Tells the name of an attribute, value, status, report item or other number, and finds a number by its name. The build
// makes the table from `platform/numbers`; the library has no part in it.
//
// A *group* is a namespace there, such as "attributes", "statuses", "reportItem" or "values::edge". It includes the
// groups inside it: "values" stands for all enumerations. Names compare without case.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

struct tNamedNumber
{
    std::string_view group;
    std::string_view name;
    int64_t number;
};

// Answers the first name of a number, or nothing when it has none.
std::string_view nameOf(std::string_view group, int64_t number);

// Answers all names of a number.
std::vector<tNamedNumber> allNumbered(std::string_view group, int64_t number);

// Answers all numbers of a name. The name may carry its inner group, as in "triggerType::none".
std::vector<tNamedNumber> allNamed(std::string_view group, std::string_view name);

// Answers nothing for a name that is unknown, or that stands for different numbers in the group.
std::optional<int64_t> numberNamed(std::string_view group, std::string_view name);
