/*
 * Prepares single-point input by filling the controller settings in _records from attributes and
 * linking them to the subsystem and to the expert that waits for the sample clock. initialize sets
 * up the records, compile computes their settings, and commit hands out the IDs and commits the
 * records. The scan size that compile settles is used again in commit for the terminal, so compile
 * must come first. release takes the IDs back.
 */
#include "kvmiox/talsa/input/tKMODChassisInputHWTSPDataTransferSubExpert.h"

#include "kvmiox/attributeAccess.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/input/inputSubsystem.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

void tKMODChassisInputHWTSPDataTransferSubExpert::initialize(tStatus2& status)
{
    if (status.isError()) return;
    const tExpertContext& context = _subsystem.context;
    _records.initialize(context, context.product->aiCaps.chassis->singlePointSupervisor, 0,
                        _subsystem.record.getSettingsID(), uniqueWaitObjectName(status), status);
}

void tKMODChassisInputHWTSPDataTransferSubExpert::compile(tStatus2& status)
{
    refuseSinglePointOnRemoteHost(_subsystem.context, status);
    // Precedes configureController, which takes the scan size as the width of the raw data.
    _subsystem.padScanToWords(status);
    configureController(status);
    if (status.isError()) return;
    _subsystem.parameters.condition = values::inputDataTransferCondition::standard;
    // The parameters carry the user ID of the records, while commit enters the settings ID of the
    // controller in the subsystem's data.
    _subsystem.parameters.dataID = _records.getUserID();
    _subsystem.describeStreams(tInputSubsystem::tStreamUse::singlePoint, status);
}

void tKMODChassisInputHWTSPDataTransferSubExpert::configureController(tStatus2& status)
{
    iKMODChassisInputTimingExpert& timing = _subsystem.timing;
    auto* readWaitMode =
        castTo<tEnumAttribute>(_subsystem.device.queryDeviceAttributePtr(attributes::inputWaitMode, status));
    if (!readWaitMode) return;
    const auto clockWaitMode = valueOfAttribute<int32_t>(timing, attributes::singlePointWaitMode, status);
    auto* inputSetting =
        castTo<tU32Attribute>(_subsystem.device.queryDeviceAttributePtr(attributes::singlePointInputSetting, status));
    // Nothing is written to the controller until both attributes have been found.
    if (!inputSetting) return;

    auto& controller = _records.controller.settings.controller;
    controller.rawDataWidth = _subsystem.parameters.scanBytes;
    controller.singlePointSetting1 = valueOfAttribute<uint32_t>(timing, attributes::singlePointSetting1, status);
    controller.singlePointInputSetting = inputSetting->getValue(status);
    controller.singlePointSetting2 = valueOfAttribute<uint32_t>(timing, attributes::singlePointSetting2, status);
    controller.readWaitMode = static_cast<int32_t>(waitModeCodeOf(readWaitMode->getValue(status), status));
    controller.clockWaitMode = static_cast<int32_t>(waitModeCodeOf(clockWaitMode, status));

    const double rate = _subsystem.parameters.rate.getValue(status);
    // Keeps a rate that couldn't be read out of the division below. A rate of 1000 hertz gives a
    // period of 0.001 seconds, stored as a 128-bit fixed-point number, and only then is the period
    // marked as valid.
    if (status.isError()) return;
    controller.samplePeriod = convertDoubleToFixed128(1.0 / rate);
    controller.periodIsValid = 1;
    _records.controller.settings.link.controllerTransferValue =
        valueOfAttribute<uint32_t>(timing, attributes::controllerTransferValue, status);
}

void tKMODChassisInputHWTSPDataTransferSubExpert::commit(tStatus2& status)
{
    if (status.isError()) return;
    _subsystem.data.dataID = _records.controller.getSettingsID();
    // The waiting expert learns the supervisor from the same user ID that compile put into the
    // parameters.
    _waiting.setSupervisorID(_records.getUserID());
    _terminal = _records.terminal(_subsystem.parameters.scanBytes);
    _records.commit(status);
}

void tKMODChassisInputHWTSPDataTransferSubExpert::release(tStatus2& status)
{
    if (status.isError()) return;
    _records.release(status);
    // Withdrawn after the records are released, so that the waiting expert doesn't keep the ID of
    // a supervisor that is gone.
    _waiting.setSupervisorID(noRuntimePrimitiveID);
    _subsystem.data.dataID = noRuntimePrimitiveID;
}

void tKMODChassisInputHWTSPDataTransferSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    _records.addControlOperations(step, list, status);
}

}
