#include "kvmiox/talsa/ai/tKMODChassisAIDeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"

using namespace nKVEXL200;
using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{
namespace
{

using tExpert = tKMODChassisAIDeviceExpert;
namespace code = controls::supervisor;

const tRegistration<tExpert> registration{"nKVMEX100::tKMODChassisAIDeviceExpert"};
const tAbstractRegistration<iKMODChassisInputDeviceExpert> interface {
    "nKVMEX100::iKMODChassisInputDeviceExpert"
};

}

tExpert::tKMODChassisAIDeviceExpert()
    : _collectors{{attributes::aiStatus1Reported, attributes::aiStatus1Channels},
                  {attributes::aiStatus2Reported, attributes::aiStatus2Channels},
                  {attributes::aiStatus3Reported, attributes::aiStatus3Channels},
                  {attributes::aiStatus4Reported, attributes::aiStatus4Channels},
                  {attributes::aiStatus5Reported, attributes::aiStatus5Channels},
                  {attributes::aiStatus6Reported, attributes::aiStatus6Channels},
                  {attributes::aiStatus7Reported, attributes::aiStatus7Channels},
                  {attributes::aiStatus8Reported, attributes::aiStatus8Channels},
                  {attributes::aiStatus9Reported, attributes::aiStatus9Channels},
                  {attributes::aiStatus10Reported, attributes::aiStatus10Channels},
                  {attributes::aiStatus11Reported, attributes::aiStatus11Channels},
                  {attributes::aiStatus12Reported, attributes::aiStatus12Channels}}
{}

tExpert::~tKMODChassisAIDeviceExpert() = default;

void* tExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iKMODChassisInputDeviceExpert, iTerminalProviderExpert, iControlProviderExpert, iCapsProvider>(
        this, key);
}

bool tExpert::isReady(tStatus2& status) const
{
    if (!_initialized) report(status, statuses::missingObject);
    return !status.isError();
}

void tExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    if (_context.task) forgetEarlierTask();
    _context.openChassis(task, std::move(configuration), status);
    if (!status.isError() && !_context.product->aiCaps.chassis) report(status, statuses::productNotFound);
    if (status.isError()) return;

    addAttributes(status);
    initializeSubsystem(status);
    _waiting.initialize(task);
    _dma.initialize(status);
    if (caps().singlePoint) _singlePoint.initialize(status);
    _link.initialize(_context, status);
    runProductInstaller(tableColumn::aiDevice, *_context.product, _attributes, status);

    const uint32_t subsystemID = _subsystem.getSettingsID();
    _filterLines.initialize(_context, subsystemID, true, status);
    _syncMonitor.initialize(_context, tEnvironmentID::userMode(), subsystemID, status);
    _timing.initialize(_context, _digitizer.channels, _subsystem, _filterLines, status);
    if (_context.chassisCaps().watchdog) _watchdog.initialize(task, _context.chassis, status);
    _routableResource.initialize(_context, subsystemID, status);

    for (iDeviceExpert* module : _modules)
        if (iTimingExpert* timing = timingExpertOf(*module, status)) _timing.addModuleTimingExpert(*timing, status);
    _initialized = !status.isError();
}

void tExpert::forgetEarlierTask()
{
    _initialized = false;
    _transfer = nullptr;
    _waiting.setSupervisorID(noRuntimePrimitiveID);
    // In place, because the modules and the transfers point to it.
    std::destroy_at(&_timing);
    std::construct_at(&_timing);
    _subsystem.settings.subsystem = {};
    _subsystem.settings.data = {};
}

void tExpert::addAttributes(tStatus2& status)
{
    _attributes.initialize(_context.task, hashes::tKMODChassisAIDeviceExpertAttributeHash{}, status);
    _attributes.addAttributes(listOf(&_bufferSize, &_onboardBufferSize, &_overwriteMode, &_waitMode, &_waitTime,
                                     &_syncUnlock.unlocked, &_syncUnlock.channels,
                                     caps().singlePoint ? &_singlePointSetting : nullptr),
                              status);
    for (tKMODChassisStatusCollectorSubExpert& collector : _collectors)
        collector.initialize(_modules, _attributes, status);
}

void tExpert::initializeSubsystem(tStatus2& status)
{
    _subsystem.initialize(*_context.task, tEnvironmentID::kernelMode(), caps().subsystemSupervisor, status);
    nKVMRX100::tTalsaAISubsystemData& data = _subsystem.settings.data;
    data.simulated = _context.simulated;
    data.hasWatchdog = _context.chassisCaps().watchdog != nullptr;
    data.engineMask = inputEngineMask(_context);
}

void tExpert::setParentExpert(iDeviceExpert& parent, tStatus2& status)
{
    if (!status.isError()) _parent = &parent;
}

void tExpert::addChildExpert(iDeviceExpert& module, tStatus2& status)
{
    if (!isReady(status)) return;
    iTimingExpert* timing = timingExpertOf(module, status);
    if (!timing) return;
    if (!_modules.tryAppend(&module)) report(status, statuses::outOfMemory);
    _timing.addModuleTimingExpert(*timing, status);
}

iChannelExpert* tExpert::createChannel(const tCaseInsensitiveWString& name,
                                       const tPhysicalChannelConfigurationItr& place, tStatus2& status)
{
    if (!isReady(status) || !checkAllocation(name, status)) return nullptr;
    iChannelExpert* parent =
        _parent ? _parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status) : nullptr;
    if (status.isError()) return nullptr;

    iChannelExpert* channel =
        _digitizer.createChannelExpert(name, place.getPhysicalChannelConfigurationRef(), parent, status);
    if (!channel && _parent) withOwnStatus(status, [&](tStatus2& own) { _parent->disableChannel(name, own); });
    return channel;
}

void tExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    removeChannel(_digitizer.channels, name, status);
    if (_parent && !status.isError()) _parent->disableChannel(name, status);
}

void tExpert::exportDeviceAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

void tExpert::analyzeChannels(tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    _digitizer.moveGroundReferenceChannelFirst(status);
}

void tExpert::analyzeTiming(tStatus2& status)
{
    if (!isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    for (iDeviceExpert* module : _modules) module->analyzeTiming(status);
    _timing.verify(status);
    const auto timingType = valueOfAttribute<int32_t>(_timing, attributes::sampleTimingType, status);
    if (timingType == values::sampleTimingType::onDemand)
        _syncMonitor.verifyUnclocked(timingType, _digitizer.channels, status);
}

tObject* tExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (wanted == staticGetClass<iTerminalProviderExpert>() || wanted == staticGetClass<iControlProviderExpert>() ||
        wanted == staticGetClass<iCapsProvider>())
        return this;
    if (wanted == staticGetClass<iTimingExpert>() || wanted == staticGetClass<iSupportedSyncStrategies>())
        return &_timing;
    if (!_initialized) return nullptr;
    if (wanted == staticGetClass<iWaitForValidTimestamp>() && _context.keepsTime()) return &_timing;
    return wanted == staticGetClass<iWaitForNextSampleClockExpert>() ? &_waiting : nullptr;
}

iAttribute* tExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError() || !_initialized) return nullptr;
    if (_syncUnlock.holds(id))
        return _syncMonitor.queryUnlockAttribute(_syncUnlock, id, _timing, _digitizer.channels, status);
    for (const tKMODChassisStatusCollectorSubExpert& collector : _collectors)
        if (collector.ownsAttribute(id) && !collector.servesAttribute(id, status)) return nullptr;
    return _attributes.getAttributePtr(id, status);
}

uint16_t tExpert::getSlotMask(tStatus2& status)
{
    return slotMaskOf(_digitizer.channels, status);
}

const nKVMRX100::tProductDescriptor* tExpert::getProductDescriptor(tStatus2& status)
{
    return status.isError() ? nullptr : _context.product;
}

void tExpert::addTerminals(tTerminalList& terminals, bool& handled, tStatus2& status)
{
    if (_transfer) _transfer->addTerminals(terminals, handled, status);
}

void tExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _watchdog.addCommitControlOperations(list, status);
    _timing.addCommitControlOperations(list, status);
    addOperationsOfModules(_modules, tOrder::asAdded, tPhase::commit, list, status);
    addOperation(list, _subsystem, code::commit, status);
    _transfer->addControlOperations(tPhase::commit, list, status);
    _timing.addLastCommitControlOperations(list, status);
}

void tExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _watchdog.addStartControlOperations(list, status);
    addOperationsOfModules(_modules, tOrder::asAdded, tPhase::start, list, status);
    if (!transferStartsAfterTiming()) _transfer->addControlOperations(tPhase::start, list, status);
    addOperation(list, _subsystem, controls::primitive::armAISubsystem, status);
    _timing.addStartControlOperations(list, status);
    addOperation(list, _subsystem, code::prepareStart, status);
    _timing.addLastStartControlOperations(list, status);
    if (transferStartsAfterTiming())
        _transfer->addControlOperations(tPhase::start, list, status);
    else
        addOperation(list, _subsystem, code::start, status);
    _syncMonitor.addControlOperations(tPhase::start, list, status);
}

void tExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _syncMonitor.addControlOperations(tPhase::stop, list, status);
    if (transferStartsAfterTiming())
        _transfer->addControlOperations(tPhase::stop, list, status);
    else
        addOperation(list, _subsystem, code::stop, status);
    _timing.addStopControlOperations(list, status);
    addOperation(list, _subsystem, code::finishStop, status);
    _timing.addPostStopControlOperations(list, status);
    if (!transferStartsAfterTiming()) _transfer->addControlOperations(tPhase::stop, list, status);
    addOperationsOfModules(_modules, tOrder::reversed, tPhase::stop, list, status);
    _watchdog.addStopControlOperations(list, status);
}

void tExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    if (status.isError() || !_transfer) return;
    _transfer->addControlOperations(tPhase::uncommit, list, status);
    addOperation(list, _subsystem, code::uncommit, status);
    addOperationsOfModules(_modules, tOrder::reversed, tPhase::uncommit, list, status);
    _timing.addUncommitControlOperations(list, status);
    _watchdog.addUncommitControlOperations(list, status);
}

}
