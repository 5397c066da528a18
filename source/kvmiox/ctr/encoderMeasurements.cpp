// The measurements of an encoder's two signals: its position and its velocity. An encoder gives *pulses*, so many for
// each turn or distance, and by its decoding type the counter makes one, two or four *counts* of each. Angles come out
// in degrees and velocities in turns a minute, whatever the unit: other units are a matter of the framework's scales.
#include "kvkiwano/codeOf.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/ctr/tKMODCounterBaseMeasurementExpert.h"
#include "numbers/values.h"

#include <cmath>
#include <numbers>

using namespace attributes;
using namespace nKVEXS200;
using nKVMRX100::tCounterConfiguration;
using tCaps = nKVMRX100::tModuleCounterCaps;

namespace nKVMEX100
{
namespace
{

using enum tCounterInputRole;

// clang-format off
constexpr tCounterInputRow positionA{primary, &tCaps::primary, positionATerminal, positionATerminalConfiguration,
    positionALogicLevel, positionAFilterEnable, positionAFilterMinimumPulseWidth};
// Roles and capabilities don't run in step: this row has the role third with the capability
// second, the index the role second with the capability third. The checks for shared lines further
// down go by the roles.
constexpr tCounterInputRow positionB{third, &tCaps::second, positionBTerminal, positionBTerminalConfiguration,
    positionBLogicLevel, positionBFilterEnable, positionBFilterMinimumPulseWidth};
constexpr tCounterInputRow positionIndex{second, &tCaps::third, positionIndexTerminal,
    positionIndexTerminalConfiguration, positionIndexLogicLevel, positionIndexFilterEnable,
    positionIndexFilterMinimumPulseWidth};
constexpr tCounterInputRow velocityA{primary, &tCaps::primary, velocityATerminal, velocityATerminalConfiguration,
    velocityALogicLevel, velocityAFilterEnable, velocityAFilterMinimumPulseWidth};
constexpr tCounterInputRow velocityB{third, &tCaps::second, velocityBTerminal, velocityBTerminalConfiguration,
    velocityBLogicLevel, velocityBFilterEnable, velocityBFilterMinimumPulseWidth};
// clang-format on

// Writes how the counter is to decode the signals, and answers the number of counts for each pulse.
uint32_t fillDecoding(tCounterConfiguration& words, int32_t type, int32_t inQuadrature, int32_t twoPulse)
{
    using namespace values;
    words.mode = type == encoderType::twoPulse ? twoPulse : inQuadrature;
    // Two-pulse encoders, like all types but x4 and x2, get code 0 and so one count for each
    // pulse. The code is a power of two: x4 gives 2, and 1 << 2 is 4 counts.
    words.decoding = type == encoderType::x4 ? 2 : type == encoderType::x2 ? 1 : 0;
    return 1u << words.decoding;
}

// A sample is the count, in the first of its two words.
class tKMODPositionMeasurementExpert final : public tKMODCounterBaseMeasurementExpert
{
public:
    explicit tKMODPositionMeasurementExpert(bool isAngular) : _isAngular(isAngular) {}

private:
    static constexpr char sourceFile[] = "source\\kvmiox\\ctr\\tKMODPositionMeasurementExpert";

    // Which unit matters depends on what is measured; the other unit attribute is installed too
    // but has no say. Settings and expression both ask here, so they agree as long as the unit
    // doesn't change in between.
    bool isInCounts() const
    {
        return (_isAngular ? _angleUnits : _lengthUnits).currentValue == values::positionUnits::ticks;
    }

    void _setUpAttributes(tStatus2& status) override
    {
        _install(hashes::tKMODPositionMeasurementExpertAttributeHash{}, tableColumn::position, {&_a, &_b, &_index},
                 listOf(&_type, &_indexEnable, &_indexValue, &_indexPhase, &_angleUnits, &_initialAngle,
                        &_pulsesPerRevolution, &_lengthUnits, &_initialPosition, &_distancePerPulse),
                 status);
    }

    // Besides the block, this sets the slope that getScaledInputExpression leaves untouched, so it
    // has to run before the expression is used.
    void _fillCounterSettings(tCounterSettingsBlock& block, const tCounterClock&, tStatus2& status) override
    {
        using namespace values::encoderZIndexPhase;
        constexpr std::pair<int32_t, int32_t> phases[] = {{indexPhase3, 3}, {indexPhase2, 2}, {indexPhase1, 1}};
        tCounterConfiguration& words = block.words;
        const uint32_t countsPerPulse =
            fillDecoding(words, _type.getValue(status), counterMode::position, counterMode::positionTwoPulse);
        words.indexEnabled = _indexEnable.getValue(status);
        words.indexPhase = codeOf(phases, _indexPhase.getValue(status), 0);
        _a.fill(block, *_context, status);
        _b.fill(block, *_context, status);
        // The index input is written only when it is in use; its phase and its reset count go into
        // the block either way.
        if (words.indexEnabled) _index.fill(block, *_context, status);
        _refuseSameLine(block, primary, third, sourceFile, 218, status);
        _refuseSameLine(block, primary, second, sourceFile, 230, status);
        _refuseSameLine(block, third, second, sourceFile, 238, status);

        // The degrees or the length of one pulse, or 1 when the unit is counts. With 1000 pulses a
        // turn it is 0.36 degrees; an initial angle of 90 is then 250 pulses, which at x4 makes
        // 1000 counts.
        const double perPulse = isInCounts() ? 1
                                : _isAngular ? 360.0 / _pulsesPerRevolution.getValue(status)
                                             : _distancePerPulse.getValue(status);
        // Negative positions rely on wrapping at 32 bits: -250 pulses times 4 ends as the bit
        // pattern of -1000, which the expression reads back as a signed word.
        words.initialCount =
            countsPerPulse * coerceToPulses(_isAngular ? _initialAngle : _initialPosition, perPulse, status);
        words.resetInput.resetCount = countsPerPulse * coerceToPulses(_indexValue, perPulse, status);
        // One count is only a part of a pulse: 0.36 degrees at x4 gives a slope of 0.09. When the
        // unit is counts the slope goes unused, as the word is then returned unscaled.
        _scaled.slope = perPulse / countsPerPulse;
    }

    // The counter can only be set to whole pulses. The attribute gets the position that they stand for.
    uint32_t coerceToPulses(tDoubleAttribute& position, double perPulse, tStatus2& status)
    {
        const double wanted = position.userDesiredValue;
        // In counts the wanted number is cut towards zero, 2.7 to 2; otherwise it is first divided
        // into pulses. An empty result leads to the out-of-range error below.
        const std::optional<int64_t> pulses = roundToWord(isInCounts() ? std::trunc(wanted) : wanted / perPulse);
        if (pulses)
        {
            // At 0.36 degrees a pulse, a wish for 100 degrees is 277.8 pulses, which becomes 278,
            // and the attribute then shows 100.08.
            position.setValueIfChanged(static_cast<double>(*pulses) * perPulse, status);
            return static_cast<uint32_t>(*pulses);
        }
        auto error = report(status, statuses::valueOutOfRange, sourceFile, 269);
        // The error names the attribute behind perPulse only where it took part in the division;
        // in counts there is none.
        if (!isInCounts() && _isAngular)
            error.attributeWithValue(positionPulsesPerRevolution, _pulsesPerRevolution.currentValue);
        if (!isInCounts() && !_isAngular) error.attributeWithValue(positionDistancePerPulse, perPulse);
        error.attributeWithValue(position.getID(), wanted);
        return 0;
    }

    const iInputExpression& getScaledInputExpression(const tInputDataSpecification& sample) override
    {
        // The caller gets a reference, so the word is kept in a member that outlives the call.
        // Counts are read unsigned; for the other units the word is signed, so that positions
        // below zero come out negative.
        if (isInCounts()) return _firstWord = wordOf(sample, 0);
        _firstWord = wordOf(sample, 0, rawSampleFormat::signed32);
        _scaled.input = &_firstWord;
        return _scaled;
    }

    const bool _isAngular;
    tCounterInputAttributes _a{positionA}, _b{positionB}, _index{positionIndex};
    tEnumAttribute _type{positionEncoderType}, _indexPhase{positionIndexPhase}, _angleUnits{angleUnits},
        _lengthUnits{lengthUnits};
    tU32Attribute _indexEnable{positionIndexEnable}, _pulsesPerRevolution{positionPulsesPerRevolution};
    tDoubleAttribute _indexValue{positionIndexValue}, _initialAngle{initialAngle}, _initialPosition{initialPosition},
        _distancePerPulse{positionDistancePerPulse};
};

// A sample is a number of timebase ticks, followed by the counts in that time, which are negative for one direction.
class tKMODVelocityMeasurementExpert final : public tKMODCounterBaseMeasurementExpert
{
public:
    explicit tKMODVelocityMeasurementExpert(bool isAngular) : _isAngular(isAngular) {}

private:
    void _setUpAttributes(tStatus2& status) override
    {
        _install(hashes::tKMODVelocityMeasurementExpertAttributeHash{}, tableColumn::velocity, {&_a, &_b},
                 listOf(&_type, &_averaging.divisor, &_averaging.time, &_angularUnits, &_pulsesPerRevolution,
                        &_linearUnits, &_distancePerPulse),
                 status);
    }

    // The user gives the limits as velocities, but time-out and averaging depend on the pulses in each second.
    tLimits limitsInPulses(tStatus2& status)
    {
        using namespace values::angularVelocityUnits;
        constexpr std::pair<int32_t, double> oneTurnEachSecond[] = {
            {revolutionsPerMinute, 60}, {radiansPerSecond, 2 * std::numbers::pi}, {degreesPerSecond, 360}};
        // An angular limit of 1200 turns a minute with 500 pulses a turn is 1200 * 500 / 60 =
        // 10000 pulses a second. A linear limit is divided by the distance of a pulse if its unit
        // is a length, and else passes unchanged.
        const auto inPulses = [&](double limit) {
            if (_isAngular)
                return limit * _pulsesPerRevolution.userDesiredValue /
                       codeOf(oneTurnEachSecond, _angularUnits.currentValue, 1);
            const bool isInLengths = _linearUnits.currentValue == values::linearVelocityUnits::lengthPerSecond1 ||
                                     _linearUnits.currentValue == values::linearVelocityUnits::lengthPerSecond2;
            return isInLengths ? limit / _distancePerPulse.userDesiredValue : limit;
        };
        return {inPulses(_channel->lowerLimit.getValue(status)), inPulses(_channel->upperLimit.getValue(status))};
    }

    void _fillCounterSettings(tCounterSettingsBlock& block, const tCounterClock& clock, tStatus2& status) override
    {
        const uint32_t countsPerPulse =
            fillDecoding(block.words, _type.getValue(status), counterMode::velocity, counterMode::velocityTwoPulse);
        _a.fill(block, *_context, status);
        _b.fill(block, *_context, status);
        _refuseSameLine(block, primary, third, "source\\kvmiox\\ctr\\tKMODVelocityMeasurementExpert", 200, status);

        const tLimits limits = limitsInPulses(status);
        _fillAveraging(block.words, _averaging, limits, clock, status);
        _fillTimeout(block.words, &_averaging, limits, clock, status);
        const double perPulse =
            _isAngular ? 60.0 / _pulsesPerRevolution.getValue(status) : _distancePerPulse.getValue(status);
        // The quotient is counts for each tick, and the timebase rate makes it counts a second.
        // With 500 pulses a turn, x4 and 10,000,000 ticks a second the slope is 300000, so 200
        // counts in 100000 ticks give 600 turns a minute.
        _scaled.slope = _caps().timebaseRate * (perPulse / countsPerPulse);
    }

    const iInputExpression& getScaledInputExpression(const tInputDataSpecification& sample) override
    {
        // Time comes first in the sample but is the divisor, so the words change places below.
        // Only the counts are read as signed, because they carry the direction.
        _firstWord = wordOf(sample, 0);
        _secondWord = wordOf(sample, 1, rawSampleFormat::signed32);
        _quotient.numerator = &_secondWord;
        _quotient.denominator = &_firstWord;
        // The expressions point to one another within this object, so a further call rewrites what
        // an earlier one returned.
        _scaled.input = &_quotient;
        return _scaled;
    }

    const bool _isAngular;
    tCounterInputAttributes _a{velocityA}, _b{velocityB};
    tAveraging _averaging{tU32Attribute(velocityDivisor), tDoubleAttribute(velocityMeasurementTime)};
    tEnumAttribute _type{velocityEncoderType}, _angularUnits{angularVelocityUnits}, _linearUnits{linearVelocityUnits};
    tU32Attribute _pulsesPerRevolution{velocityPulsesPerRevolution};
    tDoubleAttribute _distancePerPulse{velocityDistancePerPulse};
};

}

// Answers null, and adds nothing to the status, for a usage that isn't an encoder's. Each class
// serves an angular and a linear usage, told apart by the flag.
std::unique_ptr<tKMODCounterBaseMeasurementExpert> newEncoderMeasurement(int32_t usage, tStatus2& status)
{
    namespace kind = values::usageTypeCI;
    if (usage == kind::angularPosition || usage == kind::linearPosition)
        return takeNew(new tKMODPositionMeasurementExpert(usage == kind::angularPosition), status);
    if (usage == kind::angularVelocity || usage == kind::linearVelocity)
        return takeNew(new tKMODVelocityMeasurementExpert(usage == kind::angularVelocity), status);
    return nullptr;
}

}
