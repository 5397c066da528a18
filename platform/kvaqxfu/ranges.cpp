/*
 * Hands out shared range objects that check a wished value against a constant flyweight.
 * getRangeInstancePtr picks the object by the flyweight's type alone and keeps no pointer to it,
 * so coerce() must be given the flyweight again. It passes the numbers to the coerceTo overload
 * for that type, which returns the value, raises it to a step, or reports valueOutOfRange.
 */
#include "kvaqxfu/ranges.h"

#include "kvdiagu/tReport.h"

namespace nKVEXL200
{
namespace
{

template <class T> T coerceTo(const tDiscreteRangeFlyweight<T>& range, const T& value, uint32_t id, tStatus2& status)
{
    const auto allowed = range.allowed();
    // Returns the caller's value rather than the list's element, so a text that differs only in
    // case keeps the caller's spelling.
    if (std::find(allowed.begin(), allowed.end(), value) != allowed.end()) return value;
    report(status, statuses::valueOutOfRange).discreteRangeError(id, value, allowed);
    return {};
}

template <class T> T coerceTo(const tContinuousRangeFlyweight<T>& range, const T& value, uint32_t id, tStatus2& status)
{
    // NaN fails both comparisons, so it is refused too.
    if (value >= range.minimum && value <= range.maximum) return value;
    report(status, statuses::valueOutOfRange).continuousRangeError(id, value, range.minimum, range.maximum);
    return {};
}

template <class T> T coerceTo(const tIntervalRangeFlyweight<T>& range, const T& value, uint32_t id, tStatus2& status)
{
    coerceTo(tContinuousRangeFlyweight<T>{range.minimum, range.maximum}, value, id, status);
    if (status.isError()) return {};
    // The bounds check above keeps this subtraction from wrapping. With 10 to 25 in steps of 10,
    // 12 is 2 beyond a step and becomes 20, while 23 stops at 25 instead of 30. A step of 0 leaves
    // the value alone.
    const T beyondStep = range.step != 0 ? (value - range.minimum) % range.step : 0;
    return beyondStep == 0 ? value : value + std::min(range.step - beyondStep, range.maximum - value);
}

// Reads one kind of flyweight. It has no members, so one object serves all attributes.
template <class T, class Flyweight, tRangeKind itsKind> struct tRange final : iRange<T>
{
    tRangeKind kind() const override { return itsKind; }
    T coerce(const T& value, uint32_t attributeID, const void* flyweight, tStatus2& status) const override
    {
        // The cast checks nothing: the flyweight must have the type this object was made for.
        return status.isError() ? T() : coerceTo(*static_cast<const Flyweight*>(flyweight), value, attributeID, status);
    }
};

template <class T, tRangeKind kind, class Flyweight> const iRange<T>* instanceFor(const Flyweight&, tStatus2& status)
{
    static constexpr tRange<T, Flyweight, kind> instance{};
    return admitAllocation(status) ? &instance : nullptr;
}

}

template <class T>
const iRange<T>* tRangeFactory::getRangeInstancePtr(const tDiscreteRangeFlyweight<T>& flyweight, tStatus2& status)
{
    return instanceFor<T, tRangeKind::discrete>(flyweight, status);
}

template <class T>
const iRange<T>* tRangeFactory::getRangeInstancePtr(const tContinuousRangeFlyweight<T>& flyweight, tStatus2& status)
{
    return instanceFor<T, tRangeKind::continuous>(flyweight, status);
}

const iRange<uint32_t>* tRangeFactory::getRangeInstancePtr(const tIntervalRangeFlyweight<uint32_t>& flyweight,
                                                           tStatus2& status)
{
    return instanceFor<uint32_t, tRangeKind::interval>(flyweight, status);
}

// The template bodies are visible only here, so a type without a line below fails to link.
#define OFFER_RANGE(Flyweight, T)                                                                                      \
    template const iRange<T>* tRangeFactory::getRangeInstancePtr(const Flyweight<T>&, tStatus2&)
OFFER_RANGE(tDiscreteRangeFlyweight, int32_t);
OFFER_RANGE(tDiscreteRangeFlyweight, uint32_t);
OFFER_RANGE(tDiscreteRangeFlyweight, uint64_t);
OFFER_RANGE(tDiscreteRangeFlyweight, double);
OFFER_RANGE(tDiscreteRangeFlyweight, tCaseInsensitiveWString);
OFFER_RANGE(tContinuousRangeFlyweight, uint32_t);
OFFER_RANGE(tContinuousRangeFlyweight, uint64_t);
OFFER_RANGE(tContinuousRangeFlyweight, double);

}
