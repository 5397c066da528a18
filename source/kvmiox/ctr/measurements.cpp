// The measurements of one signal: its edges, its frequency or period, its duty cycle, the width of its pulses. The
// counter counts ticks of a fixed timebase between the signal's edges, and the expressions make times and frequencies
// of them.
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/ctr/tKMODCounterBaseMeasurementExpert.h"
#include "numbers/values.h"

using namespace attributes;
using namespace nKVEXS200;
using tCaps = nKVMRX100::tModuleCounterCaps;

namespace nKVMEX100
{
namespace
{

using enum tCounterInputRole;

// clang-format off
constexpr tCounterInputRow countInput{primary, &tCaps::primary, countInputTerminal, countInputTerminalConfiguration,
    countInputLogicLevel, countInputFilterEnable, countInputFilterMinimumPulseWidth, countInputActiveEdge,
    countInputFirstThreshold, countInputSecondThreshold};
// The 0 stands where the other rows of this table name an active edge or, for the pause, a level:
// the direction input has no such attribute.
constexpr tCounterInputRow directionInput{second, &tCaps::third, countDirectionTerminal,
    countDirectionTerminalConfiguration, countDirectionLogicLevel, countDirectionFilterEnable,
    countDirectionFilterMinimumPulseWidth, 0, countDirectionFirstThreshold, countDirectionSecondThreshold};
constexpr tCounterInputRow pauseInput{third, &tCaps::pause, countPauseTerminal, countPauseTerminalConfiguration,
    countPauseLogicLevel, countPauseFilterEnable, countPauseFilterMinimumPulseWidth, countPauseLevel,
    countPauseFirstThreshold, countPauseSecondThreshold};
// The reset has a role of its own but the capability second, while the direction has the role
// second and the capability third. Neither column can be derived from the other.
constexpr tCounterInputRow resetInput{reset, &tCaps::second, countResetTerminal, countResetTerminalConfiguration,
    countResetLogicLevel, countResetFilterEnable, countResetFilterMinimumPulseWidth, countResetActiveEdge,
    countResetFirstThreshold, countResetSecondThreshold};
constexpr tCounterInputRow frequencyInput{primary, &tCaps::primary, frequencyTerminal, frequencyTerminalConfiguration,
    frequencyLogicLevel, frequencyFilterEnable, frequencyFilterMinimumPulseWidth, frequencyActiveEdge,
    frequencyFirstThreshold, frequencySecondThreshold};
constexpr tCounterInputRow periodInput{primary, &tCaps::primary, periodTerminal, periodTerminalConfiguration,
    periodLogicLevel, periodFilterEnable, periodFilterMinimumPulseWidth, periodActiveEdge, periodFirstThreshold,
    periodSecondThreshold};
// This row and the next name no thresholds, in keeping with the attribute lists of their experts,
// which have none either.
constexpr tCounterInputRow dutyCycleInput{primary, &tCaps::primary, dutyCycleTerminal, dutyCycleTerminalConfiguration,
    dutyCycleLogicLevel, dutyCycleFilterEnable, dutyCycleFilterMinimumPulseWidth, dutyCycleActiveEdge};
constexpr tCounterInputRow pulseWidthInput{primary, &tCaps::primary, pulseWidthTerminal,
    pulseWidthTerminalConfiguration, pulseWidthLogicLevel, pulseWidthFilterEnable, pulseWidthFilterMinimumPulseWidth,
    pulseWidthActiveEdge};
// clang-format on

// Counts the edges of a signal. Three further inputs can say in which direction to count, when to pause, and when to go
// back to a given count.
class tKMODEventCountingExpert final : public tKMODCounterBaseMeasurementExpert
{
    // Each of the four inputs has a threshold that is checked anew at every request for it. When
    // the check fails the caller gets null, and the attribute map isn't asked.
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override
    {
        for (const tCounterInputAttributes* input : {&_count, &_direction, &_pause, &_reset})
            if (id == input->threshold.getID() && !_checkOwnThreshold(id, status)) return nullptr;
        return _attributes.getAttributePtr(id, status);
    }

    // Of the four inputs, the counted signal is the one that stands for the input terminal of the
    // measurement.
    tTextAttribute* getInputTerminalAttributePtr() override { return &_count.terminal; }

    void _setUpAttributes(tStatus2& status) override
    {
        _install(hashes::tKMODEventCountingExpertAttributeHash{}, tableColumn::countEdges,
                 {&_count, &_direction, &_pause, &_reset},
                 listOf(&_way, &_initialCount, &_pauseEnable, &_resetEnable, &_resetValue), status);
    }

    void _fillCounterSettings(tCounterSettingsBlock& block, const tCounterClock&, tStatus2& status) override
    {
        constexpr char sourceFile[] = "source\\kvmiox\\ctr\\tKMODEventCountingExpert";
        nKVMRX100::tCounterConfiguration& words = block.words;
        words.mode = counterMode::countEdges;
        // Two flags cover three directions: up sets the first, the direction input sets the
        // second, and counting down leaves both false.
        words.countsUp = _way.getValue(status) == values::countDirection::up;
        words.externalDirection = _way.getValue(status) == values::countDirection::byDirectionInput;
        words.resetEnabled = _resetEnable.getValue(status);
        words.pauseEnabled = _pauseEnable.getValue(status);
        words.initialCount = _initialCount.getValue(status);

        _count.fill(block, *_context, status);
        // Inputs that aren't in use are left out of the block, whatever the user has set for them.
        // Without a reset, resetCount also keeps the value that the block came with.
        if (words.externalDirection) _direction.fill(block, *_context, status);
        if (words.resetEnabled)
        {
            _reset.fill(block, *_context, status);
            words.resetInput.resetCount = _resetValue.getValue(status);
        }
        if (words.pauseEnabled) _pause.fill(block, *_context, status);
        // Each further input is compared with the counted signal only, not with the other further
        // ones.
        _refuseSameLine(block, second, primary, sourceFile, 241, status);
        _refuseSameLine(block, reset, primary, sourceFile, 251, status);
        _refuseSameLine(block, third, primary, sourceFile, 260, status);
    }

    const iInputExpression& getScaledInputExpression(const tInputDataSpecification& sample) override
    {
        // There is no unit and no slope: the word itself is the result, read as unsigned. A word
        // of 0xFFFFFFFF is thus 4294967295, not -1.
        return _firstWord = wordOf(sample, 0);
    }

    tCounterInputAttributes _count{countInput}, _direction{directionInput}, _pause{pauseInput}, _reset{resetInput};
    tEnumAttribute _way{countDirection};
    tU32Attribute _initialCount{initialCount}, _pauseEnable{countPauseEnable}, _resetEnable{countResetEnable},
        _resetValue{countResetValue};
};

// Measures frequency or period. It has the attributes of both, because users may set either, but heeds only those of
// its own measurement. A sample is a number of timebase ticks, followed by the number of periods in that time.
class tKMODFrequencyMeasurementExpert final : public tKMODCounterBaseMeasurementExpert
{
public:
    // The set in use is bound once, here, and later the address of _own tells frequency from
    // period. As the reference points into this same object, a copied expert would go on using the
    // set of the original.
    explicit tKMODFrequencyMeasurementExpert(bool isPeriod) : _own(isPeriod ? _period : _frequency) {}

private:
    struct tSet
    {
        tCounterInputAttributes input;
        tEnumAttribute units, method;
        tAveraging averaging;
    };

    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) override
    {
        // A request for either first threshold is checked against the input in use, so asking a
        // period measurement for the frequency's threshold tests the period's. The attribute
        // returned is still the one that was asked for.
        const bool isThreshold = id == frequencyFirstThreshold || id == periodFirstThreshold;
        if (isThreshold && !_checkOwnThreshold(_own.input.threshold.getID(), status)) return nullptr;
        return _attributes.getAttributePtr(id, status);
    }

    tTextAttribute* getInputTerminalAttributePtr() override { return &_own.input.terminal; }

    // Once both sets are installed, the terminal of the idle one is emptied: for a period
    // measurement that is the frequency's, and the other way round.
    void _setUpAttributes(tStatus2& status) override
    {
        _install(hashes::tKMODFrequencyMeasurementExpertAttributeHash{}, tableColumn::frequency,
                 {&_frequency.input, &_period.input},
                 listOf(&_frequency.units, &_frequency.method, &_frequency.averaging.divisor,
                        &_frequency.averaging.time, &_period.units, &_period.method, &_period.averaging.divisor,
                        &_period.averaging.time),
                 status);
        (&_own == &_period ? _frequency : _period).input.terminal.setAllValues({}, status);
    }

    void _fillCounterSettings(tCounterSettingsBlock& block, const tCounterClock& clock, tStatus2& status) override
    {
        block.words.mode = &_own == &_period ? counterMode::period : counterMode::frequency;
        _own.input.fill(block, *_context, status);
        // The limits are taken in the unit of the set in use, and averaging and time-out both
        // start from them. The unit, method and averaging of the idle set play no part.
        const tLimits limits = _limitsIn(_own.units.getValue(status), status);
        _fillAveraging(block.words, _own.averaging, limits, clock, status);
        _fillTimeout(block.words, &_own.averaging, limits, clock, status);
    }

    const iInputExpression& getScaledInputExpression(const tInputDataSpecification& sample) override
    {
        const int32_t units = _own.units.currentValue;
        // The kind is tested along with the unit because the two unit attributes draw on different
        // lists of values, so a number from one must not be compared with the other list.
        const bool isInHertz = &_own == &_frequency && units == values::frequencyUnits::hertz;
        _firstWord = wordOf(sample, 0);
        _secondWord = wordOf(sample, 1);
        // Hertz needs periods over ticks, everything else ticks over periods. With 1000 periods in
        // 50000 ticks at 10,000,000 ticks a second, the quotient for hertz is 0.02 and the result
        // 200000.
        _quotient.numerator = isInHertz ? &_secondWord : &_firstWord;
        _quotient.denominator = isInHertz ? &_firstWord : &_secondWord;
        _scaled.input = &_quotient;
        // Taken as a period, that same sample is 50 ticks: 0.000005 when the unit is seconds, or
        // plainly 50 with the slope of 1. The slope is worked out at each call, so it doesn't
        // depend on the settings having been filled.
        _scaled.slope = isInHertz                             ? _caps().timebaseRate
                        : units == values::timeUnits::seconds ? 1 / _caps().timebaseRate
                                                              : 1;
        return _scaled;
    }

    tSet _frequency{tCounterInputAttributes(frequencyInput),
                    tEnumAttribute(frequencyUnits),
                    tEnumAttribute(frequencyMethod),
                    {tU32Attribute(frequencyDivisor), tDoubleAttribute(frequencyMeasurementTime)}};
    tSet _period{tCounterInputAttributes(periodInput),
                 tEnumAttribute(periodUnits),
                 tEnumAttribute(periodMethod),
                 {tU32Attribute(periodDivisor), tDoubleAttribute(periodMeasurementTime)}};
    // Members are initialized in the order of their declaration, so standing last means that both
    // sets exist when this is bound.
    tSet& _own;
};

// Measures the share of a period from the active edge to the other one. A sample is the ticks of that part, followed by
// those of the rest of the period.
class tKMODDutyCycleMeasurementExpert final : public tKMODCounterBaseMeasurementExpert
{
    void _setUpAttributes(tStatus2& status) override
    {
        // The list of further attributes is empty: a share has no unit to choose.
        _install(hashes::tKMODDutyCycleMeasurementExpertAttributeHash{}, tableColumn::dutyCycle, {&_input}, {}, status);
    }

    void _fillCounterSettings(tCounterSettingsBlock& block, const tCounterClock& clock, tStatus2& status) override
    {
        block.words.mode = counterMode::dutyCycle;
        _input.fill(block, *_context, status);
        // The null says that there is no averaging. With no unit attribute to ask, the limits are
        // taken in hertz: they bound the frequency of the signal, not the share that is measured.
        _fillTimeout(block.words, nullptr, _limitsIn(values::frequencyUnits::hertz, status), clock, status);
    }

    const iInputExpression& getScaledInputExpression(const tInputDataSpecification& sample) override
    {
        _firstWord = wordOf(sample, 0);
        _secondWord = wordOf(sample, 1);
        // The first word serves twice, as the numerator and as one part of the sum that it is
        // divided by. With 300 and 700 ticks the result is 300 / 1000 = 0.3. The timebase cancels
        // out, so no slope is needed.
        _quotient.numerator = _period.left = &_firstWord;
        _period.right = &_secondWord;
        _quotient.denominator = &_period;
        return _quotient;
    }

    tCounterInputAttributes _input{dutyCycleInput};
    tInputCounterAddExpression _period;
};

// Measures the time from the active edge to the other one. A sample has its ticks in the first word.
class tKMODPulseWidthMeasurementExpert final : public tKMODCounterBaseMeasurementExpert
{
    void _setUpAttributes(tStatus2& status) override
    {
        _install(hashes::tKMODPulseWidthMeasurementExpertAttributeHash{}, tableColumn::pulseWidth, {&_input},
                 listOf(&_units), status);
    }

    void _fillCounterSettings(tCounterSettingsBlock& block, const tCounterClock& clock, tStatus2& status) override
    {
        block.words.mode = counterMode::pulseWidth;
        _input.fill(block, *_context, status);
        // The time-out follows the limits in the user's own unit, so the unit has to be read
        // before it. As with the duty cycle, there is no averaging to pass on.
        _fillTimeout(block.words, nullptr, _limitsIn(_units.getValue(status), status), clock, status);
    }

    const iInputExpression& getScaledInputExpression(const tInputDataSpecification& sample) override
    {
        _firstWord = wordOf(sample, 0);
        _scaled.input = &_firstWord;
        // At 10,000,000 ticks a second, 2500 ticks are 0.00025 seconds; with another unit the
        // slope is 1 and the user gets 2500. It has to be set on both branches, since the member
        // keeps its value from one call to the next.
        _scaled.slope = _units.currentValue == values::timeUnits::seconds ? 1 / _caps().timebaseRate : 1;
        return _scaled;
    }

    tCounterInputAttributes _input{pulseWidthInput};
    tEnumAttribute _units{pulseWidthUnits};
};

}

// Answers null, and adds nothing to the status, for a usage that isn't listed, so the caller must
// test the pointer as well as the status.
std::unique_ptr<tKMODCounterBaseMeasurementExpert> newSingleInputMeasurement(int32_t usage, tStatus2& status)
{
    namespace kind = values::usageTypeCI;
    switch (usage)
    {
    case kind::countEdges: return takeNew(new tKMODEventCountingExpert, status);
    case kind::frequency:
    // Both usages share one class, and the flag settles which of its two sets of attributes the
    // expert heeds for the rest of its life.
    case kind::period: return takeNew(new tKMODFrequencyMeasurementExpert(usage == kind::period), status);
    case kind::dutyCycle: return takeNew(new tKMODDutyCycleMeasurementExpert, status);
    case kind::pulseWidth: return takeNew(new tKMODPulseWidthMeasurementExpert, status);
    default: return nullptr;
    }
}

}
