#include "kvaqxfu/tValue.h"

#include <cmath>
#include <limits>

namespace nKVVLU100
{
namespace
{

// Cuts a number toward zero. The upper limit is a power of two, which a double holds exactly, while the largest 64-bit
// number would be rounded.
template <class T> T fromNumber(double number, tStatus2& status)
{
    if constexpr (std::is_integral_v<T>)
    {
        number = std::trunc(number);
        const bool fits =
            number >= std::numeric_limits<T>::min() && number < std::ldexp(1, std::numeric_limits<T>::digits);
        if (!fits) report(status, statuses::numberTooLarge);
    }
    return status.isError() ? T() : static_cast<T>(number);
}

}

bool iValue::allocationFailed() const
{
    return std::visit([](const auto& held) { return lacksMemory(held); }, _content);
}

template <class T> T iValue::convertTo(tStatus2& status) const
{
    if (status.isError()) return {};
    const auto convert = [&]<class Held>(const Held& held) -> T {
        if constexpr (std::is_same_v<Held, T>)
            return held;
        else if constexpr (std::is_arithmetic_v<Held> && std::is_arithmetic_v<T>)
            return fromNumber<T>(static_cast<double>(held), status);
        report(status, statuses::wrongInterface);
        return {};
    };
    T value = std::visit(convert, _content);
    return checkAllocation(value, status) ? std::move(value) : T();
}

template int32_t iValue::convertTo(tStatus2&) const;
template uint32_t iValue::convertTo(tStatus2&) const;
template uint64_t iValue::convertTo(tStatus2&) const;
template tSSTimeAbsolute iValue::convertTo(tStatus2&) const;
template double iValue::convertTo(tStatus2&) const;
template tCaseInsensitiveWString iValue::convertTo(tStatus2&) const;
template tVector<int32_t> iValue::convertTo(tStatus2&) const;
template tVector<uint32_t> iValue::convertTo(tStatus2&) const;
template tVector<double> iValue::convertTo(tStatus2&) const;
template tVector<tCaseInsensitiveWString> iValue::convertTo(tStatus2&) const;

}
