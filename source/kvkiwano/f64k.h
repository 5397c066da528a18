// A double that may not be known yet, such as the end of a range that no channel has given.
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
    // Reading one that isn't set is an error. 0.0 then, and under any error.
    double getValue(tStatus2&) const;

    // Known when both operands are.
    friend constexpr f64k operator*(f64k a, f64k b) { return a.isSet() && b.isSet() ? *a._value * *b._value : f64k(); }
    friend constexpr f64k operator/(f64k a, f64k b) { return a.isSet() && b.isSet() ? *a._value / *b._value : f64k(); }

private:
    std::optional<double> _value;
};

struct tF64kRange
{
    f64k low;
    f64k high;
};

// High less low. An unknown end is an error, and counts as 0.0.
double f64kDifference(const tF64kRange&, tStatus2&);
// Whether the ends are the wrong way round, by the same rule.
bool f64kGreaterThan(const tF64kRange&, tStatus2&);
// The linear map from one range onto another. Not finite when the ends of the first are equal.
double interpolate(double value, const tF64kRange& from, const tF64kRange& to, tStatus2&);

}
