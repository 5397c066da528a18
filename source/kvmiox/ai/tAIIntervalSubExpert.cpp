#include "kvmiox/ai/tAIIntervalSubExpert.h"

#include "kvaqxfu/inputExpressions.h"
#include "kvkiwano/numbers.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiorlp/rangeComparisons.h"
#include "kvmiox/ai/tAllowedValues.h"
#include "kvmiox/tExpertContext.h"

using namespace nKVMRX100;
using nKVMRXLP100::tRangeList;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tAIIntervalSubExpert";
constexpr double largest = std::numeric_limits<double>::max();
constexpr double leastCoverage = std::numeric_limits<double>::epsilon();

tLimits limitsOf(const tKFPXScaledRange& range)
{
    return {valueToDouble(range.low), valueToDouble(range.high)};
}

tLimits inOrder(const tLimits& ends)
{
    return ends.low > ends.high ? tLimits{ends.high, ends.low} : ends;
}

tLimits intersection(const tLimits& a, const tLimits& b)
{
    return {std::max(a.low, b.low), std::min(a.high, b.high)};
}

void refuseInterval(const tDoubleAttribute& low, const tDoubleAttribute& high, uint32_t line, tStatus2& status)
{
    report(status, statuses::minimumNotBelowMaximum, sourceFile, line)
        .attributeWithValue(low.getID(), low.userDesiredValue)
        .attributeWithValue(high.getID(), high.userDesiredValue);
}

void refuseEnd(uint32_t id, double requested, const tRangeList& candidates, double tLimits::*end, uint32_t line,
               tStatus2& status)
{
    tVector<double> offered;
    for (const tKFPXScaledRange* range : candidates) offered.append(limitsOf(*range).*end);
    checkAllocation(offered, status);
    report(status, statuses::valueOutOfRange, sourceFile, line).discreteRangeError(id, requested, offered);
}

// Answers the values that would make this range possible: all that the rules of one kind mention, less those that they
// rule out for the range.
template <class T, class ValueOf>
tAllowedValues<T> leftOpen(const tModuleAICaps& ai, tRangeRule::tKind kind, const tKFPXScaledRange* range,
                           ValueOf valueOf)
{
    tAllowedValues<T> allowed;
    for (const tRangeRule& rule : ai.rangeRules)
        if (rule.kind == kind) allowed.add(valueOf(rule));
    for (const tRangeRule& rule : ai.rangeRules)
        if (rule.kind == kind && rule.range == range) allowed.remove(valueOf(rule));
    return allowed;
}

}

double codeWidthOf(double span, uint32_t bits, bool isSimulated)
{
    return span / (std::ldexp(1.0, static_cast<int>(bits)) - (isSimulated ? 2 : 0));
}

void tAIIntervalSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                      tScalingChannelExpert& channel, const tTextAttribute& inputSource,
                                      tStatus2& status)
{
    _context = &context;
    _ai = context.product->aiCaps.module;
    _map = &map;
    _channel = &channel;
    _inputSource = &inputSource;
    map.addAttributes(attributeList(), status);
    rangeLow.committal = rangeHigh.committal = this;
}

void tAIIntervalSubExpert::coerceInterval(const tIntervalInputs& inputs, tStatus2& status)
{
    if (status.isError()) return;
    _inputs = inputs;

    if (!(lowEnd().userDesiredValue < highEnd().userDesiredValue)) refuseInterval(lowEnd(), highEnd(), 194, status);
    tLimits limits = frontEnd().limits;
    const tKFPXScaledRange* range = selectRange(limits, status);
    checkLimits(limits, status);
    if (!range) refuseInterval(minimum, maximum, 273, status);
    if (status.isError()) return;

    takeRange(*range, status);
    const tLimits reached = inOrder(fromFrontEndUnits(intersection(limits, limitsOf(*range)), _inputs.scale.coerced));
    minimum.setValueIfChanged(reached.low, status);
    maximum.setValueIfChanged(reached.high, status);
    markVerified(listOf(&rangeLow, &rangeHigh, &minimum, &maximum, &units, &lowerLimit, &upperLimit), status);
}

// Chooses the range for a new end at once, so that both ends can be read back. Without a committal strategy, the task
// would give its hardware up to take a new value. For the ends of the range it keeps the hardware, and refuses the
// value.
void tAIIntervalSubExpert::commit(iAttribute& attribute, tStatus2& status)
{
    if (_context->task->isRuntimeAvailable(status))
        report(status, statuses::attributeReadOnly, sourceFile, 392)
            .attribute(reportItem::attributeID, attribute.getID());
    // An end that has passed the other one may be followed by that one yet.
    if (status.isError() || !(lowEnd().userDesiredValue < highEnd().userDesiredValue)) return;
    if (!areOthersVerified(attribute, status)) return;

    tLimits limits = _ai->inputLimits;
    if (const tKFPXScaledRange* range = selectRange(limits, status))
        takeRange(*range, status);
    else
        report(status, statuses::optionalValueUnset);
}

// While other settings are changing too, the ranges to choose from aren't known, and the next verification decides.
bool tAIIntervalSubExpert::areOthersVerified(const iAttribute& changed, tStatus2& status) const
{
    using namespace attributes;
    constexpr uint32_t others[] = {aiMinimum,
                                   aiMaximum,
                                   aiUsageType,
                                   aiTerminalConfiguration,
                                   aiInputSource,
                                   bridgeConfiguration,
                                   quarterBridgeResistance,
                                   excitationSource,
                                   excitationValue,
                                   excitationValueForScaling};
    return std::ranges::all_of(others, [&](uint32_t id) {
        const iAttribute* attribute = _map->getAttributePtr(id, status);
        return !attribute || attribute == &changed || attribute->verified;
    });
}

void tAIIntervalSubExpert::takeRange(const tKFPXScaledRange& range, tStatus2& status)
{
    const tLimits ends = limitsOf(range);
    rangeLow.setValueIfChanged(ends.low, status);
    rangeHigh.setValueIfChanged(ends.high, status);
    _chosen = &range;
    _codeWidth = codeWidthOf(ends.high - ends.low, _ai->resolution, _context->simulated);
}

// Undoes the excitation first, which leaves a ratio for a bridge. When that is completed in software, the front end
// measures the gage alone, whose resistance R follows from ratio = completion / (completion + R) - 0.5.
double tAIIntervalSubExpert::toFrontEndUnits(double value) const
{
    if (_inputs.scale.scalesRange) value /= _inputs.scale.requested;
    if (!_inputs.completionResistance) return value;
    const double completion = *_inputs.completionResistance;
    return value <= -0.5 ? largest : value <= 0.5 ? completion / (value + 0.5) - completion : 0;
}

tLimits tAIIntervalSubExpert::fromFrontEndUnits(const tLimits& ends, double excitation) const
{
    const auto convert = [&](double value) {
        if (_inputs.completionResistance) value = nKVSCL100::quarterBridgeRatio(*_inputs.completionResistance, value);
        return _inputs.scale.scalesRange ? value * excitation : value;
    };
    return {convert(ends.low), convert(ends.high)};
}

auto tAIIntervalSubExpert::frontEnd() const -> tFrontEnd
{
    const tMeasurement& measurement = _inputs.measurement;
    if (_inputs.completionResistance) return {{-largest, largest}, rangeUnit::ohms};
    if (measurement.kind == measurementClass::bridge && _ai->bridge)
        return {_ai->bridge->limits, rangeUnit::voltsPerVolt};
    if (measurement.kind == measurementClass::resistance && _ai->resistance)
        return {_ai->resistance->limits, rangeUnit::ohms};

    const bool hasShunt =
        (!_ai->accessoryPerChannel || measurement.accessoryHasShunt()) &&
        (hasOwnShunt(*measurement.caps) || measurement.caps->usageTypeList == &usageTypeLists::dynamicUniversal);
    if (measurement.kind == measurementClass::current && _ai->currentMeasurement && hasShunt)
        return {_ai->currentMeasurement->limits, rangeUnit::amperes};
    return {_ai->inputLimits, rangeUnit::volts};
}

// Answers the interval that the range has to hold, in the unit of the front end. The conversion may turn it round. An
// end that nobody has set is the channel's own: the module's default may be rounded, or meant for another kind of
// measurement or another excitation.
tLimits tAIIntervalSubExpert::request(const tLimits& limits) const
{
    const tLimits reach = inOrder(fromFrontEndUnits(limits, _inputs.scale.requested));
    const auto wanted = [&](const tDoubleAttribute& end, double own) {
        if (&end == &rangeLow || &end == &rangeHigh) return end.userDesiredValue;
        return toFrontEndUnits(isSet(end) ? end.userDesiredValue : own);
    };
    return inOrder({wanted(lowEnd(), reach.low), wanted(highEnd(), reach.high)});
}

// Tells the user the limits of the channel, and refuses a minimum or maximum that lies outside.
void tAIIntervalSubExpert::checkLimits(const tLimits& limits, tStatus2& status)
{
    if (status.isError()) return;
    const tLimits delivered = fromFrontEndUnits(limits, _inputs.scale.coerced);
    _inverted = delivered.low > delivered.high;
    lowerLimit.setValueIfChanged(inOrder(delivered).low, status);
    upperLimit.setValueIfChanged(inOrder(delivered).high, status);

    // The user's numbers belong to the excitation that they asked for, not to the one that the module really feeds.
    const tLimits expected = inOrder(fromFrontEndUnits(limits, _inputs.scale.requested));
    const double tolerance = std::min(expected.high - expected.low, defaultTolerance);
    constexpr auto input = tScalingChannelExpert::tDirection::input;
    // Without its excitation a sensor gives nothing to measure, so there is no range that a default could follow.
    const bool givesNothing = expected.low == expected.high;
    for (const auto& [end, other] : {std::pair(&minimum, &maximum), {&maximum, &minimum}})
        if (isSet(*end) || givesNothing)
            _channel->validateScaling(*end, {expected.low, expected.high}, tolerance, other->getID(), input, status);
}

auto tAIIntervalSubExpert::constraints() const -> tConstraints
{
    const tMeasurement& measurement = _inputs.measurement;
    return {.caps = *_ai,
            .bridgeConfiguration = _inputs.bridgeCode,
            .firstSelector = measurement.caps->excitationSelectors[0],
            .secondSelector = measurement.caps->excitationSelectors[1],
            .terminalConfiguration = _inputs.terminalPosition,
            .usageType = measurement.typeIndex,
            .excitation = _ai->excitation ? _inputs.excitation : nullptr,
            .inputSource = _inputSource->currentValue.c_str(),
            .accessory = measurement.accessory,
            .shuntCode = _inputs.shuntCode};
}

// Leaves the ranges that the channel may use with its settings, the widest first. A range in another unit than that of
// the front end holds nothing that the channel measures.
void tAIIntervalSubExpert::findCandidates(tConstraints& rules, tStatus2& status) const
{
    rules.applyConstraints(status);
    const int16_t unit = frontEnd().unit;
    for (const auto* range = rules.candidates.begin(); range != rules.candidates.end();)
        range = (*range)->high.unit == unit ? range + 1 : rules.candidates.erase(range);
    const tCoverageComparator nearZero{0, leastCoverage, unit};
    std::ranges::stable_sort(rules.candidates, [&](auto* a, auto* b) { return isRangeLarger(nearZero, a, b); });
}

// Answers null, without an error, when no range holds the request. It also narrows the limits to the widest range that
// the channel may use.
const tKFPXScaledRange* tAIIntervalSubExpert::selectRange(tLimits& limits, tStatus2& status) const
{
    tConstraints rules = constraints();
    findCandidates(rules, status);
    if (status.isError()) return nullptr;
    if (rules.candidates.empty())
    {
        diagnoseNoRange(request(limits), status);
        return nullptr;
    }
    limits = intersection(limits, limitsOf(*rules.candidates.front()));
    return chooseAmong(rules.candidates, request(limits), status);
}

// Takes the range of which the interval covers most, which is the narrowest that holds it.
const tKFPXScaledRange* tAIIntervalSubExpert::chooseAmong(const tRangeList& candidates, const tLimits& wanted,
                                                          tStatus2& status) const
{
    const int16_t unit = frontEnd().unit;
    const tKFPXScaledRange* best = nullptr;
    double bestCoverage = leastCoverage;
    for (const tKFPXScaledRange* range : candidates)
        if (const double coverage = compareRangesWithTolerance(wanted.low, wanted.high, unit, *range, status);
            coverage > bestCoverage)
        {
            best = range;
            bestCoverage = coverage;
        }
    if (best || status.isError()) return best;

    const tLimits widest = limitsOf(*candidates.front());
    if (rangeHigh.isSetByUser() && wanted.high > widest.high)
        refuseEnd(rangeHigh.getID(), wanted.high, candidates, &tLimits::high, 679, status);
    if (rangeLow.isSetByUser() && wanted.low < widest.low)
        refuseEnd(rangeLow.getID(), wanted.low, candidates, &tLimits::low, 698, status);
    return nullptr;
}

// No range is left for the channel's settings. This finds the one that would do if excitation and terminal
// configuration were free, and then blames one of these two and tells its allowed values.
void tAIIntervalSubExpert::diagnoseNoRange(const tLimits& wanted, tStatus2& status) const
{
    tConstraints rules = constraints();
    rules.terminalConfiguration = listEnd::terminalConfigurations;
    const tExcitationCapsEntry* excitation = std::exchange(rules.excitation, nullptr);
    findCandidates(rules, status);
    if (rules.candidates.empty()) report(status, statuses::internalFault, sourceFile, 971);
    const tKFPXScaledRange* range = chooseAmong(rules.candidates, wanted, status);
    if (!range) return;

    rules.excitation = excitation;
    findCandidates(rules, status);
    if (excitation && rules.candidates.empty())
    {
        const auto valueOf = [](const tRangeRule& rule) { return valueToDouble(rule.excitation->value); };
        const auto allowed = leftOpen<double>(*_ai, tRangeRule::tKind::removeForExcitation, range, valueOf);
        if (!allowed.empty())
            allowed.refuse(attributes::excitationValue, valueToDouble(excitation->value), sourceFile, 1031, status);
    }

    const auto configurationAt = [&](uint32_t position) {
        if (position < std::size(terminalConfigurationAt)) return terminalConfigurationAt[position];
        report(status, statuses::valueNotInTable);
        return 0;
    };
    const auto allowed = leftOpen<int32_t>(*_ai, tRangeRule::tKind::removeForTerminals, range,
                                           [&](const tRangeRule& rule) { return configurationAt(rule.key1); });
    if (!allowed.empty())
        allowed
            .refuse(attributes::aiTerminalConfiguration, configurationAt(_inputs.terminalPosition), sourceFile, 1095,
                    status)
            .item(reportItem::channelName, _channel->getName());
    report(status, statuses::internalFault, sourceFile, 1100);
}

}
