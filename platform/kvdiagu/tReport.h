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

// The build of each component gives it its name.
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

class tReport
{
public:
    // Adds to the description of the code that the status holds now. Null: adds nothing.
    explicit tReport(tStatus2* status) : _status(status) {}

    tReport& header(uint32_t kind);
    tReport& newline();
    tReport& attribute(uint32_t kind, uint32_t id);
    tReport& item(uint32_t kind, const tGUID&);
    tReport& item(uint32_t kind, tWideView);
    tReport& item(uint32_t kind, double value) { return items(kind, std::span<const double>(&value, 1)); }
    tReport& item(uint32_t kind, int32_t value) { return items(kind, std::span<const int32_t>(&value, 1)); }
    tReport& item(uint32_t kind, uint32_t value) { return items(kind, std::span<const uint32_t>(&value, 1)); }
    tReport& item(uint32_t kind, uint64_t value) { return items(kind, std::span<const uint64_t>(&value, 1)); }
    tReport& items(uint32_t kind, std::span<const tCaseInsensitiveWString>);
    tReport& items(uint32_t kind, std::span<const char16_t* const>);
    tReport& items(uint32_t kind, std::span<const double>);
    tReport& items(uint32_t kind, std::span<const int32_t>);
    tReport& items(uint32_t kind, std::span<const uint32_t>);
    tReport& items(uint32_t kind, std::span<const uint64_t>);
    tReport& enumValues(uint32_t kind, uint32_t id, std::span<const int32_t>);
    // Numbers as soon as one of them is negative as a signed number.
    tReport& enumValuesOrNumbers(uint32_t kind, uint32_t id, std::span<const uint32_t>);

    // A value of an attribute. Signed 32-bit attributes are enumerations.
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

    template <class T> tReport& attributeWithValue(uint32_t id, const T& value)
    {
        return attribute(reportItem::attributeID, id).valueOf(reportItem::attributeValue, id, value);
    }

    // Once for each of the attributes whose values can't be combined.
    template <class T> tReport& conflictingAttribute(uint32_t id, const T& value)
    {
        return attribute(reportItem::attributeID, id).valueOf(reportItem::firstAttributeValue, id, value);
    }

    // The other form of a conflict: conflictingSettings() once, then setting() for each attribute.
    tReport& conflictingSettings() { return header(reportItem::conflictingAttributeID); }
    template <class T> tReport& setting(uint32_t id, const T& value)
    {
        return newline().attribute(reportItem::firstAttributeID, id).valueOf(reportItem::attributeValue, id, value);
    }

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

    template <class T> tReport& continuousRangeError(uint32_t id, T value, T minimum, T maximum)
    {
        attribute(reportItem::attributeID, id).item(reportItem::requestedValue, value);
        return item(reportItem::maximum, maximum).item(reportItem::minimum, minimum);
    }

private:
    template <class MakeItem> tReport& add(uint32_t kind, MakeItem makeItem);

    tStatus2* _status;
};

// Path and line are the caller's own, unless users know the error by another place.
tReport report(tStatus2&, int32_t code, const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE(),
               const char* component = KV_COMPONENT);

// For a service that may lack memory by contract, but needs none here: it can be refused like an allocation.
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
