/*
 * Links the experts of a channel into a chain, carries values through the conversions along it,
 * and reports limits that the hardware can't reach. A link knows its parent from initialize, but
 * its child is set later, so the scaler above is bound at once and the one below at first use.
 * validateScaling compares a limit with the hardware's range. On a failure it scales that range
 * down the chain and reports it against the attribute at the lowest link.
 */
#include "kvmiox/tChannelExpert.h"

#include "kvkiwano/numbers.h"
#include "numbers/attributes.h"

using nKVEXL200::iChannelExpert;
using nKVEXL200::iChannelExpertScaler;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tScalingChannelExpert";

const tAbstractRegistration<tChannelExpertScaler> scaler{"nKVMEX100::tChannelExpertScaler"};
const tAbstractRegistration<tScalingChannelExpert> scalingExpert{"nKVMEX100::tScalingChannelExpert"};

// An error of the scales is dropped: what is being reported is that the value lies outside the range.
tScaledRange scaleRange(const tF64kRange& hardware, iChannelExpertScaler* below)
{
    const auto endOf = [](f64k end) { return withDroppedStatus([&](tStatus2& own) { return end.getValue(own); }); };
    const auto scale = [&](double value, uint32_t kind, bool& inverted) {
        tStatus2 dropped;
        // With no scaler below, the user's units are those of the hardware.
        return below ? below->computeScaling(value, kind, scalingDirection::scaleToChild, 1, inverted, dropped) : value;
    };
    tScaledRange range{.low = endOf(hardware.low), .high = endOf(hardware.high)};
    // The upper end needs a flag of its own. A reversing conversion toggles the flag it is given,
    // so two passes over one flag would cancel out.
    bool highInverted = false;
    range.scaledLow = scale(range.low, boundKind::low, range.inverted);
    range.scaledHigh = scale(range.high, boundKind::high, highInverted);
    return range;
}

// Names the offsets and gains that the user has changed, since they move the range and may be the real fault.
void reportOutOfRange(tDoubleAttribute& limit, const tScaledRange& range, iChannelExpert& channel, tStatus2& status)
{
    constexpr uint32_t scaleIDs[] = {attributes::leadOffset, 12166, attributes::initialBridgeVoltage, 6463};
    // The attributes are gathered before anything is reported, because the status to report
    // depends on whether there are any.
    std::array<tDoubleAttribute*, std::size(scaleIDs)> changed{};
    size_t count = 0;
    for (const uint32_t id : scaleIDs)
    {
        auto* attribute = castTo<tDoubleAttribute>(channel.queryChannelAttributePtr(id, status));
        if (!attribute || attribute->userDesiredValue == attribute->defaultValue) continue;
        // The retrieval runs first because the report below prints currentValue.
        attribute->_invokeRetrievalStrategy(status);
        changed[count++] = attribute;
    }

    auto explanation = count > 0 ? report(status, statuses::valueOutOfScaledRange, sourceFile, 268)
                                 : report(status, statuses::valueOutOfRange, sourceFile, 272);
    explanation.attribute(reportItem::firstAttributeID, limit.getID())
        .item(reportItem::requestedValue, limit.userDesiredValue)
        .item(reportItem::rangeLow, range.scaledLow)
        .item(reportItem::rangeHigh, range.scaledHigh)
        .newline();
    for (const tDoubleAttribute* attribute : std::span(changed).first(count))
        explanation.attribute(reportItem::firstAttributeID, attribute->getID())
            .item(reportItem::attributeValue, attribute->currentValue)
            .newline();
}

}

void checkScaledRange(uint32_t id, double current, double desired, const tScaledRange& range, iChannelExpert& channel,
                      uint32_t scaleNameID, tStatus2& status)
{
    if (desired < range.scaledLow || desired > range.scaledHigh) return;

    const auto scaleName = valueOfAttribute<tCaseInsensitiveWString>(channel, scaleNameID, status);
    if (!scaleName.empty())
    {
        report(status, statuses::scaledValueOutOfRangeNamedScale, sourceFile, 115)
            .continuousRangeError(id, desired, range.scaledLow, range.scaledHigh)
            .item(reportItem::scaleName, scaleName);
        return;
    }
    // This compares in the hardware's units but answers in the user's order. Under a reversing
    // scale with a lower end of -10, a current value of -12 counts as too high.
    const bool tooHigh = range.inverted ? tTolerantDouble{current} < range.low : tTolerantDouble{current} > range.high;
    report(status, tooHigh ? statuses::scaledValueAboveHardwareRange : statuses::scaledValueBelowHardwareRange,
           sourceFile, tooHigh ? 127 : 131)
        .attributeWithValue(id, desired);
}

// Task and parent are kept as plain pointers and have to outlive this link. The parent isn't told
// about its new child; that takes a separate call of setChildChannelExpert.
void tChannelExpert::initialize(const tCaseInsensitiveWString& name, nKVEXL200::iTaskFacade& task,
                                iChannelExpert* parent, tStatus2& status)
{
    if (status.isError()) return;
    _name = name;
    checkAllocation(_name, status);
    _task = &task;
    _parent = parent;
}

tObject* tChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    tObject* own = _queryOwnInterface(wanted, status);
    // The nearest link that offers the interface wins, starting with this one. The end of the
    // chain answers null.
    return own || !_parent ? own : _parent->queryChannelExpertInterfaceChainToParent(wanted, status);
}

tObject* tChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    tObject* own = _queryOwnInterface(wanted, status);
    return own || !_child ? own : _child->queryChannelExpertInterfaceChainToChild(wanted, status);
}

// The two "to" directions convert here first and then pass the value on, while the two "from"
// directions fetch it from the far end first. Say this link doubles and its child adds 1:
// scaleToChild takes 3 to 6 and then 7, and unscaleFromChild takes 7 to 6 and then 3.
double tChannelExpertScaler::computeScaling(double value, uint32_t kind, uint32_t direction, uint32_t option,
                                            bool& inverted, tStatus2& status)
{
    if (status.isError()) return value;
    // The child is looked up for the upward directions too, so even a call that only goes up fixes
    // it for good.
    iChannelExpertScaler* child = _childScaler(status);
    const auto through = [&](iChannelExpertScaler* next, double passed) {
        return next ? next->computeScaling(passed, kind, direction, option, inverted, status) : passed;
    };
    switch (direction)
    {
    case scalingDirection::scaleToChild: return through(child, scaleForward(value, kind, option, inverted, status));
    case scalingDirection::unscaleToParent:
        return through(_parentScaler, scaleInverse(value, kind, option, inverted, status));
    case scalingDirection::scaleFromTop:
        return scaleForward(through(_parentScaler, value), kind, option, inverted, status);
    case scalingDirection::unscaleFromChild: return scaleInverse(through(child, value), kind, option, inverted, status);
    default: return value;
    }
}

void tChannelExpertScaler::_bindParentScaler(iChannelExpert* parent, tStatus2& status)
{
    if (status.isError() || !parent) return;
    // The search starts at the parent, so a link can't find itself.
    _parentScaler = castTo<iChannelExpertScaler>(
        parent->queryChannelExpertInterfaceChainToParent(staticGetClass<iChannelExpertScaler>(), status));
}

iChannelExpertScaler* tChannelExpertScaler::_childScaler(tStatus2& status)
{
    // A null answer is kept as well. Both callers therefore return on an error before they ask, or
    // a failed search would hide the child for good.
    if (!_boundChild) _boundChild = _findChildScaler(status);
    return *_boundChild;
}

void tScalingChannelExpert::initialize(const tCaseInsensitiveWString& name, nKVEXL200::iTaskFacade& task,
                                       iChannelExpert* parent, tStatus2& status)
{
    // The base comes first. If it fails, the binding that follows does nothing.
    tChannelExpert::initialize(name, task, parent, status);
    _bindParentScaler(parent, status);
}

tObject* tScalingChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    // Only the scaler interface is answered here. Any other request travels on along the chain.
    return !status.isError() && wanted == staticGetClass<iChannelExpertScaler>() ? this : nullptr;
}

iChannelExpertScaler* tScalingChannelExpert::_findChildScaler(tStatus2& status)
{
    if (!_child) return nullptr;
    return castTo<iChannelExpertScaler>(
        _child->queryChannelExpertInterfaceChainToChild(staticGetClass<iChannelExpertScaler>(), status));
}

iChannelExpert* tScalingChannelExpert::lowestLink(tStatus2& status)
{
    auto* channels = castTo<nKVEXL200::iChannelTaskFacade>(_task, status);
    iChannelExpert* lowest = channels ? channels->getChannelExpert(_name, status) : nullptr;
    if (!lowest) report(status, statuses::missingObject, sourceFile, 221);
    // Null also stands for an error from before the call, which ends validateScaling.
    return status.isError() ? nullptr : lowest;
}

void tScalingChannelExpert::validateScaling(tDoubleAttribute& limit, const tF64kRange& hardware, double tolerance,
                                            uint32_t otherEndID, tDirection direction, tStatus2& status)
{
    if (status.isError()) return;
    // The tolerance keeps a limit that misses an end by a rounding error from being refused.
    const tTolerantDouble value{limit.userDesiredValue, tolerance};
    const bool inside = value >= hardware.low.getValue(status) && value <= hardware.high.getValue(status);
    if (inside || status.isError()) return;

    const bool isInput = direction == tDirection::input;
    iChannelExpertScaler* below = _childScaler(status);
    tScaledRange range = scaleRange(hardware, below);
    // An input scale that maps both ends to one value leaves no range to report. The error makes
    // lowestLink answer null, so nothing more is added.
    if (below && isInput && tTolerantDouble{range.scaledHigh} == range.scaledLow)
        report(status, statuses::scaledRangeCollapsed, sourceFile, 183);
    uint32_t id = limit.getID();
    // With a scale of -2, a range of -10 to 10 arrives as 20 and -20. It is swapped to -20 and 20,
    // and the blame moves to the other limit. The flag range.inverted stays set, since
    // checkScaledRange still needs it.
    if (below && range.scaledLow > range.scaledHigh)
    {
        std::swap(range.scaledLow, range.scaledHigh);
        id = otherEndID;
    }

    iChannelExpert* channel = lowestLink(status);
    // The limit is fetched again from the lowest link, because its desired value there is in the
    // same units as the scaled range.
    tDoubleAttribute* usersLimit = channel ? typedAttribute<double>(*channel, id, status) : nullptr;
    if (!usersLimit) return;
    checkScaledRange(id, usersLimit->getValue(status), usersLimit->userDesiredValue, range, *channel,
                     isInput ? attributes::aiScaleName : attributes::aoScaleName, status);
    reportOutOfRange(*usersLimit, range, *channel, status);
}

}
