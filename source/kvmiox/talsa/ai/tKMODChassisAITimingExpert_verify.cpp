// Decides the timing of an analog-input task: its segment and engine, its triggers, who makes its clock, and at last a
// rate that suits all modules.
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"
#include "kvmiox/talsa/input/iKMODCartridgeAnalogTriggerSubExpert.h"

namespace nKVMEX100
{
namespace
{

namespace triggerType = values::triggerType;

// Answers the ID of the attribute that names the channels which an edge trigger watches, or 0 for any other type.
uint32_t edgeSourceID(int32_t type, uint32_t ofSingleEdge, uint32_t ofMultiEdge)
{
    return type == triggerType::analogEdge ? ofSingleEdge : type == triggerType::analogMultiEdge ? ofMultiEdge : 0;
}

}

void tKMODChassisAITimingExpert::analyzeTiming(tStatus2& status)
{
    verifyAll(true, status);
}

// Each step builds on those before it, so their order matters.
void tKMODChassisAITimingExpert::verifyAll(bool withTriggers, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    // Whether the task can start at a time depends on its sync domain.
    _timeSync.joinSyncDomain(status);
    _clock.source.retrieval = nullptr;
    // Segment and engine are part of the names of terminals, which most other steps build.
    if (_context->chassisCaps().segments > 1) followSegment(selectSegment(status), status);

    _engine.set(attributeState::setByExpert, _requestedEngine.userDesiredValue, status);
    _triggerRoutes.settings.sourceDriverID = _sourceControllerID.userDesiredValue;
    handTimingTypeToModules(status);
    checkModulesCanPause(status);

    if (!_timeSync.ownsSyncDomain() && !_timeSync.sharesSyncDomain() && !_context->simulated) _startTime.refuse(status);
    // A start time makes the start trigger one at a time, so it comes before the triggers.
    _startTime.verify(_timeSync.ownsSyncDomain(), !_modules.deltaSigma.empty(), status);
    if (withTriggers) _triggers.verify(status);
    // The triggers may need the cartridge timer, and that changes where clock and sync pulse come from.
    decideCartridgeTimer(status);

    // Each module gets its timebase and the source of its clock before it is asked for a rate.
    const tWideView engineSampleClock = _engineTerminal(tEngineSignal::sampleClock, status);
    clockDeltaSigmaModules(engineSampleClock, status);
    clockOtherModules(engineSampleClock, status);
    // A task that was told a rate, but no timing type, has become a clocked one only now.
    _timeSync.verifyTimestamps(status);
    if (_deltaSigma.hasChannels) _syncPulse.chooseDeferredSource(_timer.isInUse(), status);
    handTimebaseExportsToMaster(status);
    verifySampleClock(status);

    _verifyTriggersHaveClock(status);
    _acquisition.verify(_context->product->aiCaps.chassis->sampleLimits,
                        desiredValueOfAttribute<int32_t>(_attributes, attributes::referenceTriggerType, status),
                        status);
    _attachEngineRetrieval(!isSet(_requestedEngine), status);
    // Delta-sigma modules run from a timebase with a name of its own, which doesn't depend on the engine.
    if (_deltaSigma.hasChannels) _timebase.terminal.retrieval = nullptr;
    // The modules know their delays only now that the rate is settled.
    if (!_modules.deltaSigma.empty()) _syncPulse.mergeModuleDelays(parts(), waitAddedForTimer(status), status);
    if (const f64k rate = _clock.getCoercedRate(status); rate.isSet()) _verifiedRate = rate.getValue(status);
}

// Each segment has timing engines of its own. The task takes one in the segment where a module watches for its trigger,
// or else where a delta-sigma module makes its sample clock, or else in the first with channels. Answers whether there
// are channels in both segments.
bool tKMODChassisAITimingExpert::selectSegment(tStatus2& status)
{
    const nKVMRX100::tChassisCaps& backplane = _context->chassisCaps();
    const uint32_t withChannels = slotMaskOf(*_channels, status);
    uint32_t deltaSigma = 0;
    for (const auto* module : _modules.deltaSigma) deltaSigma |= bitOfSlot(module->getContext().slotIndex);
    const iKMODCartridgeAITimingExpert* watcher = findTriggerSourceModule(status);
    if (status.isError()) return false;

    const uint8_t first = firstSegmentWith(withChannels, backplane).value_or(_segment);
    _setSegment(watcher ? static_cast<uint8_t>(watcher->getContext().segment())
                        : firstSegmentWith(withChannels & deltaSigma, backplane).value_or(first),
                status);

    const bool both = spanBothSegments(withChannels, backplane);
    if (!status.isError()) _subsystem->data.bothSegments = both;
    return both;
}

// Only modules with a reference clock pace a task by their timer, so only their triggers matter here. A reference
// trigger comes before a start trigger. Null when no such module watches the trigger.
iKMODCartridgeAITimingExpert* tKMODChassisAITimingExpert::findTriggerSourceModule(tStatus2& status)
{
    if (status.isError() || _modules.withReferenceClock.empty()) return nullptr;
    const int32_t referenceType = getReferenceTriggerType(status);
    const uint32_t sourceID =
        referenceType != triggerType::none
            ? edgeSourceID(referenceType, attributes::referenceTriggerAnalogEdgeSource,
                           attributes::referenceTriggerMultiEdgeSources)
            : edgeSourceID(_triggers.start.getTriggerType(status), attributes::startTriggerAnalogEdgeSource,
                           attributes::startTriggerMultiEdgeSources);
    const auto* source = sourceID ? typedAttribute<tCaseInsensitiveWString>(_attributes, sourceID, status) : nullptr;
    if (!source) return nullptr;

    for (iKMODCartridgeAITimingExpert* module : _modules.withReferenceClock)
    {
        auto* trigger = castTo<iKMODCartridgeAnalogTriggerSubExpert>(
            module->queryInterface(staticGetClass<iKMODCartridgeAnalogTriggerSubExpert>(), status));
        if (trigger && trigger->isTriggerSourceServed(*source, status) && !status.isError()) return module;
    }
    return nullptr;
}

void tKMODChassisAITimingExpert::followSegment(bool bothSegments, tStatus2& status)
{
    if (status.isError()) return;
    _syncPulse.setSegment(_segment, bothSegments);
    _timerRouting.timebaseRoute.setSegment(_segment);
    _timerRouting.timebaseRoute.setCrossSegmentRouting(bothSegments);
    _followSegment(_clock, _subsystem->subsystem.timing.engine, _subsystem->subsystem.control, bothSegments, status);
}

void tKMODChassisAITimingExpert::handTimingTypeToModules(tStatus2& status)
{
    // Delta-sigma modules know only the sample clock, and a task that has them is refused without a rate. So it doesn't
    // fall back to being on demand here.
    const f64k rate = _clock.getRequestedRate(status);
    if (rate.isSet() || _modules.deltaSigma.empty()) _defaultTimingType(rate, status);
    const tEnumAttribute& type = _acquisition.timingType;
    for (iKMODCartridgeAITimingExpert* module : _modules.all)
    {
        if (auto* its = optionalAttribute<int32_t>(*module, type.getID(), status))
        {
            if (!isSet(type)) return;
            its->set(attributeState::setByExpert, type.userDesiredValue, status);
        }
        auto* role = optionalAttribute<int32_t>(*module, _syncRole.getID(), status);
        if (role && isSet(_syncRole)) role->set(attributeState::setByExpert, _syncRole.userDesiredValue, status);
    }
}

void tKMODChassisAITimingExpert::checkModulesCanPause(tStatus2& status)
{
    const int32_t type = desiredValueOfAttribute<int32_t>(_attributes, attributes::pauseTriggerType, status);
    if (type == triggerType::none) return;
    for (const auto* module : _modules.all)
        if (!aiCapsOf(*module).canPause)
            report(status, statuses::attributeNotSupported)
                .item(reportItem::deviceGUID, module->getContext().device)
                .setting(attributes::pauseTriggerType, type);
}

void tKMODChassisAITimingExpert::decideCartridgeTimer(tStatus2& status)
{
    _timer.decide(parts(), status);
    if (status.isError()) return;
    for (iKMODCartridgeAITimingExpert* module : _modules.all) module->setUsesCartridgeTimer(_timer.isInUse());
    if (_context->chassisCaps().segments > 1)
        _subsystem->subsystem.control.overflowError =
            _timer.isInUse() ? statuses::timerOverflow : statuses::inputOverflow;
    _timer.verifyRecords(parts(), status);
}

// One delta-sigma module makes the sample clock for all. It goes into the chassis's engine, and from there to every
// module.
void tKMODChassisAITimingExpert::clockDeltaSigmaModules(tWideView engineSampleClock, tStatus2& status)
{
    if (status.isError()) return;
    _deltaSigma = distributeDeltaSigmaTimebase(parts(), engineSampleClock, status);
    if (_deltaSigma.usesReferenceClock && _timer.isInUse())
        _timerRouting.chooseModule(parts(), findTriggerSourceModule(status));
    else
        _timerRouting.chooseNone();
    if (_deltaSigma.hasChannels) _syncPulse.resolveSource(parts(), _timerRouting.module(), status);
}

void tKMODChassisAITimingExpert::clockOtherModules(tWideView engineSampleClock, tStatus2& status)
{
    if (_modules.sampleClocked.empty()) return;
    handToModules<int32_t>(_modules.sampleClocked, attributes::sampleClockActiveEdge, values::edge::rising, status);
    handToModules<tCaseInsensitiveWString>(_modules.sampleClocked, attributes::sampleClockSource,
                                           _qualified(engineSampleClock, status), status);
}

// A timebase is exported by the module that leads the delta-sigma modules. A task without them can't export its
// timebase.
void tKMODChassisAITimingExpert::handTimebaseExportsToMaster(tStatus2& status)
{
    const tTextListAttribute& exports = _timebase.exportTerminals;
    const auto exportsOf = [&](iKMODCartridgeAITimingExpert& module) {
        return optionalAttribute<tVector<tCaseInsensitiveWString>>(module, exports.getID(), status);
    };
    // Another module may have led before, or this one with other exports.
    for (iKMODCartridgeAITimingExpert* module : _modules.deltaSigma)
        if (auto* its = exportsOf(*module)) returnToWish(*its, status);
    if (!namesAnyTerminal(exports.userDesiredValue)) return;
    if (auto* ofMaster = _deltaSigma.master ? exportsOf(*_deltaSigma.master) : nullptr)
        ofMaster->setValueIfChanged(exports.userDesiredValue, status);
    else
        report(status, statuses::attributeNotSupported).attribute(reportItem::firstAttributeID, exports.getID());
}

void tKMODChassisAITimingExpert::verifySampleClock(tStatus2& status)
{
    if (status.isError()) return;
    const bool moduleIsTimebase = !_modules.withReferenceClock.empty();
    _clock.conditions = {.timingType = _acquisition.timingType.userDesiredValue,
                         .sharesTimebase = _deltaSigma.isShared,
                         .hasDeltaSigma = _deltaSigma.hasChannels,
                         .moduleIsTimebase = moduleIsTimebase,
                         .clockedByModule = moduleIsTimebase && _timer.isInUse()};
    _clock.verify(status);
}

// The seconds that the start has to wait beyond the modules' own delay. A cartridge timer that waits for no trigger
// needs one sample period more after the sync pulse.
double tKMODChassisAITimingExpert::waitAddedForTimer(tStatus2& status)
{
    if (!_timer.isInUse() || getReferenceTriggerType(status) != triggerType::none ||
        _triggers.start.getTriggerType(status) != triggerType::none)
        return 0;
    const f64k rate = _clock.getRequestedRate(status);
    return rate.isSet() ? 1 / rate.getValue(status) : 0;
}

}
