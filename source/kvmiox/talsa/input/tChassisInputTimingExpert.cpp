/*
 * Carries the part of input timing that analog and counter tasks share: it registers the
 * acquisition and export attributes, settles a default timing type, fills the engine's record, and
 * answers which chassis or module holds an attribute. _initialize has to come before the compile
 * steps, because it supplies the filter lines that _followSegment reaches through a plain pointer.
 * The module experts are held as bare pointers in the order of their arrival, and that one list
 * feeds the record's controller IDs, the look-ups and the export.
 */
#include "kvmiox/talsa/input/tChassisInputTimingExpert.h"

#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/talsa/input/tInputSampleClock.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

const tAbstractRegistration<iKMODChassisInputTimingExpert> inputTiming{"nKVMEX100::iKMODChassisInputTimingExpert"};

// Relies on the numeric order of the attribute IDs. A filter attribute numbered outside these two
// ranges would no longer depend on whether the chassis has filter lines.
bool isOfFilter(uint32_t attribute)
{
    return (attribute >= id::sampleClockFilterEnable && attribute <= id::armStartTriggerFilterSecondEnable) ||
           (attribute >= id::referenceTriggerFilterEnable && attribute <= id::referenceTriggerFilterSecondEnable);
}

}

tChassisInputTimingExpert::tChassisInputTimingExpert(const tPlaces& places)
    : tContainerlessTimingExpert(places.containers), tChassisTimingExpert(tEngineSide::input, places.unknownTimestamp),
      _places(places)
{}

void* tChassisInputTimingExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iKMODChassisInputTimingExpert, tChassisTimingExpert>(this, key);
}

void tChassisInputTimingExpert::_initialize(const tExpertContext& context, tAttributeHash hash, uint32_t subsystemID,
                                            tFilterLines& filterLines, tStatus2& status)
{
    tChassisTimingExpert::_initialize(context, hash, subsystemID, status);
    _filterLines = &filterLines;
    _attributes.addAttributes(_acquisition.attributeList(), status);
    _attributes.addAttributes(listOf(&_requestedEngine, &_exportedSignalLine, &_exportedSignal), status);
}

void tChassisInputTimingExpert::_addModule(iTimingExpert& module, tStatus2& status)
{
    // Only the pointer is kept, so the module expert has to stay alive as long as this one uses
    // its list.
    if (!status.isError() && !_moduleExperts.tryAppend(&module)) report(status, statuses::outOfMemory);
}

void tChassisInputTimingExpert::_followSegment(tInputSampleClock& clock, nKVMRX100::tTimingEngineRecord& engine,
                                               nKVMRX100::tScanFormat& control, bool bothSegments, tStatus2& status)
{
    // The error check comes first because _filterLines is still null if _initialize hasn't run.
    // After it, filter lines, triggers, clock and both records get the same segment in one go, so
    // that none of them keeps the segment of an earlier compile.
    if (status.isError()) return;
    _filterLines->setSegment(_segment);
    _triggers.setSegment(_segment, bothSegments);
    clock.setSegment(_segment, bothSegments);
    engine.segment = control.segment = _segment;
    engine.bothSegments = control.bothSegments = bothSegments;
}

void tChassisInputTimingExpert::_defaultTimingType(f64k requestedRate, tStatus2& status)
{
    using namespace values::sampleTimingType;
    tEnumAttribute& type = _acquisition.timingType;
    const auto* divisor = typedAttribute<uint32_t>(_attributes, id::sampleClockTimebaseDivisor, status);
    // A timebase divisor counts as a wish for a clock, just like a rate: with only the divisor set
    // the task becomes clocked, with neither it is on demand.
    if (!divisor || type.isSetByUser()) return;
    type.set(attributeState::setByExpert, requestedRate.isSet() || isSet(*divisor) ? sampleClock : onDemand, status);
}

void tChassisInputTimingExpert::_verifyTriggersHaveClock(tStatus2& status)
{
    if (!_acquisition.isOnDemand(status)) return;
    for (const uint32_t type : {id::startTriggerType, id::pauseTriggerType, id::referenceTriggerType})
        _refuseUnclockedTrigger(type, {}, status);
}

void tChassisInputTimingExpert::_fillRecord(nKVMRX100::tTimingEngineRecord& engine,
                                            nKVMRX100::tTalsaAISubsystemData& data, tStatus2& status)
{
    if (status.isError()) return;
    _acquisition.fill(engine, getReferenceTriggerType(status), status);
    engine.firstChassisOption = 0;
    engine.secondChassisOption = 1;
    engine.thirdChassisOption = 0;

    // Without a line there is nothing to export, so the signal attribute isn't even read and 0
    // takes its place. The line goes both to the trigger routes and to the subsystem's data, and
    // the code derived from the signal both to the routes and to the engine, so these have to be
    // written together.
    const uint32_t line = _exportedSignalLine.getValue(status);
    const int32_t signal = line == specialValue::none ? 0 : _exportedSignal.getValue(status);
    const uint8_t signalCode = signal == values::signal::sampleClock ? 1 : signal == values::signal::signal2 ? 2 : 0;
    _triggerRoutes.settings.lineIndex = data.exportedSignalLine = line;
    _triggerRoutes.settings.signalCode = signalCode;
    engine.exportedSignalKind = signalCode;

    // Emptied first, since a second compile would otherwise append the same IDs again. Modules
    // without the attribute or without a record are skipped, so positions in this list don't match
    // those in _moduleExperts.
    data.moduleTimingControllerIDs.clear();
    for (iTimingExpert* module : _moduleExperts)
    {
        const auto record = moduleValue<uint32_t>(*module, id::moduleTimingControllerSettingsID, status);
        if (record && *record != nKVRTL100::noRuntimePrimitiveID) data.moduleTimingControllerIDs.append(*record);
    }
    checkAllocation(data.moduleTimingControllerIDs, status);
}

bool tChassisInputTimingExpert::_isAvailable(uint32_t attribute, tStatus2& status) const
{
    // The filter and export attributes are decided here, before the base class is asked, because
    // they depend on the kind of chassis.
    if (isOfFilter(attribute)) return _context->hasFilterLines();
    if (attribute == id::exportedSignal) return !_context->numbersEngines();
    return tChassisTimingExpert::_isAvailable(attribute, status);
}

bool tChassisInputTimingExpert::_checkInitialized(tStatus2& status) const
{
    if (!_context) report(status, statuses::wrongInterface);
    return !status.isError();
}

uint64_t tChassisInputTimingExpert::getInputBlockSize(tStatus2& status)
{
    return status.isError() ? 0 : blockSize.getValue(status);
}

bool tChassisInputTimingExpert::isEndless(tStatus2& status)
{
    // Answers false on an error, so that a failed query isn't taken for an endless task.
    return !_acquisition.isFinite(status) && !status.isError();
}

uint32_t tChassisInputTimingExpert::getTimingEngineIndex(tStatus2& status)
{
    return status.isError() ? 0 : _engine.userDesiredValue;
}

int32_t tChassisInputTimingExpert::getReferenceTriggerType(tStatus2& status)
{
    return status.isError() ? values::triggerType::none : _triggers.reference.getTriggerType(status);
}

uint32_t tChassisInputTimingExpert::getPretriggerSampleCount(tStatus2& status)
{
    return _acquisition.getPretriggerCount(getReferenceTriggerType(status), status);
}

bool tChassisInputTimingExpert::isUntriggeredSampleClockTiming(tStatus2& status)
{
    return !status.isError() && _acquisition.timingType.getValue(status) == values::sampleTimingType::sampleClock &&
           _triggers.start.getTriggerType(status) == values::triggerType::none;
}

iAttribute* tChassisInputTimingExpert::queryTimingAttributePtr(uint32_t attributeID, tStatus2& status)
{
    if (iAttribute* own = _lookUpOwnAttribute(attributeID, status)) return own;
    // The modules are asked only to find out whether a refusal is due. The answer stays null even
    // if one of them has the attribute.
    for (iTimingExpert* module : _moduleExperts)
        if (module->queryTimingAttributePtr(attributeID, status))
            report(status, statuses::onlyModulesHaveAttribute, _places.attributeOfModules.path,
                   _places.attributeOfModules.line)
                .attribute(reportItem::firstAttributeID, attributeID);
    return nullptr;
}

iAttribute* tChassisInputTimingExpert::queryTimingAttributePtr(uint32_t attributeID,
                                                               const tCaseInsensitiveWString& device, tStatus2& status)
{
    if (!checkAllocation(device, status) || !_context) return nullptr;
    if (device == _context->name) return _lookUpOwnAttribute(attributeID, status);
    iAttribute* found = nullptr;
    for (iTimingExpert* module : _moduleExperts)
    {
        iAttribute* its = module->queryTimingAttributePtr(attributeID, device, status);
        // std::exchange stores the new hit and returns the former one. The first match gets null
        // back and passes; a second match gets the first pointer back and is reported, and the
        // error then turns the final answer into null.
        if (its && std::exchange(found, its))
            report(status, statuses::internalFault, _places.twoModulesOfOneName.path, _places.twoModulesOfOneName.line);
    }
    return status.isError() ? nullptr : found;
}

void tChassisInputTimingExpert::exportTimingAttributes(iObjectWriter& out, tStatus2& status)
{
    tChassisTimingExpert::exportTimingAttributes(out, status);
    for (iTimingExpert* module : _moduleExperts) module->exportTimingAttributes(out, status);
}

// With an ordinary start, prepareStart adds the triggers' preparation, then their start commands,
// then the time synchronisation, and the start step adds nothing. With a start at a time,
// prepareStart adds only the preparation and the synchronisation, and the start commands wait for
// the start step.
void tChassisInputTimingExpert::_addStartOfTriggers(tStep step, tControlList& list, tStatus2& status)
{
    if (step == tStep::prepareStart) _triggers.addControlOperations(step, list, status);
    // A start at a time is armed only when the engine is ready for it.
    if (step == (_triggers.startsAtATime(status) ? tStep::start : tStep::prepareStart))
        _triggers.addControlOperations(tStep::start, list, status);
    if (step == tStep::prepareStart) _timeSync.addControlOperations(step, list, status);
}

}
