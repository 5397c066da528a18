#include "kvmiox/talsa/input/tChassisInputDeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvmiox/talsa/input/tChassisInputTimingExpert.h"

using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

namespace code = controls::supervisor;
namespace id = attributes;

const tAbstractRegistration<iKMODChassisInputDeviceExpert> inputDevice{"nKVMEX100::iKMODChassisInputDeviceExpert"};

}

void tChassisInputDeviceExpert::_addAttributes(tAttributeHash hash, tStatus2& status)
{
    _attributes.initialize(_context.task, hash, status);
    _attributes.addAttributes(listOf(&_bufferSize, &_onboardBufferSize, &_overwriteMode, &_waitMode, &_waitTime,
                                     &_syncUnlock.unlocked, &_syncUnlock.channels),
                              status);
}

void tChassisInputDeviceExpert::_initializeSubsystem(nKVMRX100::tTalsaAISubsystemData& data, uint32_t engineMask,
                                                     tStatus2& status)
{
    data.simulated = _context.simulated;
    data.hasWatchdog = _context.chassisCaps().watchdog != nullptr;
    data.engineMask = engineMask;

    const uint32_t subsystemID = _subsystemRecord().getSettingsID();
    _link.initialize(_context, status);
    _filterLines.initialize(_context, subsystemID, true, status);
    _syncMonitor.initialize(_context, nKVRTL100::tEnvironmentID::userMode(), subsystemID, status);
    if (data.hasWatchdog) _watchdog.initialize(*_context.task, _context.chassis, status);
    _routableResource.initialize(_context, subsystemID, status);
}

void tChassisInputDeviceExpert::_verifySyncMonitor(tStatus2& status)
{
    const auto timingType = valueOfAttribute<int32_t>(_timingExpert(), id::sampleTimingType, status);
    if (timingType == values::sampleTimingType::onDemand)
        _syncMonitor.verifyUnclocked(timingType, _channelList(), status);
    else
        _syncMonitor.verifyClocked(_channelList(), status);
}

void tChassisInputDeviceExpert::_checkWaitMode(bool canSleep, bool canSpinOnBuffer, uint32_t mechanismID,
                                               int32_t mechanism, tStatus2& status)
{
    using namespace values::waitMode;
    const int32_t wanted = _waitMode.getValue(status);
    const uint64_t size = _bufferSize.getValue(status);
    const auto timingType = valueOfAttribute<int32_t>(_timingExpert().attributeMap(), id::sampleTimingType, status);
    constexpr int32_t wakeful[] = {waitMode0, waitMode1, waitMode2};

    if (!canSleep && wanted == values::waitMode::sleep)
        report(status, statuses::sleepNotAllowed)
            .attribute(reportItem::attributeID, id::inputWaitMode)
            .valueOf(reportItem::requestedValue, id::inputWaitMode, wanted)
            .enumValues(reportItem::attributeAllowedValues, id::inputWaitMode, wakeful)
            .attributeWithValue(id::sampleTimingType, timingType)
            .attributeWithValue(mechanismID, mechanism)
            .attributeWithValue(id::inputBufferSize, size);
    if (canSleep && wanted == waitMode0 && !canSpinOnBuffer)
        report(status, statuses::waitModeNeedsNoBuffer)
            .conflictingAttribute(id::inputWaitMode, wanted)
            .conflictingAttribute(id::sampleTimingType, timingType)
            .conflictingAttribute(mechanismID, mechanism)
            .conflictingAttribute(id::inputBufferSize, size);
}

void tChassisInputDeviceExpert::_commitCompanionRecords(tStatus2& status)
{
    tChassisInputTimingExpert& timing = _timingExpert();
    _filterLines.commitAttachments(status);
    _link.commit(status);
    if (_context.chassisCaps().watchdog)
        _watchdog.commit(valueOfAttribute<uint32_t>(timing.attributeMap(), id::watchdogTaskFlag, status), status);
    if (const auto behavior = _syncMonitor.compile(_syncUnlock, timing, _channelList(), status))
        timing.timeSynchronisation().setSyncUnlockBehavior(*behavior);
    _routableResource.commit(status);
}

tObject* tChassisInputDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTerminalProviderExpert>() || wanted == staticGetClass<iControlProviderExpert>() ||
        wanted == staticGetClass<iCapsProvider>())
        return this;
    const bool keepsTime = _initialized && _context.keepsTime();
    if (wanted == staticGetClass<iTimingExpert>() || wanted == staticGetClass<iSupportedSyncStrategies>() ||
        (wanted == staticGetClass<iWaitForValidTimestamp>() && keepsTime))
        return &_timingExpert();
    return nullptr;
}

iAttribute* tChassisInputDeviceExpert::queryDeviceAttributePtr(uint32_t attributeID, tStatus2& status)
{
    if (status.isError() || !_initialized) return nullptr;
    if (_syncUnlock.holds(attributeID))
        return _syncMonitor.queryUnlockAttribute(_syncUnlock, attributeID, _timingExpert(), _channelList(), status);
    return _attributes.getAttributePtr(attributeID, status);
}

void* tChassisInputDeviceExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iKMODChassisInputDeviceExpert, iTerminalProviderExpert, iControlProviderExpert, iCapsProvider>(
        this, key);
}

bool tChassisInputDeviceExpert::_isReady(tStatus2& status) const
{
    if (!_initialized) report(status, _uninitializedError);
    return !status.isError();
}

void tChassisInputDeviceExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (!status.isError()) _parent = &parent;
}

void tChassisInputDeviceExpert::addChildExpert(iDeviceExpert& module, tStatus2& status)
{
    if (!_isReady(status)) return;
    iTimingExpert* timing = timingExpertOf(module, status);
    if (!timing) return;
    if (!_modules.tryAppend(&module)) report(status, statuses::outOfMemory);
    _timingExpert().addModuleTimingExpert(*timing, status);
}

iChannelExpert* tChassisInputDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                         const tPhysicalChannelConfigurationItr& place,
                                                         tStatus2& status)
{
    if (!_isReady(status) || !checkAllocation(name, status)) return nullptr;
    iChannelExpert* parent =
        _parent ? _parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status) : nullptr;
    if (status.isError()) return nullptr;

    iChannelExpert* channel = _createOwnChannel(name, place.getPhysicalChannelConfigurationRef(), parent, status);
    if (!channel && _parent) withOwnStatus(status, [&](tStatus2& own) { _parent->disableChannel(name, own); });
    return channel;
}

void tChassisInputDeviceExpert::exportDeviceAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

uint16_t tChassisInputDeviceExpert::getSlotMask(tStatus2& status)
{
    return slotMaskOf(_channelList(), status);
}

const nKVMRX100::tProductDescriptor* tChassisInputDeviceExpert::getProductDescriptor(tStatus2& status)
{
    return status.isError() ? nullptr : _context.product;
}

void tChassisInputDeviceExpert::addTerminals(tTerminalList& terminals, bool& handled, tStatus2& status)
{
    if (_transfer) _transfer->addTerminals(terminals, handled, status);
}

void tChassisInputDeviceExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _watchdog.addCommitControlOperations(list, status);
    _timingExpert().addCommitControlOperations(list, status);
    addOperationsOfModules(_modules, tOrder::asAdded, tPhase::commit, list, status);
    addOperation(list, _subsystemRecord(), code::commit, status);
    _transfer->addControlOperations(tPhase::commit, list, status);
    _timingExpert().addLastCommitControlOperations(list, status);
}

void tChassisInputDeviceExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _watchdog.addStartControlOperations(list, status);
    addOperationsOfModules(_modules, tOrder::asAdded, tPhase::start, list, status);
    if (!transferStartsAfterTiming()) _transfer->addControlOperations(tPhase::start, list, status);
    _addArmingOperations(list, status);
    _timingExpert().addStartControlOperations(list, status);
    addOperation(list, _subsystemRecord(), code::prepareStart, status);
    _timingExpert().addLastStartControlOperations(list, status);
    if (transferStartsAfterTiming())
        _transfer->addControlOperations(tPhase::start, list, status);
    else
        addOperation(list, _subsystemRecord(), code::start, status);
    _syncMonitor.addControlOperations(tPhase::start, list, status);
}

void tChassisInputDeviceExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _syncMonitor.addControlOperations(tPhase::stop, list, status);
    if (transferStartsAfterTiming())
        _transfer->addControlOperations(tPhase::stop, list, status);
    else
        addOperation(list, _subsystemRecord(), code::stop, status);
    _timingExpert().addStopControlOperations(list, status);
    addOperation(list, _subsystemRecord(), code::finishStop, status);
    _timingExpert().addPostStopControlOperations(list, status);
    if (!transferStartsAfterTiming()) _transfer->addControlOperations(tPhase::stop, list, status);
    addOperationsOfModules(_modules, tOrder::reversed, tPhase::stop, list, status);
    _watchdog.addStopControlOperations(list, status);
}

void tChassisInputDeviceExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _transfer->addControlOperations(tPhase::uncommit, list, status);
    addOperation(list, _subsystemRecord(), code::uncommit, status);
    addOperationsOfModules(_modules, tOrder::reversed, tPhase::uncommit, list, status);
    _timingExpert().addUncommitControlOperations(list, status);
    _watchdog.addUncommitControlOperations(list, status);
}

}
