/*
 * Does the work that the device experts of analog and counter input have in common, around a
 * subsystem record that the derived class supplies. In a compile, _beginCompile clears the
 * parameters and claims the engine, _readAcquisition adds rate and sample counts, and
 * _compileTransfer adds the channels' wishes and runs the transfer. All of them share _parameters,
 * so _beginCompile has to come first. Afterwards addControlOperations lists what the modules,
 * timing, transfer and subsystem do at each step of the task, in an order that the hardware
 * depends on.
 */
#include "kvmiox/talsa/input/tChassisInputDeviceExpert.h"

#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/input/tInputSampleClock.h"
#include "kvmiox/talsa/tChassisChannelExpert.h"
#include "kvmiox/talsa/transferChoice.h"

using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

const tAbstractRegistration<iKMODChassisInputDeviceExpert> inputDevice{"nKVMEX100::iKMODChassisInputDeviceExpert"};

}

void* tChassisInputDeviceExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iKMODChassisInputDeviceExpert, tChassisDeviceExpert, iCapsProvider>(this, key);
}

void tChassisInputDeviceExpert::_addAttributes(tAttributeHash hash, std::span<const tStatusIDs> collected,
                                               tStatus2& status)
{
    _initializeAttributes(hash, collected, status);
    _attributes.addAttributes(listOf(&_bufferSize, &_onboardBufferSize, &_overwriteMode, &_waitMode, &_waitTime),
                              status);
}

void tChassisInputDeviceExpert::_initializeSubsystem(nKVMRX100::tTalsaAISubsystemData& data, uint32_t engineMask,
                                                     tStatus2& status)
{
    data.simulated = _context.simulated;
    data.hasWatchdog = _context.chassisCaps().watchdog != nullptr;
    data.engineMask = engineMask;

    // The watchers, the filter lines and the routable resource are all tied to the subsystem by
    // this ID, so the record must have been given it before.
    const uint32_t subsystemID = _subsystemRecord().getSettingsID();
    _initializeWatchers(subsystemID, status);
    _filterLines.initialize(_context, subsystemID, true, status);
    _routableResource.initialize(_context, subsystemID, status);
}

void tChassisInputDeviceExpert::addChildExpert(iDeviceExpert& module, tStatus2& status)
{
    // A module brings its own timing expert along, which the chassis's timing expert must know
    // too. When _addModule answers null, there is none to pass on.
    if (iTimingExpert* timing = _addModule(module, status)) _timingExpert()->addModuleTimingExpert(*timing, status);
}

void tChassisInputDeviceExpert::_beginCompile(nKVMRX100::tTalsaAISubsystemData& data, std::string_view subsystemName,
                                              uint32_t engineCount, uint32_t moduleRecordID, tStatus2& status)
{
    // Wipes out the results of an earlier compile. The data ID stays empty until a transfer has
    // answered with its own.
    _parameters = {};
    data.controllerTransferValue = specialValue::none;
    data.dataID = noRuntimePrimitiveID;
    claimInputEngine(data, _context, subsystemName, _timingExpert()->getTimingEngineIndex(status), engineCount, status);

    // The list is built anew in each compile, in the order of the modules. Modules without the
    // value or without a record are left out: records 7, none and 9 give the list 7, 9.
    data.frontEndOrCounterIDs.clear();
    for (iDeviceExpert* module : _modules)
    {
        const auto record = moduleValue<uint32_t>(*module, moduleRecordID, status);
        if (record && *record != noRuntimePrimitiveID) data.frontEndOrCounterIDs.append(*record);
    }
    // One check after the loop covers all the appends.
    checkAllocation(data.frontEndOrCounterIDs, status);
    // What the user leaves open follows from the transfer, and so an earlier one has no part in it.
    const auto returnUnlessSetByUser = [&](auto& attribute) {
        if (!attribute.isSetByUser()) returnToWish(attribute, status);
    };
    returnUnlessSetByUser(_bufferSize);
    returnUnlessSetByUser(_overwriteMode);
    returnUnlessSetByUser(_waitMode);
    // These three belong to the channels, and a transfer may have changed them, so they too go
    // back to what the user asked for before the transfer sees them.
    followUser(_channels, &tChassisChannelExpert::mechanism, status);
    followUser(_channels, &tChassisChannelExpert::usbRequestSize, status);
    followUser(_channels, &tChassisChannelExpert::usbRequestCount, status);
}

// Copies the timing into the parameters and answers the sample timing type. It has to follow
// _beginCompile, which would reset what is stored here.
int32_t tChassisInputDeviceExpert::_readAcquisition(tInputSampleClock& clock, tStatus2& status)
{
    tMIOAttributeMap& timing = _timingExpert()->attributeMap();
    const f64k rate = clock.getCoercedRate(status);
    // The highest possible rate stands in for that of an external clock which nobody has told.
    _parameters.rate = rate.isSet() ? rate : clock.maximumRate.getValue(status);
    _parameters.samplesPerChannel = valueOfAttribute<uint64_t>(timing, id::samplesPerChannel, status);
    _parameters.pretriggerSamples = _timingExpert()->getPretriggerSampleCount(status);
    _parameters.exportedSignalLine = valueOfAttribute<uint32_t>(timing, id::exportedSignalLine, status);
    return valueOfAttribute<int32_t>(timing, id::sampleTimingType, status);
}

// Refuses two combinations, which can't both occur. Sleeping is refused when canSleep is false.
// waitMode0 is refused when canSleep is true but canSpinOnBuffer is false. Without canSleep,
// waitMode0 passes whatever canSpinOnBuffer says. The mechanism, timing type and buffer size only
// serve to explain the error.
void tChassisInputDeviceExpert::_checkWaitMode(bool canSleep, bool canSpinOnBuffer, uint32_t mechanismID,
                                               int32_t mechanism, tStatus2& status)
{
    using namespace values::waitMode;
    const int32_t wanted = _waitMode.getValue(status);
    const uint64_t size = _bufferSize.getValue(status);
    const auto timingType = valueOfAttribute<int32_t>(_timingExpert()->attributeMap(), id::sampleTimingType, status);

    if (!canSleep && wanted == values::waitMode::sleep)
        refuseSleeping(status)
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

// The transfer must have been picked already, as there is no check for null here. The wishes are
// stored first because compile reads them from the shared parameters and may change them, and
// commit comes after compile has settled the settings.
void tChassisInputDeviceExpert::_compileTransfer(const tTransferValues& channels, tStatus2& status)
{
    _parameters.condition = channels.condition;
    _parameters.usbRequestSize = channels.usbRequestSize;
    _parameters.usbRequestCount = channels.usbRequestCount;
    _transfer->compile(status);
    _transfer->commit(status);
}

void tChassisInputDeviceExpert::_commitCompanionRecords(tStatus2& status)
{
    _filterLines.commitAttachments(status);
    _link.commit(status);
    _commitWatchers(status);
    _routableResource.commit(status);
}

// The caps are answered here, and everything else is left to the base class, as is any question
// asked while the status holds an error.
tObject* tChassisInputDeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (!status.isError() && wanted == staticGetClass<iCapsProvider>()) return this;
    return tChassisDeviceExpert::queryExpertInterface(wanted, status);
}

uint16_t tChassisInputDeviceExpert::getSlotMask(tStatus2& status)
{
    return slotMaskOf(_channels, status);
}

const nKVMRX100::tProductDescriptor* tChassisInputDeviceExpert::getProductDescriptor(tStatus2& status)
{
    return status.isError() ? nullptr : _context.product;
}

// Whoever receives is ready before somebody sends. So a start goes from the modules and the host's buffer to the
// engine, and stop and uncommit go the opposite way of start and commit.
void tChassisInputDeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // Until a transfer is picked there is nothing to run, and the list stays as it was.
    if (status.isError() || !_transfer) return;
    // Timing and subsystem take the step as an argument, because start and stop also put them
    // through prepareStart and finishStop. The transfer and the modules only ever get the step
    // that was asked for.
    const auto addTiming = [&](tStep its) { _timingExpert()->addControlOperations(its, list, status); };
    const auto addTransfer = [&] { _transfer->addControlOperations(step, list, status); };
    const auto addSubsystem = [&](tStep its) { addOperation(list, _subsystemRecord(), its, status); };
    const auto addModules = [&](tOrder order) { addOperationsOfModules(_modules, order, step, list, status); };
    // Uncommit below is the exact reverse of this order, from the transfer back to the watchdog. A
    // change to one needs the same change in the other.
    if (step == tStep::commit)
    {
        _watchdog.addControlOperations(step, list, status);
        addTiming(step);
        addModules(tOrder::asAdded);
        addSubsystem(step);
        addTransfer();
    }
    if (step == tStep::start)
    {
        addModules(tOrder::asAdded);
        // The transfer has one of two places. Normally it starts here, ahead of the engine, and
        // the subsystem's start comes later. If it starts after the timing, it takes the place of
        // the subsystem's start, which is then left out, though the subsystem still gets its
        // prepareStart.
        if (!transferStartsAfterTiming()) addTransfer();
        _addArmingOperations(list, status);
        // The triggers are armed and the sync pulse is sent before the engine becomes ready.
        addTiming(tStep::prepareStart);
        addSubsystem(tStep::prepareStart);
        // A trigger at a time is armed only now, when the engine can heed it.
        addTiming(step);
        // The stream of a controller sets its engine off itself.
        transferStartsAfterTiming() ? addTransfer() : addSubsystem(step);
        _syncMonitor.addControlOperations(step, list, status);
    }
    // Mirrors the start: the sync monitor, last to start, stops first, and the modules stop last
    // and in reverse. The subsystem and the timing each stop before either of them gets
    // finishStop. A transfer that was started ahead of the engine stops only after that, so that
    // it can still receive while the engine winds down.
    if (step == tStep::stop)
    {
        _syncMonitor.addControlOperations(step, list, status);
        // Must make the same choice as the start, so that whichever of the two set the engine off
        // also halts it.
        transferStartsAfterTiming() ? addTransfer() : addSubsystem(step);
        addTiming(step);
        addSubsystem(tStep::finishStop);
        addTiming(tStep::finishStop);
        if (!transferStartsAfterTiming()) addTransfer();
        addModules(tOrder::reversed);
    }
    if (step == tStep::uncommit)
    {
        addTransfer();
        addSubsystem(step);
        addModules(tOrder::reversed);
        addTiming(step);
        _watchdog.addControlOperations(step, list, status);
    }
}

}
