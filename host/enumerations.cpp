/*
 * Translates between the numbers and the names of an attribute's values. Both directions collect
 * candidates from the table of names, and bestFor then picks among them by the words that
 * enumeration and attribute share.
 */
#include "enumerations.h"

#include "numberNames.h"

#include <algorithm>
#include <cctype>
#include <string>

namespace
{

// Splits a name at its capitals: "usageTypeAI" gives usage, type and ai.
std::vector<std::string> wordsOf(std::string_view name)
{
    std::vector<std::string> words(1);
    for (size_t i = 0; i < name.size(); ++i)
    {
        // A run of capitals stays one word, so "AIType" gives only aitype.
        if (i > 0 && std::isupper(name[i]) && !std::isupper(name[i - 1])) words.emplace_back();
        words.back() += static_cast<char>(std::tolower(name[i]));
    }
    return words;
}

// Answers what the best fitting candidates agree on, or nothing when they don't agree.
template <class Answer>
std::optional<Answer> bestFor(uint32_t attribute, const std::vector<tNamedNumber>& candidates,
                              Answer tNamedNumber::*answer)
{
    const std::vector<std::string> wanted = wordsOf(nameOf("attributes", attribute));
    std::optional<Answer> best;
    // Starts below 0, so that a candidate without a common word still counts when there is none
    // better.
    ptrdiff_t bestFit = -1;
    for (const tNamedNumber& candidate : candidates)
    {
        // For ciUsageType, usageTypeCI shares three words and usageTypeAI two.
        const ptrdiff_t fit =
            std::ranges::count_if(wordsOf(candidate.group.substr(candidate.group.rfind(':') + 1)),
                                  [&](const std::string& word) { return std::ranges::count(wanted, word) != 0; });
        if (fit > bestFit) best = candidate.*answer;
        // Compares with the fit before this candidate. A tie between different answers leaves
        // nothing, until a better fit comes.
        if (fit == bestFit && best != candidate.*answer) best.reset();
        bestFit = std::max(bestFit, fit);
    }
    return best;
}

}

std::string_view enumerationName(uint32_t attribute, int32_t value)
{
    return bestFor(attribute, allNumbered("values", value), &tNamedNumber::name).value_or("");
}

std::optional<int64_t> enumerationValue(uint32_t attribute, std::string_view name)
{
    return bestFor(attribute, allNamed("values", name), &tNamedNumber::number);
}
