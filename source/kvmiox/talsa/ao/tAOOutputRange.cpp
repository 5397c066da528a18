/*
 * Settles an output's reference, offset, converter range and limits together: what the user has
 * set is fitted or refused, and the rest is picked from the module's lists. initialize has to come
 * before choose, which first works out what the user has fixed and then hands the case to one of
 * four choosers, by whether the range and the offset are fixed. The choosers leave their picks in
 * the attributes' current values and the polarity in _isBipolar. After that, choose picks the
 * codes, cuts the limits, checks what is left of them and stores the results that the getters
 * answer with.
 */
#include "kvmiox/talsa/ao/tAOOutputRange.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/tChannelExpert.h"

using nKVDIAG100::tReport;
using nKVMRX100::tLimits;

namespace nKVMEX100
{
namespace
{

// The codes by which a converter knows the references and offsets that modules make.
constexpr std::pair<double, int32_t> referenceCodes[] = {{10, 0}, {5, 1}, {4.24264068712, 13}, {2, 5}, {1, 6}};
// An offset of 0 has the code of ground, the same one that the constructor gives to the offset
// source.
constexpr std::pair<double, int32_t> offsetCodes[] = {{5, 1}, {0, tAODACSource::groundCode}};

// Both ends are compared with a tolerance, so a limit that equals the end of a range but for
// rounding still counts as inside.
bool contains(const tLimits& outer, const tLimits& inner)
{
    return tTolerantDouble{inner.low} >= outer.low && tTolerantDouble{inner.high} <= outer.high;
}

// The first of the candidates with which the range holds what is wanted.
std::optional<double> firstThatHolds(std::span<const double> candidates, const tLimits& wanted, auto rangeWith)
{
    // The order of the list decides. The callers take the last entry as the widest, so lists have
    // to run from small to large for the first match to be the narrowest.
    for (const double candidate : candidates)
        if (contains(rangeWith(candidate), wanted)) return candidate;
    return {};
}

// The range of a bipolar converter with that centre, by its reference.
auto around(double centre)
{
    // With a centre of 5, a reference of 10 gives -5 to 15.
    return [centre](double reference) { return tLimits{centre - reference, centre + reference}; };
}

// Hands the report back so that calls can be nested, each adding one more attribute. This one
// tells what the user asked for, while withCoerced tells the value that is in force.
tReport withRequested(tReport report, const tDoubleAttribute& attribute)
{
    return report.conflictingAttribute(attribute.getID(), attribute.userDesiredValue);
}

tReport withCoerced(tReport report, const tDoubleAttribute& attribute)
{
    return report.conflictingAttribute(attribute.getID(), attribute.currentValue);
}

// For an attribute that can be judged alone: the report lists the values that would have been
// accepted.
void refuseValue(const tDoubleAttribute& attribute, std::span<const double> allowed, tStatus2& status)
{
    report(status, statuses::valueOutOfRange)
        .discreteRangeError(attribute.getID(), attribute.userDesiredValue, allowed);
}

// For two settings that only conflict with each other. No list of allowed values is given, and
// both requests are named.
void refusePair(const tDoubleAttribute& first, const tDoubleAttribute& second, tStatus2& status)
{
    withRequested(withRequested(report(status, statuses::valueOutOfRange), first), second);
}

}

tAOOutputRange::tAOOutputRange()
    : reference({attributes::aoExternalReferenceTerminal, attributes::aoReferenceSource, attributes::aoReferenceValue,
                 referenceCodes, 0}),
      offset({attributes::aoExternalOffsetTerminal, attributes::aoOffsetSource, attributes::aoOffsetValue, offsetCodes,
              tAODACSource::groundCode})
{}

// Keeps a pointer to the capabilities, so they have to outlive this object. The private methods
// follow it without a test for null.
void tAOOutputRange::initialize(const nKVMRX100::tModuleAOCaps& caps)
{
    _caps = &caps;
    reference.internalValues = caps.references;
    reference.external = caps.externalReference;
    offset.internalValues = caps.offsets;
    offset.external = caps.externalOffset;
}

tLimits tAOOutputRange::dacSpan(tStatus2& status) const
{
    return {_dacSpan.low.getValue(status), _dacSpan.high.getValue(status)};
}

tLimits tAOOutputRange::outputLimits(tStatus2& status) const
{
    return {_outputLimits.low.getValue(status), _outputLimits.high.getValue(status)};
}

// The order of the steps matters. The fixed part of the range is settled first, as it decides
// which chooser runs. The choosers read the requested limits, so these are validated before. The
// codes follow from the chosen values, and the final check reads limits that have already been
// cut.
void tAOOutputRange::choose(const tExpertContext& context, tScalingChannelExpert& channel, uint32_t channelIndex,
                            tStatus2& status)
{
    // An earlier call may have left this false. The steps below read it as the polarity that the
    // user's own settings demand, so it has to start afresh.
    _isBipolar = true;
    // The choosers take the first and last entries of both lists without a test, so empty lists
    // have to end the call here.
    if (reference.internalValues.empty() || offset.internalValues.empty()) report(status, statuses::internalFault);
    reference.resolveSource(context, channelIndex, status);
    offset.resolveSource(context, channelIndex, status);
    if (status.isError()) return;

    const bool isExplicit = resolveExplicitRange(status);
    const bool hasOffset = offset.value.isSetByUser();
    const double offsetValue = hasOffset ? offset.resolveValue(status) : 0;
    if (hasOffset) offset.chooseCode(status);

    // Each end is validated by itself, together with the ID of the opposite one.
    const auto [low, high] = reachableLimits();
    constexpr auto output = tScalingChannelExpert::tDirection::output;
    channel.validateScaling(_maximum, {low, high}, defaultTolerance, _minimum.getID(), output, status);
    channel.validateScaling(_minimum, {low, high}, defaultTolerance, _maximum.getID(), output, status);
    if (status.isError()) return;

    // False for isExplicit can still mean that the user has fixed a low end at the base value.
    // Then _isBipolar is already false, and the choosers below have to keep to that.
    std::optional<tLimits> expected;
    if (isExplicit)
        expected = hasOffset ? choosePolarity(offsetValue, status) : chooseOffset(status);
    else
        expected = hasOffset ? chooseAroundOffset(offsetValue, status) : chooseNarrowest(status);
    if (expected)
    {
        offset.chooseCode(status);
        reference.chooseCode(status);
        // This sets the current limits that the check on the next line compares, so the two can't
        // change places.
        coerceLimits(*expected, status);
        checkAgainstUsersSettings(status);
    }
    if (status.isError()) return;
    // With signed codes, a current that can't be negative would reach only half of its span.
    if (isCurrent() && _caps->currentOutput->low >= 0) _isBipolar = false;
    // A current output has the module's fixed span here, whatever reference and offset were
    // chosen. For a voltage it is the chosen range with the offset added.
    _dacSpan = {lowOr(coercedSpan().low), highOr(coercedSpan().high)};
    _outputLimits = {_minimum.currentValue, _maximum.currentValue};
}

// A reference from the user goes before a range from the user, since it fixes the magnitude
// directly. The high end of a current output has its own way, because such a module has a single
// range that no reference can widen.
bool tAOOutputRange::resolveExplicitRange(tStatus2& status)
{
    if (reference.value.isSetByUser()) return fitRangeToReference(status);
    if (_dacHigh.isSetByUser() && isCurrent())
    {
        fitCurrentRange(status);
        return true;
    }
    return (_dacHigh.isSetByUser() || _dacLow.isSetByUser()) && fitReferenceToRange(status);
}

// The reference gives the magnitude, and the ends that the user has set are measured against it.
// With a voltage reference of 5, a high end of 10 is refused and one of 3 is raised to 5.
bool tAOOutputRange::fitRangeToReference(tStatus2& status)
{
    const double magnitude = reference.resolveValue(status);
    const double top = highOr(magnitude);
    _isBipolar = true;
    const tTolerantDouble high{_dacHigh.userDesiredValue}, low{_dacLow.userDesiredValue};
    // The top of a current output doesn't depend on the reference, so there the one allowed value
    // is told. For a voltage either setting could be at fault, and both are named.
    if (_dacHigh.isSetByUser() && high > top)
        isCurrent() ? refuseValue(_dacHigh, {&top, 1}, status) : refusePair(_dacHigh, reference.value, status);
    if (!_dacHigh.isSetByUser() || isCurrent() || high < top) _dacHigh.setValueIfChanged(top, status);
    // Without a low end the polarity is still open. choosePolarity or chooseOffset settles it
    // later by the limits.
    if (!_dacLow.isSetByUser()) return true;

    // A low end at the base value asks for a unipolar range, so it is tested before the low end is
    // measured against the negative reference.
    if (_caps->unipolarAllowed && low == _caps->baseValue)
        _isBipolar = false;
    else if (!(low >= lowOr(-magnitude)))
        refusePair(_dacLow, reference.value, status);
    if (low > -magnitude) _dacLow.setValueIfChanged(lowOr(-magnitude), status);
    return true;
}

// The only low end accepted is the base value, and only if the module can be unipolar. A high end
// below the module's top is accepted but raised to it: with a top of 0.02, a wish of 0.01 becomes
// 0.02.
void tAOOutputRange::fitCurrentRange(tStatus2& status)
{
    const double base = _caps->baseValue, top = _caps->currentOutput->high;
    const bool hasLow = _dacLow.isSetByUser();
    if (hasLow && !(_caps->unipolarAllowed && tTolerantDouble{_dacLow.userDesiredValue} == base))
        return refuseValue(_dacLow, {&base, 1}, status);
    if (!contains({hasLow ? _caps->currentOutput->low : base, top}, {base, _dacHigh.userDesiredValue}))
        return refuseValue(_dacHigh, {&top, 1}, status);
    // The reference has no influence on the range of a current, so the first one will do.
    reference.value.setValueIfChanged(reference.internalValues.front(), status);
    _dacHigh.setValueIfChanged(top, status);
    _isBipolar = false;
}

// Looks for the smallest internal reference whose symmetrical range holds the ends that the user
// has set. With references of 5 and 10, a low end of -7 leads to 10.
bool tAOOutputRange::fitReferenceToRange(tStatus2& status)
{
    const bool hasLow = _dacLow.isSetByUser(), hasHigh = _dacHigh.isSetByUser();
    const double low = hasLow ? _dacLow.userDesiredValue : _caps->baseValue;
    const bool isUnipolar = hasLow && _caps->unipolarAllowed && tTolerantDouble{low} == _caps->baseValue;
    if (hasLow) _isBipolar = !isUnipolar;
    // A low end at the base value tells the polarity but nothing about the magnitude. The range
    // stays open, and _isBipolar carries the demand on to the choosers.
    if (isUnipolar && !hasHigh) return false;

    // A low end alone is mirrored, so -5 asks for -5 to 5.
    const tLimits wanted{low, hasHigh ? _dacHigh.userDesiredValue : -low};
    const std::optional<double> magnitude = firstThatHolds(reference.internalValues, wanted, around(0));
    if (!magnitude) refuseValue(reference.value, reference.internalValues, status);
    // Nothing may be read from the reference that was looked for before this test, as it is empty
    // when none was wide enough.
    if (status.isError()) return false;
    // Only a bipolar low end from the user is widened here. Otherwise the low end stays as it is,
    // either at the user's base value or for a later chooser to set.
    setRange(*magnitude, hasLow && !isUnipolar ? lowOr(-*magnitude) : _dacLow.currentValue, highOr(*magnitude), status);
    return true;
}

// Answers nothing when the range has to be unipolar, and even the widest is too narrow.
std::optional<tLimits> tAOOutputRange::chooseAroundOffset(double offsetValue, tStatus2& status)
{
    const double base = _caps->baseValue, last = reference.internalValues.back();
    const tLimits room{_isBipolar ? _caps->offsetLimits.low : offsetValue + base, highOr(_caps->offsetLimits.high)};
    // Each end is tested as a range without width, after taking off the offset. With an offset of
    // 5, a maximum of 12 leaves 7 for the converter.
    for (const double end : {requested().low, requested().high})
        if (const double shifted = end - offset.value.userDesiredValue; !contains(room, {shifted, shifted}))
        {
            // If the module can take an external reference, the code says so, as that might still
            // make the limits fit.
            const int32_t code =
                reference.external ? statuses::offsetDoesNotFitReferencePossible : statuses::offsetDoesNotFit;
            withRequested(refuseLimits(code, status), offset.value);
            return {};
        }

    const auto upwards = [&](double magnitude) { return tLimits{offsetValue + base, offsetValue + magnitude}; };
    // With a base value of 0 and an offset of 5, a reference of 10 reaches from 5 to 15 this way.
    const std::optional<double> unipolar = firstThatHolds(reference.internalValues, requested(), upwards);
    // Unipolar wins whenever it fits, as the same reference then covers a smaller span. It is also
    // taken without fitting if the user's low end demands it.
    if (!_isBipolar || (_caps->unipolarAllowed && unipolar))
    {
        _isBipolar = false;
        setRange(unipolar.value_or(last), base, highOr(unipolar.value_or(last)), status);
        return unipolar ? std::optional(coercedSpan()) : std::nullopt;
    }
    // If no reference is wide enough, the last one is taken nevertheless, and coerceLimits cuts
    // the limits to what it reaches.
    const std::optional<double> bipolar = firstThatHolds(reference.internalValues, requested(), around(offsetValue));
    setRange(bipolar.value_or(last), bipolar ? -*bipolar : lowOr(-last), highOr(bipolar.value_or(last)), status);
    return coercedSpan();
}

// Spans count in whole units, so of two that differ by less the first stays.
tLimits tAOOutputRange::chooseNarrowest(tStatus2& status)
{
    const double centre = offset.internalValues.front();
    uint32_t narrowest = UINT32_MAX;
    std::optional<double> chosen;
    // Takes a range only if it holds the limits and its whole-unit span is smaller than the best
    // so far. Spans of 8.5 and 8.2 both count as 8, so whichever was tried first stays.
    const auto tryRange = [&](double magnitude, double low) {
        const tLimits range{centre + low, centre + magnitude};
        const uint32_t span = floorToInteger(range.high - range.low);
        if (!contains(range, requested()) || span >= narrowest) return false;
        narrowest = span;
        chosen = magnitude;
        return true;
    };

    if (_caps->unipolarAllowed)
        for (const double magnitude : reference.internalValues)
            if (tryRange(magnitude, _caps->baseValue)) break;
    // The user can have set a low end here only at the base value, since any other would have made
    // the range explicit or been refused. So the range stays unipolar, at its widest.
    if (!chosen && _dacLow.isSetByUser()) chosen = reference.internalValues.back();
    _isBipolar = !chosen;
    // Bipolar ranges compete with the unipolar one found above, and have to be narrower to replace
    // it. A low end set by the user rules them out.
    if (!_dacLow.isSetByUser())
        for (const double magnitude : reference.internalValues) _isBipolar |= tryRange(magnitude, -magnitude);

    const double magnitude = chosen.value_or(0);
    setRange(magnitude, lowOr(_isBipolar ? -magnitude : _caps->baseValue), highOr(magnitude), status);
    offset.value.setValueIfChanged(chosen ? centre : 0, status);
    return coercedSpan();
}

// The reference is already settled, so only the low end is open. With a reference of 10, a base
// value of 0 and no shift, limits of 0 to 8 give a unipolar range and limits of -1 to 8 a bipolar
// one.
tLimits tAOOutputRange::choosePolarity(double offsetValue, tStatus2& status)
{
    const double magnitude = reference.value.currentValue;
    const tLimits unipolar{offsetValue + _caps->baseValue, offsetValue + magnitude};
    // If the user has set the low end, resolveExplicitRange has already derived the polarity from
    // it.
    if (!_dacLow.isSetByUser())
    {
        _isBipolar = !(_caps->unipolarAllowed && contains(unipolar, requested()));
        _dacLow.setValueIfChanged(_isBipolar ? -magnitude : _caps->baseValue, status);
    }
    return _isBipolar ? around(offsetValue)(magnitude) : unipolar;
}

// Tries the module's offsets in order, with a unipolar range first where that is possible and then
// with a bipolar one. If none holds the limits, the first offset is taken and coerceLimits cuts
// them.
tLimits tAOOutputRange::chooseOffset(tStatus2& status)
{
    const bool hasLow = _dacLow.isSetByUser();
    const auto offsetFor = [&](double low) {
        return firstThatHolds(offset.internalValues, requested(), [&](double shift) {
            return tLimits{shift + low, shift + _dacHigh.currentValue};
        });
    };
    std::optional<double> found;
    // With a low end from the user, only the polarity that it stands for is tried. Without one,
    // the module's abilities decide.
    if (hasLow ? !_isBipolar : _caps->unipolarAllowed)
    {
        found = offsetFor(_caps->baseValue);
        if (found)
        {
            _isBipolar = false;
            _dacLow.setValueIfChanged(lowOr(_caps->baseValue), status);
        }
        else if (!_isBipolar)
            found = offset.internalValues.front();
        else
            _dacLow.setValueIfChanged(lowOr(-_dacHigh.currentValue), status);
    }
    else if (!hasLow)
    {
        _isBipolar = true;
        _dacLow.setValueIfChanged(lowOr(-reference.value.currentValue), status);
    }
    if (!found) found = offsetFor(_dacLow.currentValue);

    offset.value.setValueIfChanged(found.value_or(offset.internalValues.front()), status);
    // An offset that was found may still be refused. With a fixed range of -5 to 5 and offsets of
    // 0 and 5, limits of 0 to 8 would need the 5, so the user is told instead.
    if (found) checkOffsetIsZero(status);
    return coercedSpan();
}

// An offset is never chosen for a user who has fixed the range.
void tAOOutputRange::checkOffsetIsZero(tStatus2& status)
{
    // The report names whichever setting stands in the way: the reference if the user has set it,
    // otherwise the ends of the converter's range.
    if (tTolerantDouble{offset.value.currentValue} == 0) return;
    if (reference.value.isSetByUser())
        withRequested(refuseLimits(statuses::outsideReferenceOffsetPossible, status), reference.value);
    else
        refuseDACRange(statuses::outsideDacRangeOffsetPossible, status);
}

tLimits tAOOutputRange::reachableLimits() const
{
    // An external offset alone is enough to switch to the limits of the external reference,
    // provided that the module has one.
    if ((reference.isExternal() || offset.isExternal()) && reference.external) return reference.external->limits;
    return {lowOr(_caps->outputLimits.low), highOr(_caps->outputLimits.high)};
}

// With an expected range of 0 to 5, well inside the reachable limits, a wish of -1 to 4 becomes 0
// to 4.
void tAOOutputRange::coerceLimits(const tLimits& expected, tStatus2& status)
{
    const tLimits reachable = reachableLimits(), wanted = requested();
    const tTolerantDouble low{expected.low}, high{expected.high};
    _minimum.setValueIfChanged(low < reachable.low ? reachable.low : low > wanted.low ? low.value : wanted.low, status);
    _maximum.setValueIfChanged(high > reachable.high ? reachable.high
                               : high < wanted.high  ? high.value
                                                     : wanted.high,
                               status);
}

// Limits are cut to the converter's range, but something has to be left of them.
void tAOOutputRange::checkAgainstUsersSettings(tStatus2& status)
{
    const double magnitude = reference.value.currentValue;
    const bool hasOffset = offset.value.isSetByUser();
    const double shift = hasOffset ? offset.value.currentValue : 0;
    // Limits that merely touch the end count as outside, as no usable part is left. With a
    // reference of 5 and no offset, 5 to 8 is refused, while 4 to 8 overlaps.
    const bool isAbove = tTolerantDouble{requested().low} >= shift + magnitude;
    const bool isBelow = tTolerantDouble{requested().high} <= -magnitude - shift;

    if (reference.value.isSetByUser())
    {
        if (hasOffset && isAbove)
            withCoerced(withCoerced(refuseLimits(statuses::outsideReferenceWithOffset, status), reference.value),
                        offset.value);
        else if (!hasOffset && (isAbove || isBelow) && offset.external)
            withRequested(refuseLimits(statuses::outsideReferenceOffsetPossible, status), reference.value);
        else if (!hasOffset && (isAbove || isBelow))
            withCoerced(refuseLimits(statuses::outsideReference, status), reference.value);
    }
    // Not an alternative to the branch above: a user who has set both the reference and the range
    // goes through both.
    if ((_dacHigh.isSetByUser() || _dacLow.isSetByUser()) && (isAbove || isBelow))
    {
        if (hasOffset)
            withCoerced(
                withCoerced(withCoerced(refuseLimits(statuses::outsideDacRangeWithOffset, status), _dacLow), _dacHigh),
                offset.value);
        else
            refuseDACRange(offset.external ? statuses::outsideDacRangeOffsetPossible : statuses::outsideDacRange,
                           status);
    }
    // Cutting can make the ends cross. An expected 0 to 5 turns a wish of -4 to -2 into a minimum
    // of 0 and a maximum of -2. Equal ends pass.
    if (tTolerantDouble{_minimum.currentValue} > _maximum.currentValue)
        withRequested(
            withRequested(withRequested(report(status, statuses::minimumNotBelowMaximum), _maximum), _minimum),
            offset.value);
}

// Returns the report so that callers can add the settings that caused the refusal.
tReport tAOOutputRange::refuseLimits(int32_t code, tStatus2& status) const
{
    return withRequested(withRequested(report(status, code), _minimum), _maximum);
}

// Names an end of the range only if the user has set it, since the others were derived and can't
// be the cause.
void tAOOutputRange::refuseDACRange(int32_t code, tStatus2& status) const
{
    const tReport explanation = refuseLimits(code, status);
    for (const tDoubleAttribute* end : {&_dacHigh, &_dacLow})
        if (end->isSetByUser()) withRequested(explanation, *end);
}

void tAOOutputRange::setRange(double referenceValue, double low, double high, tStatus2& status)
{
    reference.value.setValueIfChanged(referenceValue, status);
    _dacHigh.setValueIfChanged(high, status);
    _dacLow.setValueIfChanged(low, status);
}

// Reads current values, so a chooser has to set both the offset and the range before it calls
// this. An offset of 5 with a range of -5 to 5 gives 0 to 10.
tLimits tAOOutputRange::coercedSpan() const
{
    return {offset.value.currentValue + _dacLow.currentValue, offset.value.currentValue + _dacHigh.currentValue};
}

}
