/*
 * Runs the task of a point and leaves the outcome as point data. The kind of step decides what
 * that is: codes or values that the module read, the value from the reference meter, or the code
 * just put out. An earlier error travels along in the status, so calls can follow each other
 * without checks between them, and the task is still destroyed at the end. For a power supply, the
 * setpoints are also moved, held while the point is taken, and then given up again.
 */
#include "kvmior/talsa/cal/dataSuppliers.h"

#include "kvkiwano/tTimerTimeout.h"
#include "kvkiwano/typeConversion.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMRX100
{
namespace
{

namespace id = attributes;
namespace steps = values::calibrationStepKind;
namespace readModes = values::calibrationReadMode;

// Waits under an error too, because the supply may have changed all the same.
void letSupplySettle()
{
    // A point that gets through waits three times, so 1.5 seconds in all. If the setup fails, the
    // wait before the setpoints move is skipped, which leaves two.
    constexpr uint64_t milliseconds = 500;
    withDroppedStatus([](tStatus2& own) { nKVKIWANO_1_0::tTimerTimeout(milliseconds, own).waitForExpiration(own); });
}

}

void tAIDataSupplier::supply(const tCalibrationContext& context, tPointData& data, tStatus2& status)
{
    if (status.isError()) return;
    _task.prepare(_host, context, id::aiUsageType, status);
    const auto mode = context.getValue<int32_t>(id::calibrationReadMode, status);
    // An unknown mode still takes the readCodes branch below, but with the error already in the
    // status.
    if (mode != readModes::doubles && mode != readModes::integers) report(status, statuses::unknownValue);
    const auto samples = context.getValue<uint32_t>(id::samplesPerChannel, status);
    mode == readModes::doubles ? _task.readValues(data, samples, status) : _task.readCodes(data, samples, status);
    // The post-processor asks for channelNames() after this, so the facade must still have the
    // names once the task is gone.
    _task.destroyTask(status);
}

// The supply starts at its usual setpoints. Only then does it take those of the point, which are given in codes.
void tAIPwrDataSupplier::supply(const tCalibrationContext& context, tPointData& data, tStatus2& status)
{
    if (status.isError()) return;
    _task.createTask(_host, status);
    const auto usage = context.getValue<int32_t>(id::aiUsageType, status);
    _task.createChannel(context.getValue<tCaseInsensitiveWString>(id::physicalChannelName, status), usage, status);
    _task.setAttribute(id::powerFirstSetpoint, _caps.setpoints.voltage, status);
    _task.setAttribute(id::powerSecondSetpoint, _caps.setpoints.current, status);
    _task.configure(context, status);
    _task.verify(status);
    _task.reserve(status);
    letSupplySettle();

    // After a failed setup the setpoints were never moved, so there is nothing to take back.
    if (!status.isError())
    {
        // This must come before the setpoints, because the numbers that follow are codes.
        _task.setAttribute(id::powerSetpointCodeMode, 1, status);
        for (const uint32_t setpoint : {id::powerFirstSetpoint, id::powerSecondSetpoint})
            _task.setAttribute(setpoint, context.getValue<double>(setpoint, status), status);
        letSupplySettle();
        _takePoint(context, data, status);
        // The way back has a status of its own, so that a point that failed can't keep code mode
        // switched on.
        withOwnStatus(status, [&](tStatus2& own) {
            // A task that failed to start has lost its way to the module.
            _task.reserve(own);
            _task.setAttribute(id::powerSetpointCodeMode, 0, own);
        });
    }
    _task.destroyTask(status);
    letSupplySettle();
}

// Runs while the point's setpoints hold. Here the output step brings the reference meter's value,
// and the measurement step the module's own codes.
void tAIPwrDataSupplier::_takePoint(const tCalibrationContext& context, tPointData& data, tStatus2& status)
{
    const auto step = context.getValue<int32_t>(id::calibrationStepKind, status);
    if (step == steps::outputStep)
        setSingleValue(data, context.getValue<double>(id::calibrationReferenceValue, status), status);
    // Any other step leaves the data as it was, without an error. tAIPwrPostProcessor is what
    // rejects it.
    if (step != steps::measurementStep) return;

    if (context.getValue<int32_t>(id::calibrationReadMode, status) != readModes::integers)
        report(status, statuses::unknownValue);
    const auto kind = context.getValue<int32_t>(id::powerChannelKind, status);
    const auto samples = context.getValue<uint32_t>(id::samplesPerChannel, status);
    if (powerChannelKind::isVoltage(kind))
        _task.readVoltageCodes(data, samples, status);
    else if (kind == powerChannelKind::current)
        _task.readCurrentCodes(data, samples, status);
    else
        report(status, statuses::unknownValue);
}

void tAODataSupplier::supply(const tCalibrationContext& context, tPointData& data, tStatus2& status)
{
    const auto step = context.getValue<int32_t>(id::calibrationStepKind, status);
    if (step == steps::measurementStep)
        setSingleValue(data, context.getValue<double>(id::calibrationReferenceValue, status), status);
    if (step != steps::outputStep) return;

    _task.prepare(_host, context, id::aoUsageType, status);
    // A negative code may come with its sign, or as its two's complement.
    const auto code = static_cast<int32_t>(
        nKVKIWANO_1_0::toU32Checked(context.getValue<double>(id::calibrationOutputCode, status), status));
    _task.writeCode(code, status);
    // The signed code is handed on, so a code given as 4294967295 is stored as -1.
    setSingleValue(data, code, status);
    _task.destroyTask(status);
}

}
