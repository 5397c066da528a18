/*
 * Readies output that goes without a buffer, one scan at a time, either at a tick of the sample
 * clock or as soon as it is written. In both classes initialize binds a settings record to its
 * supervisor, compile checks the user's settings and fills the record, and commit hands it to the
 * task, so they have to run in that order. Both write the scan layout and the engine settings of
 * the subsystem that they share. The clocked class sets _terminal, with the byte count of a scan,
 * in commit, and the immediate one does so in compile.
 */
#include "kvmiox/talsa/ao/unbufferedTransfers.h"

#include "kvmiox/expertToolbox.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/ao/tOutputSubsystem.h"

using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{
namespace
{

using values::dataTransferActiveTransferMode::programmedIO;
namespace id = attributes;

// The modules with wider samples can't do without a stream.
constexpr uint32_t sampleBytes = 2;

}

void tChassisAOHWTSPDataTransferSubExpert::initialize(tStatus2& status)
{
    const tExpertContext& context = _subsystem.context;
    _records.initialize(context, context.product->aoCaps.chassis->singlePointSupervisor, 0,
                        context.numbersEngines() ? _subsystem.controller->getSettingsID() : noRuntimePrimitiveID,
                        uniqueWaitObjectName(status), status);
}

// Only collects errors in the status. It doesn't end compile, which tests the status itself before
// it touches the record.
void tChassisAOHWTSPDataTransferSubExpert::checkSettings(tStatus2& status)
{
    refuseSinglePointOnRemoteHost(_subsystem.context, status);
    const tEnumAttribute& mechanism = _subsystem.firstChannel().mechanism;
    // Another mechanism is a conflict here only while mechanismIsSet holds. The immediate transfer
    // refuses it in either case.
    if (_subsystem.mechanismIsSet && mechanism.currentValue != programmedIO)
        report(status, statuses::singlePointNeedsProgrammedIO)
            .conflictingAttribute(mechanism.getID(), mechanism.currentValue);
    _subsystem.refuseWaitModeIfSet(status);
}

void tChassisAOHWTSPDataTransferSubExpert::compile(tStatus2& status)
{
    checkSettings(status);
    _subsystem.waitMode.setValueIfChanged(values::waitMode::sleep, status);
    _subsystem.setTransferCondition(values::outputDataTransferCondition::fullDepth, status);
    auto* clockWaitMode = typedAttribute<int32_t>(*_subsystem.timing, id::singlePointWaitMode, status);
    // The attribute is dereferenced right below, so a failed lookup, or an error from the checks
    // above, has to end the compile here.
    if (status.isError()) return;
    if (!clockWaitMode->isSetByUser()) clockWaitMode->setValueIfChanged(values::waitMode::waitMode0, status);

    const uint32_t widest = _subsystem.widestSampleBytes;
    nKVMRX100::tOutputHWTSPControllerSettings& record = _records.controller.settings;
    record.clockWaitMode = static_cast<int32_t>(waitModeCodeOf(clockWaitMode->currentValue, status));
    record.singlePointSetting1 = _subsystem.timingValue<uint32_t>(id::singlePointSetting1, status);
    record.singlePointSetting2 = _subsystem.timingValue<uint32_t>(id::singlePointSetting2, status);
    // Each channel takes the room of the widest sample: three channels with a widest sample of 2
    // bytes make a frame of 6 bytes.
    record.frameBytes = _subsystem.channelCount() * widest;
    record.link.controllerTransferValue = _subsystem.controllerTransferValue(status);

    auto& engine = _subsystem.controller->settings.output;
    engine.streamsSamples = 0;
    engine.requestCondition = 2;
    engine.usesBulkTransfer = 0;
    _subsystem.layOutScan(_records.getUserID(), widest, widest, status);

    // Takes the timing ID and the transfer value from the record, so the record has to be filled
    // before this.
    _adaptors.rebuild(_subsystem.context, slotMaskOf(_subsystem.channels, status),
                      {.singlePoint = true,
                       .timingControllerID = record.link.timingID,
                       .controllerTransferValue = record.link.controllerTransferValue},
                      status);
}

void tChassisAOHWTSPDataTransferSubExpert::commit(tStatus2& status)
{
    if (status.isError()) return;
    _subsystem.controller->settings.controller.dataID = _records.controller.getSettingsID();
    // From here on the expert that waits for the next sample clock knows which supervisor to ask.
    // Release takes this back.
    _waiting.setSupervisorID(_records.getUserID());
    _terminal = _records.terminal(_subsystem.channelCount() * sampleBytes);
    _records.commit(status);
    _adaptors.commit(status);
}

void tChassisAOHWTSPDataTransferSubExpert::release(tStatus2& status)
{
    if (status.isError()) return;
    // Undoes commit in reverse: the waiting expert forgets the supervisor first, so that it
    // doesn't keep the ID of a withdrawn record, then the adaptors go, and the records last.
    _waiting.setSupervisorID(noRuntimePrimitiveID);
    _adaptors.release(status);
    _records.release(status);
}

void tChassisAOHWTSPDataTransferSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    addInTurn(step, list, status, _adaptors, _records);
}

void tChassisAOImmedDataTransferSubExpert::initialize(uint32_t dacSettingsID, tStatus2& status)
{
    const nKVMRX100::tChassisAOCaps& caps = *_subsystem.context.product->aoCaps.chassis;
    _transfer.initialize(*_subsystem.context.task, tEnvironmentID::kernelMode(), caps.immediateSupervisor, status);
    nKVMRX100::tAOImmedTransferSettings& record = _transfer.settings;
    record.format = 2;
    record.transfer.dacID = dacSettingsID;
    record.transfer.factoryClassName = caps.immediateFactory;
    record.transfer.changed = 1;
    record.checkStatus(status);
}

void tChassisAOImmedDataTransferSubExpert::compile(tStatus2& status)
{
    const tEnumAttribute& mechanism = _subsystem.firstChannel().mechanism;
    if (mechanism.currentValue != programmedIO)
        report(status, statuses::onDemandNeedsProgrammedIO)
            .conflictingAttribute(id::outputBufferSize, _subsystem.bufferSize.currentValue)
            .conflictingAttribute(mechanism.getID(), mechanism.currentValue);
    _subsystem.refuseWaitModeIfSet(status);
    const auto usesEngine = _subsystem.timingValue<uint32_t>(id::useOutputControllerOnDemand, status);
    // Nothing has been written to the record yet, so settings that are refused leave it as it was.
    if (status.isError()) return;

    _transfer.settings.usesTimingController = usesEngine;
    // The ID is 0 when the user hasn't asked for the output controller, and then the engine
    // doesn't stream samples either.
    _transfer.settings.transfer.timingControllerID = usesEngine ? _subsystem.controller->getSettingsID() : 0;
    _subsystem.controller->settings.output.streamsSamples = usesEngine != 0;
    // Samples have a fixed width of 2 bytes here, so five channels make a scan of 10 bytes, the
    // same count that _terminal gets below.
    _subsystem.layOutScan(_transfer.getSettingsID(), sampleBytes, sampleBytes, status);
    _terminal = {tEnvironmentID::kernelMode(), _subsystem.channelCount() * sampleBytes, _transfer.getSettingsID(),
                 nKVEXS200::tStreamFlavor::output};
}

void tChassisAOImmedDataTransferSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The transfer writes whenever it is told to, and needs no start.
    if (step == tStep::stop) addOperation(list, _transfer, step, status);
}

}
