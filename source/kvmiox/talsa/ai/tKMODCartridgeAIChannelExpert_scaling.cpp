// The channel's range, and the way from its raw codes to its values.

#include "kvkiwano/statusGuards.h"
#include "kvmiop/tKFPXQ158Enums.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvrtk/driverParameters.h"

using namespace nKVMRX100;
using nKVEXS200::iInputExpression;
using nKVEXS200::iInputProviderExpert;

namespace nKVMEX100
{
namespace
{

// Works out the channel's range and code width, converts single values in both directions, and
// builds the chain of steps that turns raw codes into values. computeRangeAndScaling stands behind
// the single conversions and coerces excitation and interval anew at each call, so even a
// conversion can change the channel's settings. For the chain, commitInputExpression fetches the
// raw input by way of the channel's parent, and buildExpression links the corrections to it.
// getInputExpression hands out the last link, so it has to come after the commit.
constexpr uint32_t q152ProductID = 0x77AB;

// More than 16 bits take a 32-bit sample: 24 signed bits give signed32, while exactly 16 still
// give signed16. Above 32 bits the sign no longer counts.
uint32_t rawSampleFormatOf(uint32_t bits, bool isSigned, bool isSimulated)
{
    if (bits > 32) return isSimulated ? rawSampleFormat::unsigned32 : rawSampleFormat::wide64;
    if (bits > 16) return isSigned ? rawSampleFormat::signed32 : rawSampleFormat::unsigned32;
    return isSigned ? rawSampleFormat::signed16 : rawSampleFormat::unsigned16;
}

}

tMeasurement tKMODCartridgeAIChannelExpert::measurement(tStatus2& status) const
{
    return {&_terminal.getChannelCaps(), _terminal.getMeasurementClass(status), getMeasurementTypeIndex(status),
            _accessory};
}

// Gathers what the interval is chosen by. The excitation must have been coerced before, as its
// chosen entry and its scale are read here as they stand.
tIntervalInputs tKMODCartridgeAIChannelExpert::intervalInputs(const tMeasurement& measured, tStatus2& status)
{
    // The position in the table, not the configuration's own value, goes into the inputs. A value
    // that isn't found gives the position past the last entry, together with the error.
    const int32_t* terminals =
        std::ranges::find(terminalConfigurationAt, _terminal.terminalConfiguration.getValue(status));
    if (terminals == std::end(terminalConfigurationAt)) report(status, statuses::valueNotInTable);
    // The shunt code goes in only where the channel can also measure a voltage. Elsewhere it is 0,
    // whatever shunt is set.
    const bool shuntCounts = measured.caps->usageTypeList->contains(usagePosition::voltage);

    tIntervalInputs inputs{.measurement = measured,
                           .excitation = _excitation.chosenEntry(),
                           .scale = _excitation.scale(),
                           .terminalPosition = static_cast<uint32_t>(terminals - terminalConfigurationAt),
                           .bridgeCode = _bridge.getBridgeConfigurationCode(),
                           .shuntCode = shuntCounts ? _current.getShuntCode() : 0};
    // The same condition makes buildExpression add the completion step, so range and expression
    // agree on whether the bridge is completed in software.
    if (_bridge.isCompletedInSoftware(*_ai, measured.kind))
        inputs.completionResistance = _bridge.completionResistance.userDesiredValue;
    return inputs;
}

// On an error the result is empty, and its null range has the two conversions pass their value
// through unscaled.
tRangeAndScaling tKMODCartridgeAIChannelExpert::computeRangeAndScaling(tStatus2& status)
{
    if (!_context) report(status, statuses::missingObject);
    if (status.isError()) return {};
    if (_ai->accessoryPerChannel)
        tKFPXQ158Enums::checkMeasurementType(_name, _accessory, _terminal.usageType.userDesiredValue, status);

    const tMeasurement measured = measurement(status);
    _excitation.coerceExcitation(measured, status);
    _interval.coerceInterval(intervalInputs(measured, status), status);
    if (status.isError()) return {};
    return {_interval.chosenRange(),
            {_interval.rangeLow.currentValue, _interval.rangeHigh.currentValue},
            _interval.codeWidth()};
}

// Tells by `inverted` whether the order of values is turned round on their way.
double tKMODCartridgeAIChannelExpert::keepInRange(double value, const tLimits& range, bool clamp, bool& inverted,
                                                  tStatus2& status) const
{
    // Turned round rather than set, so that two inversions on the way cancel out. This comes
    // before the range check, so it also holds for a value that is clamped or reported.
    if (_interval.isInverted()) inverted = !inverted;
    if (value >= range.low && value <= range.high) return value;
    if (clamp) return value < range.low ? range.low : range.high;
    // The value still goes back unchanged beside the error. computeThresholdCode makes use of this
    // when it carries on with a threshold outside the range.
    report(status, statuses::valueOutOfRange, sourceFile, 720);
    return value;
}

// Multiplies first and limits the result, since the interval is one of values and not of codes.
// With a code width of 0.5 and a range from -10 to 10, a code of 30 gives 15 and is clamped to 10.
double tKMODCartridgeAIChannelExpert::scaleForward(double code, uint32_t, uint32_t clamp, bool& inverted,
                                                   tStatus2& status)
{
    if (status.isError()) return code;
    const tChannelNameStatusAppender named(_name, status);
    const tRangeAndScaling scaling = computeRangeAndScaling(status);
    return scaling.range ? keepInRange(scaling.codeWidth * code, scaling.interval, clamp != 0, inverted, status) : code;
}

// Limits the value before dividing. With a width of 0.5 and a range up to 10, a value of 15 is
// clamped to 10 and becomes the code 20.
double tKMODCartridgeAIChannelExpert::scaleInverse(double value, uint32_t, uint32_t clamp, bool& inverted,
                                                   tStatus2& status)
{
    if (status.isError()) return value;
    const tChannelNameStatusAppender named(_name, status);
    const tRangeAndScaling scaling = computeRangeAndScaling(status);
    return scaling.range ? keepInRange(value, scaling.interval, clamp != 0, inverted, status) / scaling.codeWidth
                         : value;
}

void tKMODCartridgeAIChannelExpert::setADCDataWidthAttribute(tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender named(_name, status);

    // An interval that starts at 0 or above needs no sign in its samples.
    const bool isSigned = computeRangeAndScaling(status).interval.low < 0;
    const uint32_t format = rawSampleFormatOf(_ai->resolution, isSigned, _context->simulated);
    setByExpert<int32_t>(*_parent, attributes::aiRawSampleFormat, static_cast<int32_t>(format), status);
    if (_terminal.isInternal()) _leadOffsetSwitch.setValueIfChanged(0, status);
}

void tKMODCartridgeAIChannelExpert::commitInputExpression(double gain, tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender named(_name, status);
    auto* chassis = castTo<iInputProviderExpert>(
        _parent->queryChannelExpertInterfaceChainToParent(staticGetClass<iInputProviderExpert>(), status), status);
    bool hasMoved = false;
    // Whether the raw input has moved makes no difference here, since the chain is rebuilt from
    // its start in any case.
    const iInputExpression* raw = chassis ? chassis->getInputExpression(hasMoved, status) : nullptr;
    if (!status.isError()) buildExpression(raw, gain, status);
}

// Chains the steps from a raw code to a value, each of which works on the result of the one before: calibration,
// auto-zeroing, the completion of a quarter bridge, and the excitation.
void tKMODCartridgeAIChannelExpert::buildExpression(const iInputExpression* raw, double gain, tStatus2& status)
{
    // Starting from the raw input again drops the steps that an earlier commit linked.
    _expression = raw;
    if (_context->product->powerCaps)
    {
        // std::exchange makes the new step the head of the chain and gives it the former head as
        // its input. A power module has this one step and none of those below.
        _powerReading.input = std::exchange(_expression, &_powerReading);
        _power.setInputScaling(_powerReading, status);
        return;
    }

    _calibrated.input = std::exchange(_expression, &_calibrated);
    calibrate(gain, status);
    _autoZero.insertSubtraction(_expression, status);
    if (_bridge.isCompletedInSoftware(*_ai, _terminal.getMeasurementClass(status)))
    {
        _completed.input = std::exchange(_expression, &_completed);
        _completed.completionResistance = _bridge.completionResistance.userDesiredValue;
    }
    if (_excitation.scale().scalesRange)
    {
        _excited.input = std::exchange(_expression, &_excited);
        _excited.slope = _excitation.scale().coerced;
    }
}

void tKMODCartridgeAIChannelExpert::calibrate(double gain, tStatus2& status)
{
    using namespace nKVRTK100;
    // The driver parameter is asked for only when product and usage type both match.
    const bool isInverted =
        _context->product->productID == q152ProductID &&
        _terminal.usageType.userDesiredValue == values::usageTypeAI::thermocouple &&
        getGlobalDriverParameter(driverParameters::enableQ152TCMeasurementInversion, tRead::fresh, status) != 0;
    _filter.enable._invokeRetrievalStrategy(status);
    // Without a retriever the coefficients keep the values they had.
    if (!_retriever || status.isError()) return;

    tVector<double>& coefficients = _calibrated.coefficients;
    coefficients.clear();
    _retriever->getScalingCoefficients(coefficients, *this, status);
    if (checkAllocation(coefficients, status) && coefficients.size() < 2) report(status, statuses::internalFault);
    if (status.isError()) return;

    // Only the second coefficient takes the gain, which is why fewer than two are refused above.
    // With a gain of 3, the coefficients 0.1 and 2 become 0.1 and 6.
    coefficients[1] *= gain;
    // The offset changes its sign along with the rest, so 0.1 and 6 become -0.1 and -6 and the
    // result is negated as a whole.
    if (isInverted)
        for (double& coefficient : coefficients) coefficient = -coefficient;
    _coefficients.setValueIfChanged(coefficients, status);
}

const iInputExpression* tKMODCartridgeAIChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    _autoZero.attachCompanionReading(changed, status);
    if (status.isError()) return nullptr;
    // Set on each successful call, whatever attachCompanionReading has answered, so the caller is
    // told to take the chain anew.
    changed = true;
    return _expression;
}

}
