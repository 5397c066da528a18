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

// The extra words of all flyweights are kept for the framework, and not interpreted here.
template <class T> struct tDiscreteRangeFlyweight
{
    using tElement = std::conditional_t<std::is_same_v<T, tCaseInsensitiveWString>, const char16_t*, T>;

    const tElement* values;
    uint32_t count;
    std::array<uint32_t, 3> words = {};

    constexpr std::span<const tElement> allowed() const { return {values, count}; }
};

// The bounds are included.
template <class T> struct tContinuousRangeFlyweight
{
    T minimum;
    T maximum;
    uint64_t word = 0;
};

// A value between two steps becomes the next higher one.
template <class T> struct tIntervalRangeFlyweight
{
    T minimum;
    T maximum;
    T step;
    std::array<uint32_t, 2> words = {};
};

enum class tRangeKind
{
    discrete,
    continuous,
    interval
};

template <class T> class iRange
{
public:
    virtual tRangeKind kind() const = 0;
    // The value that the attribute takes for this one, or valueOutOfRange with what would have been allowed.
    virtual T coerce(const T& value, uint32_t attributeID, const void* flyweight, tStatus2&) const = 0;

protected:
    ~iRange() = default;
};

// The ranges belong to the factory. Null without memory.
struct tRangeFactory
{
    // For int32_t, uint32_t, uint64_t, double and text.
    template <class T> static const iRange<T>* getRangeInstancePtr(const tDiscreteRangeFlyweight<T>&, tStatus2&);
    // For uint32_t, uint64_t and double.
    template <class T> static const iRange<T>* getRangeInstancePtr(const tContinuousRangeFlyweight<T>&, tStatus2&);
    static const iRange<uint32_t>* getRangeInstancePtr(const tIntervalRangeFlyweight<uint32_t>&, tStatus2&);
};

}
