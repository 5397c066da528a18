/*
 * Turns channel lists as users write them into single names, and takes names apart or puts them
 * together. A list is cut at its commas, and each trimmed item is either taken as it is or, if it
 * has a colon, written out number by number through numberedName. Malformed ranges and lack of
 * memory are told through the caller's status.
 */
#include "kvaqxfu/channelNames.h"

#include "kvdiagu/tReport.h"

#include <charconv>

namespace nKVTAI100
{
namespace
{

// For an empty or blank text the first search gives npos, so substr has to take a start beyond the
// end and give an empty view.
tWideView trimmed(tWideView text)
{
    constexpr std::u16string_view blanks = u" \t\r\n";
    text = text.substr(text.units().find_first_not_of(blanks));
    // When nothing is left, npos + 1 wraps to 0 and the result stays empty.
    return text.substr(0, text.units().find_last_not_of(blanks) + 1);
}

// A name with the number at its end.
struct tNumbered
{
    tWideView stem;
    uint32_t number = 0;
};

// No device has channels beyond four digits, and a longer range would only fill the memory.
std::optional<tNumbered> splitOffNumber(tWideView name)
{
    // "ai12" splits into "ai" and 12. A name of digits only has an empty stem, again because npos
    // + 1 wraps to 0; that is how the "5" of "ai2:5" gets through.
    tNumbered split{name.substr(0, name.units().find_last_not_of(u"0123456789") + 1)};
    const tWideView digits = name.substr(split.stem.size());
    if (digits.empty() || digits.size() > 4) return std::nullopt;
    // Leading zeros are lost here: "ai007:8" gives "ai7" and "ai8".
    for (const char16_t digit : digits) split.number = split.number * 10 + (digit - u'0');
    return split;
}

// Writes out a range such as "ai2:5" or "mod1/ai2:ai5". What there is of the second stem has to be the end of the
// first.
void appendRange(tWideView range, size_t colon, tVector<tCaseInsensitiveWString>& names, tStatus2& status)
{
    const std::optional<tNumbered> first = splitOffNumber(trimmed(range.substr(0, colon)));
    const std::optional<tNumbered> last = splitOffNumber(trimmed(range.substr(colon + 1)));
    // An empty second stem fits any first one. In "ai0:2:5" the second stem is "2:", which "ai"
    // doesn't end with, so a second colon is malformed.
    if (!first || !last || !first->stem.endsWith(last->stem))
    {
        report(status, statuses::channelNameMalformed).item(reportItem::channelName, range);
        return;
    }
    uint32_t number = first->number;
    // Stops short of the last number, which the line after the loop adds. So "ai3:3" gives one
    // name, and "ai2:0" gives 2, 1 and 0.
    for (; number != last->number; number < last->number ? ++number : --number)
        names.append(numberedName(first->stem, number));
    names.append(numberedName(first->stem, number));
}

}

tVector<tCaseInsensitiveWString> parseColonSyntaxStringToVectorW(tWideView list, tStatus2& status)
{
    tVector<tCaseInsensitiveWString> names;
    while (checkAllocation(list, status) && !list.empty())
    {
        // Without another comma, find gives npos, and the item is the whole rest.
        const size_t comma = std::min(list.units().find(u','), list.size());
        const tWideView item = trimmed(list.substr(0, comma));
        if (const size_t colon = item.units().find(u':'); colon != item.npos)
            appendRange(item, colon, names, status);
        else if (!item.empty())
            names.append(tCaseInsensitiveWString(item));
        // After the last item this starts one beyond the end; the empty view that it has to give
        // ends the loop.
        list = list.substr(comma + 1);
    }
    if (!checkAllocation(names, status)) return {};
    return names;
}

tCaseInsensitiveWString numberedName(tWideView stem, uint32_t number)
{
    // The largest uint32_t, 4294967295, has ten digits. No room is needed for a closing zero,
    // since to_chars writes none and the view ends at its pointer.
    char digits[10];
    tCaseInsensitiveWString name(stem);
    for (const char digit : std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr))
        name.append(static_cast<char16_t>(digit));
    return name;
}

void parseNameToComponentsW(tWideView name, tCaseInsensitiveWString& device, tCaseInsensitiveWString& channel,
                            tStatus2& status)
{
    if (status.isError()) return;
    if (name.startsWith(u"/")) name = name.substr(1);
    const size_t slash = name.find(u"/");
    const bool hasDevice = slash != name.npos;

    // The name may be the text of either result.
    tCaseInsensitiveWString before(hasDevice ? name.substr(0, slash) : tWideView());
    tCaseInsensitiveWString after(hasDevice ? name.substr(slash + 1) : name);
    if (!checkAllocation(before, status) || !checkAllocation(after, status)) return;
    // Both results change only after both copies have succeeded, so a failure leaves the caller's
    // strings as they were.
    device = std::move(before);
    channel = std::move(after);
}

}
