// Which values an attribute takes. The numbers stand in a constant flyweight that the attribute points to; the range
// object only knows how to read one kind of flyweight, so it keeps nothing of a library that may be unloaded.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"

#include <array>
#include <span>
#include <type_traits>

namespace nKVEXL200
{

// A list of the allowed values.
template <class T> struct tDiscreteRangeFlyweight
{
    using tElement = std::conditional_t<std::is_same_v<T, tCaseInsensitiveWString>, const char16_t*, T>;

    const tElement* values;
    uint32_t count;
    // Kept for the framework, and not interpreted here.
    std::array<uint32_t, 3> words = {};

    constexpr std::span<const tElement> allowed() const { return {values, count}; }
};

// Two bounds, which are allowed too.
template <class T> struct tContinuousRangeFlyweight
{
    T minimum;
    T maximum;
    // Kept for the framework, and not interpreted here.
    uint64_t word = 0;
};

// Two bounds and a step. A value between two steps becomes the next higher one.
template <class T> struct tIntervalRangeFlyweight
{
    T minimum;
    T maximum;
    T step;
    // Kept for the framework, and not interpreted here.
    std::array<uint32_t, 2> words = {};
};

enum class tRangeKind
{
    discrete,
    continuous,
    interval
};

// Checks values against the flyweights of one kind.
template <class T> class iRange
{
public:
    virtual tRangeKind kind() const = 0;
    // The value that the attribute takes for this one, or valueOutOfRange with what would have been allowed.
    virtual T coerce(const T& value, uint32_t attributeID, const void* flyweight, tStatus2&) const = 0;

protected:
    ~iRange() = default;
};

// Finds the range object for a flyweight. The objects belong to the factory. Null without memory.
struct tRangeFactory
{
    // Exists for int32_t, uint32_t, uint64_t, double and text.
    template <class T> static const iRange<T>* getRangeInstancePtr(const tDiscreteRangeFlyweight<T>&, tStatus2&);
    // Exists for uint32_t, uint64_t and double.
    template <class T> static const iRange<T>* getRangeInstancePtr(const tContinuousRangeFlyweight<T>&, tStatus2&);
    static const iRange<uint32_t>* getRangeInstancePtr(const tIntervalRangeFlyweight<uint32_t>&, tStatus2&);
};

}
