// PLACEHOLDERS (see drafts.h): which of a module's ranges a channel may use, and how the calibration
// constants of a range are stored.
#pragma once

#include "kvmiorlp/bridgeCodes.h"
#include "kvmiorlp/catalogue/placeholderInputs.h"
#include "kvmiorlp/inputTypes.h"

namespace nKVMRX100::catalogue::placeholder
{

// Modules with ranges in several units. The ranges are known; the rules follow from how each is wired.

using tRuleKind = tRangeRule::tKind;
using tRuleDrafts = tShortList<tRangeRule, 200>;

template <auto writeRules>
constexpr auto ruleTable = [] {
    std::array<tRangeRule, writeRules().size()> rules{};
    std::ranges::copy(writeRules(), rules.begin());
    return rules;
}();

// Keeps ranges for some of the usages that the module offers. That takes a rule against each of the others.
constexpr void reserveForUsages(tRuleDrafts& rules, std::span<const tKFPXScaledRange> ranges,
                                const tUsageTypeList& offered, const tUsageTypeList& allowed)
{
    for (const tKFPXScaledRange& range : ranges)
        for (const uint8_t usage : offered)
            if (!allowed.contains(usage)) rules.append({tRuleKind::removeForUsageType, &range, usage});
}

inline constexpr tKFPXScaledRange q147Ranges[] = {q147VoltageRange, plusMinus(0.022, amperes)};
inline constexpr tRangeRule q147RangeRules[] = {{tRuleKind::keepForFirstSelector, &q147Ranges[0], 0},
                                                {tRuleKind::keepForFirstSelector, &q147Ranges[1], 1}};
inline constexpr tChannelCaps q147CurrentInput = [] {
    tChannelCaps type = inputTypes::q147Current;
    type.excitationSelectors[0] = 1;
    return type;
}();

inline constexpr tKFPXScaledRange q158Ranges[] = {plusMinus(16, rangeUnit::volts), plusMinus(5, rangeUnit::volts),
                                                  plusMinus(0.065, rangeUnit::volts), plusMinus(0.022, voltsPerVolt),
                                                  plusMinus(0.02, amperes)};

constexpr tRuleDrafts writeQ158Rules()
{
    using namespace accessory;
    const auto voltage = std::span(q158Ranges).first(3);
    const tKFPXScaledRange& bridge = q158Ranges[3];
    const tKFPXScaledRange& current = q158Ranges[4];

    // A sensor that is fed with 12 V answers in volts, any other excited one in volts per volt.
    tRuleDrafts rules;
    reserveForUsages(rules, {&bridge, 1}, usageTypeLists::dynamicUniversal, usageTypeLists::bridge);
    reserveForUsages(rules, voltage, usageTypeLists::bridge, {usagePosition::voltageWithExcitation});
    rules.append({.kind = tRuleKind::removeForExcitation, .range = &bridge, .excitation = excitations::volts(12)});

    // Only one accessory has a shunt.
    for (const uint32_t withShunt : {q229L, q229D, q229F})
        for (const tKFPXScaledRange& range : voltage) rules.append({tRuleKind::removeForAccessory, &range, withShunt});
    for (const uint32_t other :
         {0u, q228L, q228D, q228F, q230L, q230D, q230F, q231L, q231D, q231F, q232L, q232D, q232F, q233L, q233D, q233F})
        rules.append({tRuleKind::removeForAccessory, &current, other});
    return rules;
}

inline constexpr const auto& q158RangeRules = ruleTable<writeQ158Rules>;

inline constexpr tKFPXScaledRange q159Ranges[] = {
    plusMinus(60, rangeUnit::volts), plusMinus(15, rangeUnit::volts),    plusMinus(4, rangeUnit::volts),
    plusMinus(1, rangeUnit::volts),  plusMinus(0.125, rangeUnit::volts), plusMinus(0.025, amperes),
    scaledRange(0, 10500, ohms),     scaledRange(0, 1050, ohms),         scaledRange(0, 5050, ohms),
    scaledRange(0, 505, ohms),       scaledRange(0, 390, ohms),          scaledRange(0, 150, ohms),
    plusMinus(0.5, voltsPerVolt),    plusMinus(0.0625, voltsPerVolt),    plusMinus(0.0078125, voltsPerVolt)};

constexpr tRuleDrafts writeQ159Rules()
{
    using namespace usagePosition;
    tRuleDrafts rules;
    std::span<const tKFPXScaledRange> rest = q159Ranges;
    const auto nextRanges = [&](size_t count, const tUsageTypeList& usages) {
        const auto ranges = rest.first(count);
        rest = rest.subspan(count);
        reserveForUsages(rules, ranges, usageTypeLists::universal, usages);
        return ranges;
    };
    const auto nextBridgeRanges = [&](size_t count, uint32_t configuration) {
        for (const tKFPXScaledRange& range : nextRanges(count, usageTypeLists::bridge))
            for (const uint32_t other : {bridgeCode::full, bridgeCode::half, bridgeCode::quarter})
                if (other != configuration) rules.append({tRuleKind::removeForBridgeConfiguration, &range, other});
    };
    nextRanges(4, {voltage, builtInSensor});
    nextRanges(1, {voltage, builtInSensor, thermocouple});
    nextRanges(1, {current});
    nextRanges(2, {resistance});
    nextRanges(2, {rtd});
    nextBridgeRanges(2, bridgeCode::quarter);
    nextBridgeRanges(1, bridgeCode::half);
    nextBridgeRanges(2, bridgeCode::full);
    return rules;
}

inline constexpr const auto& q159RangeRules = ruleTable<writeQ159Rules>;

// Calibration constants: the weight of one code and the span of the range each get nine digits, and a converter may
// be off by a twentieth.

using nKVMRXLP100::tCalRanges;

// How an EEPROM stores a constant.
inline constexpr uint32_t signedWord = 4;
inline constexpr uint32_t unsignedWord = 7;

// A positive number as nine digits and a power of ten.
struct tNineDigits
{
    double digits;
    int32_t exponent = 0;

    constexpr explicit tNineDigits(double value) : digits(value)
    {
        for (; digits < 1e8; digits *= 10) --exponent;
    }
};

// The sizes of a range's constants: the gain is about the weight of one code, and the offset is a part of the span.
struct tConstantScales
{
    tNineDigits weight;
    tNineDigits span;

    constexpr nKVMRXLP100::tCalLimits limits() const
    {
        return {.offset = {0.05 * span.digits, 0, -0.05 * span.digits},
                .gain = {1.05 * weight.digits, weight.digits, 0.95 * weight.digits}};
    }
};

// Answers the scales of a range with so many bits.
constexpr tConstantScales scalesOf(const tLimits& range, uint32_t resolution)
{
    double weight = range.high - range.low;
    for (uint32_t bit = 0; bit < resolution; ++bit) weight /= 2;
    return {tNineDigits(weight), tNineDigits(range.high - range.low)};
}

// Makes an entry for each range of the module's inputs.
template <const tModuleDraft& m> constexpr auto forEachInputRange(auto entryOf)
{
    std::array<decltype(entryOf(m.ai->ranges[0], scalesOf({0, 1}, 0))), m.ai->ranges.size()> entries{};
    std::ranges::transform(m.ai->ranges, entries.begin(), [&](const tKFPXScaledRange& range) {
        return entryOf(range, scalesOf({valueToDouble(range.low), valueToDouble(range.high)}, m.ai->resolution));
    });
    return entries;
}

constexpr tCalRanges::tInputEntry limitsEntry(const tKFPXScaledRange& range, const tConstantScales& scales)
{
    return {range, scales.limits()};
}

constexpr tCalRanges::tScalingEntry scalingEntry(const tKFPXScaledRange& range, const tConstantScales& scales)
{
    return {.range = range, .offsetExponent = scales.span.exponent, .gainExponent = scales.weight.exponent};
}

template <const tModuleDraft& m> constexpr auto inputLimits = forEachInputRange<m>(limitsEntry);
template <const tModuleDraft& m> constexpr auto inputScalings = forEachInputRange<m>(scalingEntry);
template <const tModuleDraft& m> constexpr tCalRanges inputCalibration{inputLimits<m>, inputScalings<m>};

inline constexpr tInputConstantsFormat inputFormat{unsignedWord, signedWord};

// Answers the number by which calibration knows the range of an output.
constexpr int32_t outputMode(const tModuleAOCaps& ao)
{
    constexpr int32_t tenVolts = 0, twentyMilliamperes = 12, threeVoltsRMS = 13;
    return ao.currentOutput ? twentyMilliamperes : ao.outputLimits.high == 10 ? tenVolts : threeVoltsRMS;
}

template <const tModuleDraft& m>
constexpr tCalRanges::tOutputEntry outputLimits[] = {
    {outputMode(*m.ao), scalesOf(m.ao->outputLimits, m.ao->resolution).limits()}};
template <const tModuleDraft& m> constexpr tCalRanges outputCalibration{.outputLimits = outputLimits<m>};

constexpr tOutputConstantsFormat outputFormat(const tModuleAOCaps& ao)
{
    const tConstantScales scales = scalesOf(ao.outputLimits, ao.resolution);
    return {scales.weight.exponent, scales.span.exponent, 0, unsignedWord, signedWord};
}

}
