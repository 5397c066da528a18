/*
 * Holds what the kinds of counter measurement have in common, from their creation to the masking
 * of their samples. In create, the matching kind is found and tied to its context and channel, and
 * then sets up its attributes, for which it calls _install. Later compile lets the kind fill the
 * block and checks the channel's limits. For that filling the kinds have helpers here, which
 * convert limits to frequencies and derive averaging and time-out from them, and write the values
 * that result back to the attributes.
 */
#include "kvmiox/ctr/tKMODCounterBaseMeasurementExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/values.h"

using nKVMRX100::tCounterConfiguration;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ctr\\tKMODCounterBaseMeasurementExpert";

// Answers a time in whole ticks, rounded up: the user's if there is one, or else the other. The attribute then tells
// what the ticks stand for.
uint32_t coerceToTicks(tDoubleAttribute& seconds, double otherwise, double timebaseRate, tStatus2& status)
{
    // At 80 MHz, 1.01 microseconds is 80.8 ticks, which becomes 81, and the attribute then reads
    // 1.0125 microseconds.
    const uint32_t ticks = ceilToInteger(timebaseRate * (seconds.isSetByUser() ? seconds.userDesiredValue : otherwise));
    seconds.setValueIfChanged(ticks / timebaseRate, status);
    return ticks;
}

}

std::unique_ptr<tKMODCounterBaseMeasurementExpert> tKMODCounterBaseMeasurementExpert::create(
    int32_t usage, const tExpertContext& context, uint32_t counter, tCounterChannelAttributes& channel,
    tStatus2& status)
{
    if (status.isError()) return nullptr;
    std::unique_ptr<tKMODCounterBaseMeasurementExpert> expert = newSingleInputMeasurement(usage, status);
    // Null without an error means that the usage type belongs to the other file, while null with
    // an error means that memory ran out, and then there is no point in trying on. If both answer
    // null without an error, no kind serves the type.
    if (!expert && !status.isError()) expert = newEncoderMeasurement(usage, status);
    if (!expert) report(status, statuses::internalFault);
    if (status.isError()) return nullptr;
    // These have to be set before _setUpAttributes, because _install reads the context and the
    // counter. That is also why the set-up isn't done in a constructor, where the call wouldn't
    // reach the derived class.
    expert->_context = &context;
    expert->_channel = &channel;
    expert->_counter = counter;
    expert->_setUpAttributes(status);
    return status.isError() ? nullptr : std::move(expert);
}

void tKMODCounterBaseMeasurementExpert::_install(tAttributeHash hash, uint32_t column,
                                                 std::initializer_list<tCounterInputAttributes*> inputs,
                                                 tAttributeList others, tStatus2& status)
{
    _attributes.initialize(_context->task, hash, status);
    for (tCounterInputAttributes* input : inputs) input->addTo(_attributes, status);
    _attributes.addAttributes(others, status);
    // The installer works on the map, so all attributes have to be in it by now. The default
    // terminals depend on the counter and are written last, so they stand whatever the sheet says.
    runProductInstaller(column, *_context->product, _attributes, status);
    for (tCounterInputAttributes* input : inputs) input->setDefaultTerminal(*_context, _counter, status);
}

const nKVMRX100::tModuleCounterCaps& tKMODCounterBaseMeasurementExpert::_caps() const
{
    return *_context->product->counterCaps.module;
}

bool tKMODCounterBaseMeasurementExpert::_checkOwnThreshold(uint32_t id, tStatus2& status) const
{
    if (!_caps().thresholdPerInput)
        report(status, statuses::attributeNotSupported, sourceFile, 408)
            .attribute(reportItem::unsupportedAttributeID, id)
            .attribute(reportItem::attributeToUseInstead, attributes::sharedThreshold);
    // An error from an earlier step also makes this false, even if the module has a threshold for
    // each input.
    return !status.isError();
}

void tKMODCounterBaseMeasurementExpert::compile(tCounterSettingsBlock& block, const tCounterClock& clock,
                                                tStatus2& status)
{
    if (status.isError()) return;
    _fillCounterSettings(block, clock, status);
    const double low = _channel->lowerLimit.getValue(status), high = _channel->upperLimit.getValue(status);
    // Equal limits pass, and so do two that are both still 0. They are compared in the user's own
    // unit, before any conversion to frequencies.
    if (high < low)
        report(status, statuses::minimumNotBelowMaximum, sourceFile, 390)
            .attributeWithValue(_channel->lowerLimit.getID(), low)
            .attributeWithValue(_channel->upperLimit.getID(), high);
}

void tKMODCounterBaseMeasurementExpert::_refuseSameLine(const tCounterSettingsBlock& block, tCounterInputRole first,
                                                        tCounterInputRole second, const char* file, uint32_t line,
                                                        tStatus2& status) const
{
    const tLineUse &one = block.uses[static_cast<size_t>(first)], &other = block.uses[static_cast<size_t>(second)];
    // Call this after both inputs have been filled. Before that their entries in uses are empty,
    // and nothing is refused.
    if (!one.input || !other.input || one.settings.pfiLine != other.settings.pfiLine) return;
    report(status, statuses::conflictingSettings, file, line)
        .conflictingAttribute(one.input->terminal.getID(), one.input->terminal.currentValue)
        .conflictingAttribute(other.input->terminal.getID(), other.input->terminal.currentValue);
}

auto tKMODCounterBaseMeasurementExpert::_limitsIn(int32_t unit, tStatus2& status) const -> tLimits
{
    const double low = _channel->lowerLimit.getValue(status), high = _channel->upperLimit.getValue(status);
    // Limits that the user has left at 0 say nothing. Taken as times, they would make every signal too slow.
    if (high == 0) return {low, high};
    // The longest time belongs to the slowest signal, so the limits change places: 0.001 to 0.1
    // seconds becomes 10 to 1000 events each second. A lower limit of 0 gives an infinite highest
    // frequency.
    if (unit == values::timeUnits::seconds) return {1 / high, 1 / low};
    if (unit == values::timeUnits::ticks) return {_caps().timebaseRate / high, _caps().timebaseRate / low};
    return {low, high};
}

// The number of periods is chosen so that at the highest frequency a measurement takes a tenth of the time between two
// samples. At low frequencies it ends after two thirds of that time, however many periods have passed. Without a clock
// there is no such time: then it counts as a thousandth of a second, and a measurement may last one period of the
// slowest signal.
void tKMODCounterBaseMeasurementExpert::_fillAveraging(tCounterConfiguration& words, tAveraging& averaging,
                                                       tLimits limits, const tCounterClock& clock,
                                                       tStatus2& status) const
{
    constexpr double readsPerSecondOnDemand = 1000;
    // With signals up to 50 kHz and a clock of 100 Hz this is 50000 * 0.1 / 100 = 50 periods. A
    // fast clock or a slow signal would give less than one, hence the lower bound.
    const double periods = std::max(limits.high * 0.1 / (clock.isOnDemand ? readsPerSecondOnDemand : clock.rate), 1.0);
    if (!averaging.divisor.isSetByUser())
        averaging.divisor.setValueIfChanged(clampedCast<uint16_t>(periods + 0.5), status);
    words.divisor = averaging.divisor.getValue(status);
    // At a clock of 100 Hz this is 2 / 300, or about 6.7 milliseconds out of the 10 between
    // samples.
    const double seconds = clock.isOnDemand ? 1 / limits.low : 2 / (3 * clock.rate);
    words.measurementTicks = coerceToTicks(averaging.time, seconds, _caps().timebaseRate, status);
}

void tKMODCounterBaseMeasurementExpert::_fillTimeout(tCounterConfiguration& words, const tAveraging* averaging,
                                                     tLimits limits, const tCounterClock& clock, tStatus2& status) const
{
    // The slowest signal, and whatever the user has told to wait for, gets half as much time again.
    constexpr double margin = 1.5;
    // Clocked at 10 Hz, with 2 Hz as the slowest signal, this is the longer of 0.1 and 0.75
    // seconds.
    double seconds = limits.low > 0 ? std::max(1 / clock.rate, margin / limits.low) : std::max(5.0, 10 / limits.high);
    if (averaging && averaging->divisor.isSetByUser())
        seconds = std::max(seconds, averaging->divisor.userDesiredValue * margin / limits.low);
    // The wait may only grow here: a measurement time of 2 seconds asks for at least 3.
    if (averaging && averaging->time.isSetByUser())
        seconds = std::max(seconds, averaging->time.userDesiredValue * margin);
    // All of the above is only a proposal, since a time-out that the user has set takes its place.
    words.timeoutTicks = coerceToTicks(_channel->timeout, seconds, _caps().timebaseRate, status);
    words.reportsStatus = _channel->statusReporting.getValue(status) == values::counterStatusReporting::on;
}

const nKVEXS200::iInputExpression* tKMODCounterBaseMeasurementExpert::getMaskedInputExpression(
    const nKVEXS200::iInputExpression& value, const nKVEXS200::tInputDataSpecification* statusSample, tStatus2& status)
{
    // The same test as for reportsStatus in _fillTimeout, so that masking and the counter's
    // reporting go together.
    if (_channel->statusReporting.getValue(status) != values::counterStatusReporting::on) return nullptr;
    _masking.mask = _channel->statusMask.getValue(status);
    // There is one masking expression for each expert, and it only points to the value and the
    // status sample. Both have to outlive its use, and another call changes the expression that an
    // earlier one answered.
    _masking.value = &value;
    _masking.timedOut.counter = _counter;
    _masking.timedOut.statusSample = statusSample;
    return status.isError() ? nullptr : &_masking;
}

}
