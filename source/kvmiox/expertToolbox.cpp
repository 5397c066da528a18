/*
 * Helpers that turn a wait mode into its record code, read the number at the end of a name, and
 * report a setting on which channels disagree. The reporting overloads differ only in how they
 * pass on the attribute's value, which is read under a status of its own.
 */
#include "kvmiox/expertToolbox.h"

#include "numbers/values.h"

using nKVEXL200::tAttribute;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\expertToolbox";

// A device that doesn't answer must not hide the error that is being reported.
template <class T> T valueToReport(tAttribute<T>& attribute)
{
    return withDroppedStatus([&](tStatus2& dropped) { return attribute.getValue(dropped); });
}

}

uint32_t waitModeCodeOf(int32_t waitMode, tStatus2& status)
{
    switch (waitMode)
    {
    case values::waitMode::waitMode0: return 0;
    case values::waitMode::waitMode1: return 1;
    case values::waitMode::waitMode2: return 2;
    case values::waitMode::sleep: return 3;
    // The caller gets a usable code even with the error, so only the status tells that the mode
    // was unknown.
    default: report(status, statuses::unknownValue, sourceFile, 108); return 1;
    }
}

uint32_t parseTrailingNumber(tWideView name, tStatus2& status)
{
    // In "slot12" the last other character is at 3, so the digits start at 4. For a name of digits
    // alone the search gives npos, and adding 1 wraps to 0, which takes the whole name.
    const tWideView digits = name.substr(name.units().find_last_not_of(u"0123456789") + 1);
    if (!checkAllocation(name, status) || digits.empty()) return specialValue::none;
    uint32_t number = 0;
    for (const char16_t digit : digits) number = number * 10 + (digit - u'0');
    return number;
}

void reportChannelsDiffer(tAttribute<double>& attribute, const char* path, uint32_t line, tStatus2& status)
{
    report(status, statuses::channelsDiffer, path, line)
        .attributeWithValue(attribute.getID(), valueToReport(attribute));
}

void reportChannelsDiffer(tAttribute<int32_t>& attribute, const char* path, uint32_t line, tStatus2& status)
{
    report(status, statuses::channelsDiffer, path, line)
        .attributeWithValue(attribute.getID(), valueToReport(attribute));
}

void reportChannelsDiffer(tAttribute<uint32_t>& attribute, const char* path, uint32_t line, tStatus2& status)
{
    // The wrapper is what sets this overload apart: it lets the report tell an enumeration's value
    // from a plain number.
    const nKVDIAG100::tEnumOrNumber value{valueToReport(attribute)};
    report(status, statuses::channelsDiffer, path, line).attributeWithValue(attribute.getID(), value);
}

}
