// A number, a text, a time or a list, for a receiver that doesn't know the type beforehand. Plain data: a copy is a
// clone, and outlives the library that made the value.
#pragma once

#include "kvdiagu/tReport.h"
#include "os/tSSTimeAbsolute.h"

#include <variant>

namespace nKVVLU100
{

// The value, with its type.
class iValue
{
public:
    using tContent =
        std::variant<int32_t, uint32_t, uint64_t, double, tCaseInsensitiveWString, tSSTimeAbsolute, tVector<int32_t>,
                     tVector<uint32_t>, tVector<double>, tVector<tCaseInsensitiveWString>>;

    template <class T>
    requires std::is_constructible_v<tContent, T> iValue(T value) : _content(std::move(value)) {}

    const tContent& content() const { return _content; }
    bool allocationFailed() const;

    // A copy of the value as a T. Single numbers convert to each other, cut toward zero; one that doesn't fit is
    // numberTooLarge. Any other change of type is wrongInterface.
    template <class T> T convertTo(tStatus2&) const;

private:
    tContent _content;
};

// A value of exactly this type.
template <class T> struct tValue : iValue
{
    explicit tValue(T value) : iValue(tContent(std::in_place_type<T>, std::move(value))) {}
};

// Takes the answer of an operation that may have one of several types.
class iValueReceiver
{
public:
    // Takes a value. When several come, the last one counts.
    virtual void setValue(const iValue&, tStatus2&) = 0;

protected:
    ~iValueReceiver() = default;
};

}
