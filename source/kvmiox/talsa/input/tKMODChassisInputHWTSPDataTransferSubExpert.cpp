#include "kvmiox/talsa/input/tKMODChassisInputHWTSPDataTransferSubExpert.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/input/inputSubsystem.h"
#include "numbers/attributes.h"

#include <cmath>

using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{

using tTransfer = tKMODChassisInputHWTSPDataTransferSubExpert;

nKVMRX100::tWord128 convertDoubleToFixed128(double value)
{
    __extension__ using tBits = unsigned __int128;
    const double magnitude = std::abs(value);
    constexpr tBits smallest = tBits{1} << 127;
    tBits bits = std::signbit(value) ? smallest : smallest - 1;
    if (magnitude < 0x1p63)
    {
        bits = static_cast<tBits>(magnitude * 0x1p64);
        if (value < 0) bits = -bits;
    }

    nKVMRX100::tWord128 fixed;
    for (uint32_t& word : fixed.words) word = static_cast<uint32_t>(std::exchange(bits, bits >> 32));
    return fixed;
}

tNarrowString uniqueSupervisorName(tNarrowView className, tStatus2& status)
{
    tNarrowString name = tNarrowString::joined({className, "//", tGUID::createNew(status).toString().data()});
    checkAllocation(name, status);
    return name;
}

void tTransfer::initialize(tStatus2& status)
{
    if (status.isError()) return;
    const tExpertContext& context = _subsystem.context;
    _controller.initialize(*context.task, tEnvironmentID::kernelMode(),
                           context.product->aiCaps.chassis->singlePointSupervisor, status);
    _controller.settings.resource.assign(context.chassis, nKVMRX100::resourceNames::inputHWTSPController, 0, status);
    _user.initialize(*context.task, tEnvironmentID::userMode(), _user.settings.inputSupervisorName, status);

    nKVMRX100::tHWTSPLink& link = _controller.settings.link;
    link.simulated = context.simulated;
    link.timingID = _subsystem.record.getSettingsID();
    link.waitSupervisorName = uniqueSupervisorName("nKVMRX100::tWFNSCSupervisor", status);
    link.streamSupervisorName = uniqueSupervisorName("nKVMRX100::tInputSupervisor", status);
    _user.settings.waitObjectName = link.waitSupervisorName;
    _user.settings.inputStreamName = link.streamSupervisorName;
    _user.settings.isInput = 1;
    _user.settings.checkStatus(status);
}

void tTransfer::compile(tStatus2& status)
{
    refuseRemoteHost(status);
    _subsystem.padScanToWords(status);
    configureController(status);
    if (status.isError()) return;
    _subsystem.parameters.condition = values::inputDataTransferCondition::standard;
    _subsystem.parameters.dataID = _user.getSettingsID();
    _subsystem.describeStreams(tInputSubsystem::tStreamUse::singlePoint, status);
}

// The two sides meet in the memory of one computer.
void tTransfer::refuseRemoteHost(tStatus2& status) const
{
    nKVEXL200::iTaskFacade& task = *_subsystem.context.task;
    if (status.isError() || !task.isRemoteHost(status)) return;

    tCaseInsensitiveWString host;
    tStatus2 naming;
    task.getHostName(host, naming);
    nKVDIAG100::tReport explanation = report(status, statuses::notSupported);
    explanation.conflictingAttribute(attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint);
    if (checkAllocation(host, naming)) explanation.header(reportItem::hostHeader).item(reportItem::hostName, host);
}

void tTransfer::configureController(tStatus2& status)
{
    iKMODChassisInputTimingExpert& timing = _subsystem.timing;
    auto* readWaitMode =
        castTo<tEnumAttribute>(_subsystem.device.queryDeviceAttributePtr(attributes::inputWaitMode, status));
    if (!readWaitMode) return;
    const auto clockWaitMode = valueOfAttribute<int32_t>(timing, attributes::singlePointWaitMode, status);
    auto* inputSetting =
        castTo<tU32Attribute>(_subsystem.device.queryDeviceAttributePtr(attributes::singlePointInputSetting, status));
    if (!inputSetting) return;

    auto& controller = _controller.settings.controller;
    controller.rawDataWidth = _subsystem.parameters.scanBytes;
    controller.singlePointSetting1 = valueOfAttribute<uint32_t>(timing, attributes::singlePointSetting1, status);
    controller.singlePointInputSetting = inputSetting->getValue(status);
    controller.singlePointSetting2 = valueOfAttribute<uint32_t>(timing, attributes::singlePointSetting2, status);
    controller.readWaitMode = static_cast<int32_t>(mapAttributeValueToIndex(readWaitMode->getValue(status), status));
    controller.clockWaitMode = static_cast<int32_t>(mapAttributeValueToIndex(clockWaitMode, status));

    const double rate = _subsystem.parameters.rate.getValue(status);
    if (status.isError()) return;
    controller.samplePeriod = convertDoubleToFixed128(1.0 / rate);
    controller.periodIsValid = 1;
    _controller.settings.link.controllerTransferValue =
        valueOfAttribute<uint32_t>(timing, attributes::controllerTransferValue, status);
}

void tTransfer::commit(tStatus2& status)
{
    if (status.isError()) return;
    _subsystem.data.dataID = _controller.getSettingsID();
    _waiting.setSupervisorID(_user.getSettingsID());
    _terminal = {tEnvironmentID::userMode(), _subsystem.parameters.scanBytes, _user.getSettingsID(),
                 nKVEXS200::tStreamFlavor::input};
    _controller.commit(1, status);
    _user.commit(1, status);
}

void tTransfer::release(tStatus2& status)
{
    if (status.isError()) return;
    withOwnStatus(status, [&](tStatus2& own) { _controller.uncommit(own); });
    withOwnStatus(status, [&](tStatus2& own) { _user.uncommit(own); });
    _waiting.setSupervisorID(noRuntimePrimitiveID);
    _subsystem.data.dataID = noRuntimePrimitiveID;
}

void tTransfer::addControlOperations(tPhase phase, tControlList& list, tStatus2& status)
{
    namespace code = controls::supervisor;
    switch (phase)
    {
    case tPhase::commit: return addOperations(list, {{_controller, code::commit}, {_user, code::commit}}, status);
    case tPhase::start: return addOperation(list, _controller, code::start, status);
    case tPhase::stop: return addOperation(list, _controller, code::stop, status);
    case tPhase::uncommit: return addOperations(list, {{_user, code::uncommit}, {_controller, code::uncommit}}, status);
    }
}

}
