// The one way to set a code in a status, and to explain it:
//
//     report(status, statuses::valueOutOfRange, sourceFile, 431).continuousRangeError(id, rate, slowest, fastest);
//
// When the status doesn't take the code, the explanation is dropped and costs nothing. When memory runs out half-way,
// the explanation ends there and the code stays.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"
#include "numbers/others.h"
#include "numbers/statuses.h"
#include "os/tVector.h"

#include <span>

// The name of the component, which a status tells. The build of each component defines it.
#ifndef KV_COMPONENT
#define KV_COMPONENT "platform"
#endif

namespace nKVDIAG100
{

// A value of an attribute that is shown as an enumeration value, unless it is negative as a signed number.
struct tEnumOrNumber
{
    uint32_t value;
};

// Adds explanations to a status, one after the other: each operation answers the report again. An explanation is a list
// of items, and the kind of each, one of reportItem, tells what it stands for in the text that the user gets.
class tReport
{
public:
    // Adds to the description of the code that the status holds now. Null adds nothing.
    explicit tReport(tStatus2* status) : _status(status) {}

    // Begins a part of the text with the heading that belongs to the kind.
    tReport& header(uint32_t kind);
    // Ends a part of the text.
    tReport& newline();
    // Adds the name of an attribute.
    tReport& attribute(uint32_t kind, uint32_t id);
    // Adds a single value. A GUID is shown as the name of its device.
    tReport& item(uint32_t kind, const tGUID&);
    tReport& item(uint32_t kind, tWideView);
    tReport& item(uint32_t kind, double value) { return items(kind, std::span<const double>(&value, 1)); }
    tReport& item(uint32_t kind, int32_t value) { return items(kind, std::span<const int32_t>(&value, 1)); }
    tReport& item(uint32_t kind, uint32_t value) { return items(kind, std::span<const uint32_t>(&value, 1)); }
    tReport& item(uint32_t kind, uint64_t value) { return items(kind, std::span<const uint64_t>(&value, 1)); }
    // Adds a list of values as one item.
    tReport& items(uint32_t kind, std::span<const tCaseInsensitiveWString>);
    tReport& items(uint32_t kind, std::span<const char16_t* const>);
    tReport& items(uint32_t kind, std::span<const double>);
    tReport& items(uint32_t kind, std::span<const int32_t>);
    tReport& items(uint32_t kind, std::span<const uint32_t>);
    tReport& items(uint32_t kind, std::span<const uint64_t>);
    // Adds values of an attribute that is an enumeration. The text has their names.
    tReport& enumValues(uint32_t kind, uint32_t id, std::span<const int32_t>);
    // Adds values like enumValues(), but as numbers as soon as one of them is negative as a signed number.
    tReport& enumValuesOrNumbers(uint32_t kind, uint32_t id, std::span<const uint32_t>);

    // Adds a value of an attribute, in the form that fits its type. Signed 32-bit attributes are enumerations.
    template <class T> tReport& valueOf(uint32_t kind, uint32_t id, const T& value)
    {
        if constexpr (std::is_same_v<T, int32_t>)
            return enumValues(kind, id, {&value, 1});
        else if constexpr (std::is_same_v<T, tEnumOrNumber>)
            return enumValuesOrNumbers(kind, id, {&value.value, 1});
        else
            return item(kind, value);
    }

    // The forms that recur.

    // Names an attribute and the value that was refused.
    template <class T> tReport& attributeWithValue(uint32_t id, const T& value)
    {
        return attribute(reportItem::attributeID, id).valueOf(reportItem::attributeValue, id, value);
    }

    // Names one of the attributes whose values can't be combined. Call it once for each.
    template <class T> tReport& conflictingAttribute(uint32_t id, const T& value)
    {
        return attribute(reportItem::attributeID, id).valueOf(reportItem::firstAttributeValue, id, value);
    }

    // Begins the other form of a conflict, in which setting() then names each attribute.
    tReport& conflictingSettings() { return header(reportItem::conflictingAttributeID); }
    // Names one of the attributes of a conflict that conflictingSettings() has begun.
    template <class T> tReport& setting(uint32_t id, const T& value)
    {
        return newline().attribute(reportItem::firstAttributeID, id).valueOf(reportItem::attributeValue, id, value);
    }

    // Tells that an attribute takes only the values of a list.
    template <class T, class List> tReport& discreteRangeError(uint32_t id, const T& value, const List& allowed)
    {
        attribute(reportItem::attributeID, id);
        if constexpr (std::is_same_v<T, int32_t>)
            return valueOf(reportItem::requestedValue, id, value).enumValues(reportItem::allowedValues, id, allowed);
        else if constexpr (std::is_same_v<T, uint32_t>)
            return valueOf(reportItem::requestedValue, id, tEnumOrNumber{value})
                .enumValuesOrNumbers(reportItem::allowedValues, id, allowed);
        else
            return item(reportItem::requestedValue, value).items(reportItem::allowedValues, allowed);
    }

    // Tells that an attribute takes only the values between two limits.
    template <class T> tReport& continuousRangeError(uint32_t id, T value, T minimum, T maximum)
    {
        attribute(reportItem::attributeID, id).item(reportItem::requestedValue, value);
        return item(reportItem::maximum, maximum).item(reportItem::minimum, minimum);
    }

private:
    // Makes an item and adds it, but only while the explanation is complete so far.
    template <class MakeItem> tReport& add(uint32_t kind, MakeItem makeItem);

    // Null once an item is missing, since later ones would explain something else.
    tStatus2* _status;
};

// Sets the code, if the status takes it. Path and line are the caller's own, unless users know the error by another
// place.
tReport report(tStatus2&, int32_t code, const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE(),
               const char* component = KV_COMPONENT);

// Counts like an allocation without making one, and reports a refused one. This is for a service that may lack memory
// by contract, but needs none here.
bool admitAllocation(tStatus2&, const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE());

// Reports a string or list that didn't get its memory. True when the status is free of errors afterwards.
template <class T>
bool checkAllocation(const T& value, tStatus2& status, const char* path = __builtin_FILE(),
                     uint32_t line = __builtin_LINE())
{
    if (lacksMemory(value)) report(status, statuses::outOfMemory, path, line);
    return !status.isError();
}

// Takes what a `new` on the platform's allocator answered, and reports null.
template <class T>
std::unique_ptr<T> takeNew(T* object, tStatus2& status, const char* path = __builtin_FILE(),
                           uint32_t line = __builtin_LINE())
{
    static_assert(std::is_base_of_v<tPlatformAllocated, T>, "an ordinary new would have thrown");
    if (!object) report(status, statuses::outOfMemory, path, line);
    return std::unique_ptr<T>(object);
}

}

using nKVDIAG100::admitAllocation;
using nKVDIAG100::checkAllocation;
using nKVDIAG100::report;
using nKVDIAG100::takeNew;
