/*
 * Runs the power output of a module through the attributes of a channel. initialize keeps the
 * capabilities and the task, and computePowerSettings turns the setpoints into codes for the front
 * end's settings. That method also makes this object the committal strategy of several attributes,
 * so that later changes go through commit to the module as control operations. In the other
 * direction, retrieve reads the output's state and the temperature when they are asked for, and
 * the state of the task decides whether the former is read at all.
 */
#include "kvmiox/ai/tAIPowerSubExpert.h"

#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/numbers.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/controls.h"
#include "numbers/values.h"

using namespace nKVMRX100;
using nKVRTL100::tFixedSizeControlParameterBlock;
using nKVSYN100::tTaskState;

namespace nKVMEX100
{
namespace
{

namespace operations = controls::primitive;

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tAIPowerSubExpert";
// Registering, unregistering and the check in taskStateChanged share this list, so a state added
// here also needs a meaning there.
constexpr tTaskState observedStates[] = {tTaskState::committed, tTaskState::uncommitted, tTaskState::aborted};

// Codes are fixed-point numbers, of volts or amperes.
double codesPerUnit(uint32_t fractionBits)
{
    // The remainder is taken before the shift, which keeps the shift below the 32 bits of the
    // word. 12 fraction bits give 4096 codes per unit.
    return uint32_t{1} << fractionBits % 32;
}

uint32_t lowWordOf(double value)
{
    // The detour over a signed 64-bit integer gives negative values their two's complement: -1
    // becomes 0xFFFFFFFF. Converting a negative double straight to an unsigned type would be
    // undefined.
    return static_cast<uint32_t>(clampedCast<int64_t>(value));
}

// Answers the code that comes nearest to the setpoint, whose current value becomes what the code stands for.
uint32_t quantize(tDoubleAttribute& setpoint, uint32_t fractionBits, tStatus2& status)
{
    // Adding 0.5 before the fraction is cut off rounds a positive setpoint to the nearest code.
    // With 4 fraction bits, 1.3 gives 20.8 + 0.5 = 21.3, so code 21, and the current value becomes
    // 21 / 16 = 1.3125. Starting from the desired value keeps rounding errors from adding up over
    // repeated calls.
    const uint32_t code = lowWordOf(codesPerUnit(fractionBits) * setpoint.userDesiredValue + 0.5);
    setpoint.setValueIfChanged(code / codesPerUnit(fractionBits), status);
    return code;
}

int32_t outputStateOf(uint32_t statusWord)
{
    using namespace values::powerOutputState;
    // The order of the tests ranks the bits. 0x19 is overloaded although it also limits the
    // current, 0x09 is constant current, and 0x08 is off because the lowest bit is missing.
    constexpr uint32_t isOn = 0x01, limitsCurrent = 0x08, isOverloaded = 0x10;
    if (!(statusWord & isOn)) return off;
    if (statusWord & isOverloaded) return overloaded;
    return statusWord & limitsCurrent ? constantCurrent : constantVoltage;
}

}

tAIPowerSubExpert::~tAIPowerSubExpert()
{
    if (!_registrar) return;
    // A destructor has no status to hand back, so errors are dropped here, and each state gets its
    // own status.
    for (const tTaskState state : observedStates)
        withDroppedStatus([&](tStatus2& own) { _registrar->unregisterObserver(*this, state, own); });
}

void tAIPowerSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map, uint32_t frontEndID,
                                   tStatus2& status)
{
    _caps = context.product->powerCaps;
    _frontEndID = frontEndID;
    // The facade is needed for the control operations in send and retrieve.
    _task = castTo<nKVEXL200::iChannelTaskFacade>(context.task, status);
    // Other modules have no state to read. A task may have hundreds of their channels, and needn't tell them all.
    if (_caps) _registrar = castTo<nKVSYN100::iTaskStateObserverRegistrar>(context.task, status);
    if (_registrar)
        for (const tTaskState state : observedStates) _registrar->registerObserver(*this, state, status);

    map.addAttributes(listOf(&_voltage, &_current, &_outputSetting, &_outputState, &_idleBehavior, &_voltageScaling,
                             &_currentScaling, &_sense, &_reset, &_codeMode, &_readsTemperature, &_temperature,
                             &_setting4118),
                      status);
    _voltageScaling.setAllValues({}, status);
    _currentScaling.setAllValues({}, status);
    _temperature.setAllValues(0, status);
    // The temperature can be retrieved from the start, while the output's state has to wait until
    // the task is committed.
    _temperature.retrieval = this;
}

void tAIPowerSubExpert::computePowerSettings(tAIScanningFrontEndSettings::tPowerOutput& output, tStatus2& status)
{
    if (status.isError()) return;
    // Needs a module with power capabilities, since `_caps` is used without a test. The call also
    // changes the current value of the voltage to what its code stands for.
    output.voltageCode = quantize(_voltage, _caps->fractionBits.voltage, status);
    output.currentCode = quantize(_current, _caps->fractionBits.current, status);
    output.outputSetting = _outputSetting.userDesiredValue;
    output.idleBehavior = static_cast<uint32_t>(_idleBehavior.userDesiredValue);
    output.sense = static_cast<uint32_t>(_sense.userDesiredValue);
    output.reset = _reset.userDesiredValue;
    output.readsTemperature = _readsTemperature.userDesiredValue;

    markVerified(listOf(&_voltage, &_current, &_outputSetting, &_idleBehavior, &_sense, &_temperature), status);
    // From here on, a new value for one of these is sent by commit. The idle behavior isn't among
    // them and reaches the module only with the settings above.
    for (iAttribute* attribute : listOf(&_voltage, &_current, &_outputSetting, &_sense, &_codeMode, &_setting4118))
        attribute->committal = this;
}

void tAIPowerSubExpert::setInputScaling(nKVEXS200::tInputPowerScaleExpression& expression, tStatus2& status)
{
    if (status.isError()) return;
    // The constant term comes first, then the factor that undoes quantize: with 12 fraction bits,
    // a code is multiplied by 1 / 4096.
    expression.currentCoefficients = {0, 1 / codesPerUnit(_caps->fractionBits.current)};
    expression.voltageCoefficients = {0, 1 / codesPerUnit(_caps->fractionBits.voltage)};
    _voltageScaling.setValueIfChanged(expression.voltageCoefficients, status);
    _currentScaling.setValueIfChanged(expression.currentCoefficients, status);
}

void tAIPowerSubExpert::commit(iAttribute& attribute, tStatus2& status)
{
    if (status.isError()) return;
    // The value is sent at once. An attribute without a case here is passed over without an error.
    switch (attribute.getID())
    {
    case attributes::powerFirstSetpoint:
        return send(operations::writePowerFirstSetpoint,
                    setpointCode(_voltage, _caps->fractionBits.voltage, _caps->scales.voltage, status), status);
    case attributes::powerSecondSetpoint:
        return send(operations::writePowerSecondSetpoint,
                    setpointCode(_current, _caps->fractionBits.current, _caps->scales.current, status), status);
    case attributes::powerOutputSetting:
        return send(operations::writePowerOutputSetting, _outputSetting.userDesiredValue, status);
    case attributes::powerSense:
        return send(operations::writePowerSense, static_cast<uint32_t>(_sense.userDesiredValue), status);
    case attributes::powerSetpointCodeMode:
        return send(operations::writePowerSetpointCodeMode, _codeMode.userDesiredValue, status);
    case attributes::powerSetting4118:
        return send(operations::writePowerSetting4118, _setting4118.userDesiredValue, status);
    }
}

// A calibration procedure sets the code mode, because it needs the codes of the converter itself.
uint32_t tAIPowerSubExpert::setpointCode(tDoubleAttribute& setpoint, uint32_t fractionBits, const tSetpointScale& scale,
                                         tStatus2& status) const
{
    // In code mode 0 the setpoint is rounded and its current value follows. In other modes the
    // scale gives the code, the fraction is cut off and the current value stays: a setpoint of 3
    // with divisor 0.5 and offset 10 gives 16.
    if (_codeMode.userDesiredValue == 0) return quantize(setpoint, fractionBits, status);
    return lowWordOf(setpoint.userDesiredValue / scale.divisor + scale.offset);
}

void tAIPowerSubExpert::send(uint32_t operation, uint32_t word, tStatus2& status)
{
    // The block holds exactly one 32-bit word, so each operation sent this way has to take a
    // single word.
    tFixedSizeControlParameterBlock in(sizeof word, status);
    in.writeU32(word, status);
    _task->queryControlOperation({_frontEndID, operation}, &in, nullptr, status);
}

void tAIPowerSubExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    if (_task->isDeviceReadRefused(status)) report(status, statuses::taskNotInHardware, sourceFile, 351);
    // Only two attributes have this object as their retrieval strategy, so what isn't the output's
    // state is the temperature.
    if (&attribute == &_outputState)
    {
        tFixedSizeControlParameterBlock out(sizeof(uint32_t), status);
        _task->queryControlOperation({_frontEndID, operations::readPowerStatus}, nullptr, &out, status);
        _outputState.setValueIfChanged(outputStateOf(out.readU32(status)), status);
        return;
    }
    // The temperature is there to be read only if its reading was switched on.
    if (_readsTemperature.userDesiredValue == 0) report(status, statuses::internalFault, sourceFile, 370);
    // This answer is 16 bits wide, unlike the 32-bit status word above, and the block's size has
    // to fit the read that follows.
    tFixedSizeControlParameterBlock out(sizeof(uint16_t), status);
    _task->queryControlOperation({_frontEndID, operations::readTemperatureWord}, nullptr, &out, status);
    _temperature.setValueIfChanged(out.readU16(status), status);
}

// The output's state can be read from the module only while the task holds it. At other times the attribute keeps the
// last one.
void tAIPowerSubExpert::taskStateChanged(tTaskState entered, tStatus2& status)
{
    if (std::ranges::count(observedStates, entered) == 0) report(status, statuses::internalFault, sourceFile, 418);
    // After an error the strategy stays as it was. Otherwise a committed task turns reading on,
    // and an uncommitted or aborted one turns it off.
    if (!status.isError()) _outputState.retrieval = entered == tTaskState::committed ? this : nullptr;
}

}
