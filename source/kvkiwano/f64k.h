// A double that may not be known yet, such as the end of a range that no channel has given so far. It differs from
// `std::optional` in that reading an unknown one is a reported error, not undefined behaviour.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <optional>

namespace nKVMEX100
{

class f64k
{
public:
    constexpr f64k() = default;
    constexpr f64k(double value) : _value(value) {}

    constexpr bool isSet() const { return _value.has_value(); }
    // Reports an error for an unknown value. Answers 0.0 then, and under any earlier error.
    double getValue(tStatus2&) const;

    // A product or quotient is known when both operands are.
    friend constexpr f64k operator*(f64k a, f64k b) { return a.isSet() && b.isSet() ? *a._value * *b._value : f64k(); }
    friend constexpr f64k operator/(f64k a, f64k b) { return a.isSet() && b.isSet() ? *a._value / *b._value : f64k(); }

private:
    std::optional<double> _value;
};

// A range of which either end may be unknown.
struct tF64kRange
{
    f64k low;
    f64k high;
};

// Answers high less low. An unknown end is reported as an error, and counts as 0.0.
double f64kDifference(const tF64kRange&, tStatus2&);
// Tells whether low lies above high. Unknown ends are treated as by `f64kDifference`.
bool f64kGreaterThan(const tF64kRange&, tStatus2&);
// Maps a value linearly from one range onto another. The answer isn't finite when both ends of the first range are
// equal.
double interpolate(double value, const tF64kRange& from, const tF64kRange& to, tStatus2&);

}
