/*
 * Searches the table of named numbers from front to back, by number or by name within a group;
 * nothing is indexed, so each call costs a full pass at worst.
 */
#include "numberNames.h"

#include "namedNumbers.h"

#include <algorithm>
#include <cctype>
#include <string>

namespace
{

bool isSameName(std::string_view a, std::string_view b)
{
    // The cast matters: std::tolower is undefined for negative values, which a plain char may
    // hold.
    const auto lower = [](char letter) { return std::tolower(static_cast<unsigned char>(letter)); };
    return std::ranges::equal(a, b, {}, lower, lower);
}

bool isIn(std::string_view group, const tNamedNumber& entry)
{
    // The colon keeps "value" from matching "values::edge". A shorter group fails the first
    // comparison, so the index stays in range.
    return isSameName(entry.group.substr(0, group.size()), group) &&
           (entry.group.size() == group.size() || entry.group[group.size()] == ':');
}

}

std::string_view nameOf(std::string_view group, int64_t number)
{
    for (const tNamedNumber& entry : allNamedNumbers)
        if (entry.number == number && isIn(group, entry)) return entry.name;
    return {};
}

std::vector<tNamedNumber> allNumbered(std::string_view group, int64_t number)
{
    std::vector<tNamedNumber> found;
    for (const tNamedNumber& entry : allNamedNumbers)
        if (entry.number == number && isIn(group, entry)) found.push_back(entry);
    return found;
}

std::vector<tNamedNumber> allNamed(std::string_view group, std::string_view name)
{
    std::string innerGroup(group);
    // In the group "values", "triggerType::none" becomes the name "none" in "values::triggerType".
    if (const size_t separator = name.rfind("::"); separator != name.npos)
    {
        innerGroup.append("::").append(name.substr(0, separator));
        name.remove_prefix(separator + 2);
    }
    std::vector<tNamedNumber> found;
    for (const tNamedNumber& entry : allNamedNumbers)
        if (isSameName(entry.name, name) && isIn(innerGroup, entry)) found.push_back(entry);
    return found;
}

std::optional<int64_t> numberNamed(std::string_view group, std::string_view name)
{
    std::optional<int64_t> number;
    for (const tNamedNumber& entry : allNamed(group, name))
    {
        // Several entries may share the name as long as their numbers are equal.
        if (number && *number != entry.number) return {};
        number = entry.number;
    }
    return number;
}
