/*
 * Holds the attributes, deferred routes and engine that the timing experts of a chassis share, and
 * hands the attributes out on request. _initialize must come first, then the derived expert adds
 * its own attributes, and _install follows to fill in the product's values. A lookup checks
 * whether the attribute applies, has it brought up to date, and then completes terminal names.
 * _driverChoosesEngine decides how names are completed: they are rewritten at lookup if the engine
 * is settled beforehand, and otherwise come from the runtime through _engineRetrieval.
 */
#include "kvmiox/talsa/tChassisTimingExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/transferChoice.h"

namespace nKVMEX100
{

namespace id = attributes;

tChassisTimingExpert::tChassisTimingExpert(tEngineSide side, const tReportPlace& unknownTimestamp)
    : blockSize(side == tEngineSide::input ? id::inputBlockSize : id::outputBlockSize), _side(side),
      _unknownTimestamp(unknownTimestamp), _engineRetrieval(side)
{}

void* tChassisTimingExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iTimingExpert, iSupportedSyncStrategies, iWaitForValidTimestamp, iSyncStrategyTaskInfoProvider>(
        this, key);
}

void tChassisTimingExpert::_initialize(const tExpertContext& context, tAttributeHash hash, uint32_t primitiveID,
                                       tStatus2& status)
{
    _context = &context;
    _attributes.initialize(context.task, hash, status);
    _attributes.addAttributes(listOf(&_engine, &_controllerID, &_sourceControllerID, &_watchdogFlag, &blockSize,
                                     &transferValue1, &transferValue2),
                              status);
    const auto addIfServed = [&](tAttributeList list) {
        for (iAttribute* attribute : list)
            if (_attributes.serves(attribute->getID())) _attributes.addAttribute(*attribute, status);
    };
    addIfServed(listOf(&_segmentAttribute));
    if (context.numbersEngines())
        addIfServed(listOf(&controllerTransferValue, &singlePointSetting1, &singlePointSetting2, &singlePointWaitMode));

    // These are set whether or not the attributes were added to the map above. The members exist
    // either way, and _setSegment, for one, writes the segment without asking.
    controllerTransferValue.setAllValues(specialValue::none, status);
    _segmentAttribute.setAllValues(0, status);
    _controllerID.setAllValues(primitiveID, status);
    // To begin with, the engine's own primitive is also the source of the sample clock.
    _sourceControllerID.setAllValues(primitiveID, status);

    _engineEnd = {primitiveID, _side == tEngineSide::input ? deferredRouteSource::inputTimingEngine
                                                           : deferredRouteSource::outputTimingEngine};
    // The engine stands at both ends, since these routes run into it as well as out of it.
    bindDeferredRoutes(_triggerRoutes, context, _engineEnd, _engineEnd, status);
    // The beginning stays empty, as it isn't settled yet where the start trigger will come from.
    bindDeferredRoutes(_startRoutes, context, {}, _engineEnd, status);
    _engineRetrieval.initialize(context, primitiveID);
}

void tChassisTimingExpert::_install(uint32_t sheetColumn, tStatus2& status)
{
    runProductInstaller(sheetColumn, *_context->product, _attributes, status);
    if (_side == tEngineSide::input) _timeSync.publishSampleClockTimestamp(status);
}

// This needs _context, which _lookUpOwnAttribute therefore checks first. An ID that isn't named
// here counts as available even if there is no such attribute, and the map settles that
// afterwards.
bool tChassisTimingExpert::_isAvailable(uint32_t attributeID, tStatus2&) const
{
    switch (attributeID)
    {
    case id::startTriggerTimescale:
    case id::startTriggerTime:
    case id::startTriggerTimestampEnable:
    case id::startTriggerTimestampTimescale:
    case id::startTriggerTimestamp:
    case id::referenceTriggerTimestampEnable:
    case id::referenceTriggerTimestampTimescale:
    case id::referenceTriggerTimestamp:
    case id::sampleClockTimestampEnable:
    case id::sampleClockTimestampTimescale:
    case id::sampleClockTimestamp: return _context->keepsTime();

    case id::transferValue1:
    case id::transferValue2: return !streamsOverLink(*_context) && !_context->simulated;

    default: return true;
    }
}

iAttribute* tChassisTimingExpert::_lookUpOwnAttribute(uint32_t attributeID, tStatus2& status)
{
    if (status.isError() || !_context || !_isAvailable(attributeID, status)) return nullptr;
    // This comes after the check, so nothing is worked out for an attribute that doesn't apply,
    // and before the attribute is handed out, so the caller finds a current value.
    _bringUpToDate(attributeID, status);
    iAttribute* attribute = _attributes.getAttributePtr(attributeID, status);
    // If the driver chooses the engine, the names are asked of the runtime, and there is no
    // settled engine to write into them here.
    if (attribute && !_driverChoosesEngine) refreshTerminalName(*attribute, status);
    // An attribute whose terminal name couldn't be completed is withheld, so that nobody goes on
    // with an outdated one.
    return status.isError() ? nullptr : attribute;
}

// Names that an attribute holds for a terminal of the task's engine are given that engine and its segment, which may
// have been chosen since.
void tChassisTimingExpert::refreshTerminalName(iAttribute& attribute, tStatus2& status) const
{
    switch (attribute.getID())
    {
    case id::sampleClockSource:
    {
        // Whoever has named a terminal that doesn't exist must still be able to name another.
        tStatus2 naming;
        // Only a lack of memory reaches the caller. Other failures stay in `naming`, and the
        // lookup still hands out the attribute.
        _names().buildSegmentTerminalName(attribute, naming);
        if (naming.code() == statuses::outOfMemory) status.merge(naming);
        return;
    }
    // The name of the timebase takes only the segment, while those below take the engine and its
    // side too.
    case id::sampleClockTimebaseTerminal: return _names().buildSegmentTerminalName(attribute, status);
    case id::sampleClockTerminal:
    case id::startTriggerTerminal:
    case id::referenceTriggerTerminal:
    case id::pauseTriggerTerminal:
        return _names().buildTimingEngineTerminalName(attribute, _engine.currentValue, _side, status);
    }
}

void tChassisTimingExpert::exportTimingAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

// The task takes the first offer that fits. So a common time comes before a mixture of time and cables, and that before
// cables alone.
void tChassisTimingExpert::_offerStrategies(nKVEXL200::iItemAdder<tNarrowString>& names, const tCableStrategies& cables,
                                            size_t deltaSigmaModules, size_t allModules, tStatus2& status) const
{
    // Without a context no strategy that needs a common time is offered, but the others still are.
    const bool byTime = _context && _context->keepsTime();
    // Of 3 modules, 0 of delta-sigma type make noDeltaSigma true, and 3 make onlyDeltaSigma true.
    // With 1 or 2 both are false and only the mixed strategies remain, so nothing is offered if
    // cables.mixed is null.
    const bool noDeltaSigma = deltaSigmaModules == 0;
    const bool onlyDeltaSigma = !noDeltaSigma && deltaSigmaModules == allModules;
    const bool canMix = cables.mixed != nullptr;
    // The order of the rows is the order of preference. canMix ignores the counts, so a mixed
    // strategy is also offered to a task with one kind of module, but after the one made for that
    // kind. With 3 delta-sigma modules of 3, a chassis that keeps time and a mixed cable strategy,
    // the second, third, fifth, sixth, eighth and ninth rows are offered.
    const std::pair<const char*, bool> offers[] = {{"nKVMEX100::tKMODTimeSyncStrategy", byTime && noDeltaSigma},
                                                   {"nKVMEX100::tKMOD_DSATimeSyncStrategy", byTime && onlyDeltaSigma},
                                                   {"nKVMEX100::tKMODMixedTimeSyncStrategy", byTime && canMix},
                                                   {"nKVMEX100::tKMODHybridTimeSyncStrategy", noDeltaSigma},
                                                   {"nKVMEX100::tKMOD_DSAHybridTimeSyncStrategy", onlyDeltaSigma},
                                                   {"nKVMEX100::tKMODMixedHybridTimeSyncStrategy", canMix},
                                                   {cables.withoutDeltaSigma, noDeltaSigma},
                                                   {cables.onlyDeltaSigma, onlyDeltaSigma},
                                                   {cables.mixed, canMix}};
    for (const auto& [className, isOffered] : offers)
    {
        // This must come before the string is made, since the name in a row that isn't offered can
        // be null. A caller that leaves onlyDeltaSigma null must therefore not pass a task made up
        // of delta-sigma modules alone.
        if (!isOffered) continue;
        const tNarrowString name = className;
        if (checkAllocation(name, status)) names.add(name, status);
    }
}

void tChassisTimingExpert::waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                                                 tStatus2& status)
{
    _timeSync.waitForValidTimestamp(kind, timeoutSeconds, out, _unknownTimestamp, status);
}

// The result is null before _initialize and when the status already holds an error, so callers
// must test it. The same goes for getProductDescriptor.
nKVEXL200::iTaskFacade* tChassisTimingExpert::getTaskFacade(tStatus2& status)
{
    return _context && !status.isError() ? _context->task : nullptr;
}

const nKVMRX100::tProductDescriptor* tChassisTimingExpert::getProductDescriptor(tStatus2& status)
{
    return _context && !status.isError() ? _context->product : nullptr;
}

// The attribute is set first. If that fails, _segment and the retrieval keep the old segment, so
// the three don't drift apart. Names built earlier keep the old segment until refreshTerminalName
// renews them.
void tChassisTimingExpert::_setSegment(uint8_t segment, tStatus2& status)
{
    _segmentAttribute.set(attributeState::setByExpert, segment, status);
    if (status.isError()) return;
    _segment = segment;
    _engineRetrieval.setSegment(segment);
}

tWideView tChassisTimingExpert::_engineTerminal(tEngineSignal signal, tStatus2& status) const
{
    // The two sides have naming functions of the same form. The engine is taken from
    // userDesiredValue here, whereas refreshTerminalName takes currentValue.
    const auto terminalOf = _side == tEngineSide::input ? inputEngineTerminal : outputEngineTerminal;
    return terminalOf(signal, _context->chassisCaps().engineScheme, _engine.userDesiredValue, status);
}

tCaseInsensitiveWString tChassisTimingExpert::_qualified(tWideView terminal, tStatus2& status) const
{
    return fullTerminalName(*_context, _context->chassis, terminal, status);
}

// The timing type isn't tested, but only goes into the report. So this may be called only for a
// task known to have no sample clock, as it refuses whatever trigger type isn't none.
void tChassisTimingExpert::_refuseUnclockedTrigger(uint32_t typeID, const tReportPlace& place, tStatus2& status)
{
    const auto type = valueOfAttribute<int32_t>(_attributes, typeID, status);
    const auto timingType = valueOfAttribute<int32_t>(_attributes, attributes::sampleTimingType, status);
    if (type != values::triggerType::none)
        report(status, statuses::triggerNeedsSampleClock, place.path, place.line)
            .attributeWithValue(typeID, type)
            .attributeWithValue(attributes::sampleTimingType, timingType);
}

// This works both ways: with false the retrieval is taken off again, and the attributes stop
// asking the runtime. The flag has to change along with it, since _lookUpOwnAttribute then goes
// back to completing the names itself.
void tChassisTimingExpert::_attachEngineRetrieval(bool driverChooses, tStatus2& status)
{
    if (status.isError()) return;
    _driverChoosesEngine = driverChooses;
    // The source of the sample clock is absent from this list, since it depends on the engine only
    // in some tasks. _attachSourceRetrieval decides that.
    for (const uint32_t attributeID :
         {id::requestedTimingEngine, id::sampleClockTerminal, id::sampleClockTimebaseTerminal, id::startTriggerTerminal,
          id::referenceTriggerTerminal, id::pauseTriggerTerminal})
        if (iAttribute* attribute = _attributes.getAttributePtr(attributeID, status))
            attribute->retrieval = driverChooses ? &_engineRetrieval : nullptr;
}

void tChassisTimingExpert::_attachSourceRetrieval(tTextAttribute& clockSource, tStatus2& status)
{
    // For other sources nothing is attached, and nothing attached earlier is taken off.
    if (_names().isSameTerminal(clockSource.currentValue, u"?/SampleClockTimebase", status))
        clockSource.retrieval = &_engineRetrieval;
}

}
