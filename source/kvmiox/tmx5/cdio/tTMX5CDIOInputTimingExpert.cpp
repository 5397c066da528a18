/*
 * Settles the timing of digital input and fills the record of its timing controller, on top of
 * what tTMX5CDIOTimingExpert does for both directions. Samples are taken on a sample clock or,
 * with change detection, on the event of changing lines, which may first have to be routed from
 * one segment to the other. Clock and reference trigger have to be settled before the controller
 * is committed, since its record takes the pretrigger count from them. The node shared with the
 * device's expert carries the outcome to the stream. Routes are added to the control lists in an
 * order that depends on the step.
 */
#include "kvmiox/tmx5/cdio/tTMX5CDIOInputTimingExpert.h"

#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/format.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/cdio/correlatedParts.h"
#include "kvmiox/tmx5/cdio/attributeHashes.h"

using nKVRTL100::tEnvironmentID;
namespace resourceNames = nKVMRX100::resourceNames;
namespace mechanism = values::dataTransferActiveTransferMode;

namespace nKVMEX100
{
namespace
{

// Goes into reports together with a fixed number that tells the place of the check.
constexpr char sourceFile[] = "source\\kvmiox\\tmx5\\cdio\\tTMX5CDIOInputTimingExpert";

const tRegistration<tTMX5CDIOInputTimingExpert> registration{"nKVMEX100::tTMX5CDIOInputTimingExpert"};

// The driver counts the engines of a chassis in another order than their terminals.
int32_t driversEngineIndex(uint32_t engine, const tExpertContext& context)
{
    // Indexed by the engine and giving the driver's index: engine 0 becomes 1, engine 2 becomes 0,
    // and engine 3 stays 3. An engine outside the table gives anyIndex, as does one beyond the
    // count of a device that numbers its engines, where the index is otherwise passed on
    // unchanged.
    constexpr int32_t ofChassis[] = {1, 2, 0, 3};
    if (context.numbersEngines())
        return engine < context.chassisCaps().inputEngines ? static_cast<int32_t>(engine)
                                                           : tGeneralIdentifier::anyIndex;
    return engine < std::size(ofChassis) ? ofChassis[engine] : tGeneralIdentifier::anyIndex;
}

}

// Holds what sets input apart from output and is handed to the base class by the constructor. The
// engine named here also gives the chassis mask in _bindController, so the two change together.
constexpr tTMX5CDIOTimingExpert::tDirection tTMX5CDIOInputTimingExpert::input{
    .side = tEngineSide::input,
    .engineOfChassis = 3,
    .sheetColumn = tableColumn::cdioInputTiming,
    .hash = hashes::tTMX5CDIOInputTimingExpertAttributeHash{},
    .syncStrategy = "nKVMEX100::tKMOD_DISyncStrategy",
    .sourceFile = sourceFile,
    .lines = {.unknownTimestamp = 817,
              .singlePointOnDemand = 1935,
              .rateRaised = 1044,
              .rateAboveOwnLimit = 1148,
              .rateAboveRoutedLimit = 1130,
              .rateAboveSafeLimit = 1139,
              .coercedRateAboveSafeLimit = 1639,
              .startTriggerUnclocked = 1569,
              .pauseTriggerUnclocked = 1585,
              .retriggerWithoutTrigger = 1523,
              .retriggerNotFinite = 1532,
              .blockSizeUnbuffered = 1747}};

tTMX5CDIOInputTimingExpert::tTMX5CDIOInputTimingExpert() : tTMX5CDIOTimingExpert(input) {}

// A status that already holds an error gives an empty class.
tClass tTMX5CDIOInputTimingExpert::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : staticGetClass<tTMX5CDIOInputTimingExpert>();
}

// Creates the controller's record and fills in what doesn't depend on the task's settings. The
// rest is written by describeStream and fillControllerRecord on each commit.
void tTMX5CDIOInputTimingExpert::_bindController(tStatus2& status)
{
    _controller.initialize(*_context->task, tEnvironmentID::kernelMode(),
                           "nKVMRX100::tTMX5InputTimingControllerSupervisor", status);
    auto& controller = _controller.settings.controller;
    controller.hasWatchdog = _context->numbersEngines() && _context->chassisCaps().watchdog;
    // The record has a mask of the engines that the task may get.
    const uint32_t engines = std::min<uint32_t>(_context->chassisCaps().inputEngines, 8);
    // With numbered engines there is one bit for each, so 4 engines give 15, and the limit of 8
    // keeps the mask within 255. A chassis offers just its one engine, and 1 shifted by 3 gives 8.
    controller.engineMask = _context->numbersEngines() ? (1u << engines) - 1 : 1u << input.engineOfChassis;
}

void tTMX5CDIOInputTimingExpert::_initializeParts(tStatus2& status)
{
    _attributes.addAttributes(listOf(&risingEdgeLines, &fallingEdgeLines, &changeDetectionFlag, &_overflow,
                                     &exportedSignalLine, &exportedSignal, &_timeout),
                              status);
    // Reading the overflow attribute ends in retrieve below, which asks the running task.
    _overflow.retrieval = this;
    _changeExport.initialize(*_context, _attributes, nullptr, status);
    // A chassis with one segment leaves these two routes uninitialized, and routeChangeEvent tests
    // for that.
    if (_context->chassisCaps().segments > 1)
        for (tRoute* route : {&_changesOntoLine, &_changesAcross}) route->initialize(*_context, {}, status);
    _referenceTrigger.initialize(*_context, _attributes, u"di/ReferenceTrigger", _triggerRoutes.settings, _filterLines,
                                 status);
    _timeSync.initialize(
        *_context, _attributes,
        {&timestampEvents::sampleClock, &timestampEvents::referenceTrigger, &timestampEvents::startTrigger}, _engineEnd,
        status);
}

// The routable resource exists only where engines are numbered, and _commitController commits it
// under the same condition. It refers to the controller by ID, so the controller has to be bound
// before.
void tTMX5CDIOInputTimingExpert::_finishInitialization(tStatus2& status)
{
    if (!_context->numbersEngines()) return;
    _routableResource.initialize(*_context->task, tEnvironmentID::kernelMode(),
                                 "nKVMRX100::tInputRoutableResourceSupervisor", status);
    _routableResource.settings.subsystemID = getControllerID();
    _routableResource.settings.resource.assign(_context->device, resourceNames::inputRoutableResource,
                                               tGeneralIdentifier::anyIndex, status);
}

void tTMX5CDIOInputTimingExpert::setSegment(uint8_t segment, bool bothSegments, tStatus2& status)
{
    // The base goes first, and if it fails the trigger and the export keep their former segment.
    tTMX5CDIOTimingExpert::setSegment(segment, bothSegments, status);
    if (status.isError()) return;
    _referenceTrigger.setSegment(segment, bothSegments);
    _changeExport.setSegment(segment);
    _changeExport.setCrossSegmentRouting(bothSegments);
}

// A chassis can also have each change read by the host, without an engine.
bool tTMX5CDIOInputTimingExpert::_needsEngine() const
{
    // Sample clocked tasks follow the rule of the base. For changes, a chassis with programmed I/O
    // is the one case that does without an engine; any other mechanism, or a device with numbered
    // engines, needs one.
    if (!detectsChanges()) return tTMX5CDIOTimingExpert::_needsEngine();
    return _context->numbersEngines() || _node->input.mechanism.value != mechanism::programmedIO;
}

// A task that samples when lines change has that event for its clock.
void tTMX5CDIOInputTimingExpert::_chooseClockSource(tStatus2& status)
{
    if (!detectsChanges())
    {
        // An earlier compile may have routed the event, and a task that no longer detects changes
        // must not keep those routes.
        releaseChangeEvent(status);
        return tTMX5CDIOTimingExpert::_chooseClockSource(status);
    }
    tTextAttribute& source = _clock.source;
    // The event takes the place of the source, so a source set by the user is a conflict and is
    // reported with the name the user asked for.
    if (source.isSetByUser())
        report(status, statuses::changeDetectionConflict, sourceFile, 1055)
            .conflictingAttribute(timingType.getID(), timingType.currentValue)
            .conflictingAttribute(source.getID(), source.userDesiredValue);
    source.setValueIfChanged(tCaseInsensitiveWString(terminalNames::changeDetectionEvent), status);
    checkSampleCount(status);
    routeChangeEvent(status);
}

// Exports the event to the user's terminals and, on a chassis with two segments, also brings the
// other segment's event over to this one.
void tTMX5CDIOInputTimingExpert::routeChangeEvent(tStatus2& status)
{
    _changeExport.exportToTerminals(terminalNames::changeDetectionEvent, 0, status);
    if (!_changesAcross.isInitialized()) return;
    // The event travels between the segments on the oversample line of the last slot position.
    char16_t line[32];
    nKVKIWANO_1_0::formatWide(line, "Slot%u/Oversample", uint32_t{_context->chassisCaps().slotStride});
    // Turns segment 0 into 1 and 1 into 0, so this holds for two segments and no more.
    const tTerminalNameBuilder other(*_context, 1u - _segment);
    const tCaseInsensitiveWString othersLine = other.qualifyTerminalName(+line, status);
    // The first route puts the other segment's event on that segment's line. The second takes it
    // from there to the line of the same name in the task's own segment, so both must use the same
    // line.
    _changesOntoLine.compile(other.qualifyTerminalName(terminalNames::changeDetectionEvent, status), othersLine,
                             status);
    _changesAcross.compile(othersLine, _names().qualifyTerminalName(+line, status), status);
}

// Also called by the device's expert when the task writes, so it can't rely on change detection
// having been compiled.
void tTMX5CDIOInputTimingExpert::releaseChangeEvent(tStatus2& status)
{
    for (tRoute* route : std::initializer_list<tRoute*>{&_changeExport, &_changesOntoLine, &_changesAcross})
        route->release(status);
}

void tTMX5CDIOInputTimingExpert::_configureReferenceTrigger(tStatus2& status)
{
    const tWideView terminal = _engineTerminal(tEngineSignal::referenceTrigger, status);
    // Without an engine a reference trigger is refused, but its terminal name is still set.
    if (_usesEngine)
        _referenceTrigger.configure(timingType, acquisitionType, terminal, status);
    else
    {
        _refuseUnclockedTrigger(attributes::referenceTriggerType, {sourceFile, 1601}, status);
        _referenceTrigger.setTerminalName(terminal, status);
    }
    // Kept for _commitController, which checks it against the sample count, and for the records
    // made after that.
    _pretriggerSamples = _referenceTrigger.getPretriggerSamples(status);
}

void tTMX5CDIOInputTimingExpert::checkSampleCount(tStatus2& status)
{
    // One below the largest 32-bit number. Only finite tasks are held to it, since for the others
    // the count isn't the length of the acquisition.
    constexpr uint64_t mostSamples = 0xFFFFFFFE;
    if (isFinite() && samplesPerChannel.currentValue > mostSamples)
        report(status, statuses::valueOutOfRange)
            .continuousRangeError(samplesPerChannel.getID(), samplesPerChannel.currentValue, uint64_t{1}, mostSamples);
}

// Makes the last checks, and fills and commits the records only if none has failed. The node is
// described before the controller's record is filled, because that record reads the sample count
// from the node.
void tTMX5CDIOInputTimingExpert::_commitController(bool isBuffered, tStatus2& status)
{
    constexpr uint64_t fewestAfterTrigger = 2;
    _refuseBlockSize(isBuffered, status);
    checkSampleCount(status);
    // At least two samples must follow the pretrigger samples. With 100 of those, 101 samples are
    // refused and 102 pass. Without any, a finite task still needs two.
    if (isFinite() && samplesPerChannel.currentValue < _pretriggerSamples + fewestAfterTrigger)
        report(status, statuses::fewerSamplesThanPretrigger, sourceFile, 1766)
            .attributeWithValue(attributes::pretriggerSamples, uint64_t{_pretriggerSamples})
            .attributeWithValue(samplesPerChannel.getID(), samplesPerChannel.currentValue)
            .item(reportItem::minimumSampleCount, fewestAfterTrigger);
    if (status.isError()) return;

    describeStream(status);
    fillControllerRecord(status);
    _controller.commit(status);
    if (_context->numbersEngines()) _routableResource.commit(status);
}

void tTMX5CDIOInputTimingExpert::describeStream(tStatus2& status)
{
    using namespace values::referenceTriggerWord;
    // The host can't know how much will come before the trigger, so it keeps this many requests pending.
    constexpr uint32_t requestsBeforeTrigger = 16;

    _describeAcquisition();
    _node->pretriggerSamples = _pretriggerSamples;
    _node->inputBlockSize = blockSize.currentValue;
    const bool hasReference = _referenceTrigger.getType(status) != values::triggerType::none;
    _node->referenceTriggerWord = hasReference ? withReferenceTrigger : withoutReferenceTrigger;
    // Matters for USB with pretrigger samples only. Otherwise the node's request count is left
    // alone, and the controller's record gets zero.
    const bool waitsOverUsb = _context->product->busCaps->kind == busKind::usb && _pretriggerSamples != 0;
    if (waitsOverUsb) _node->input.usbRequestCount.value = requestsBeforeTrigger;
    _controller.settings.timing.usbPretriggerRequests = waitsOverUsb ? requestsBeforeTrigger : 0;

    tChassisTimestampSubExpert& firstSample = *_timeSync.findTimestamp(values::timestampKind::sampleClock);
    _node->timestampEnabled = _context->keepsTime() && firstSample.isEnabled(status);
    // The stream is given the control operation that reads the first sample's timestamp. Without
    // timestamps it gets no primitive and code 0, so that no operation from an earlier compile
    // remains.
    const nKVRTL100::tControlOperation query = _node->timestampEnabled
                                                   ? firstSample.getTimestampPair(status)
                                                   : nKVRTL100::tControlOperation{noRuntimePrimitiveID, 0};
    _node->timestampID = query.runtimePrimitiveID;
    _node->timestampCode = query.code;
}

// Writes what the engine needs into the record, from the settled attributes and the node. Runs
// after describeStream and before the commit.
void tTMX5CDIOInputTimingExpert::fillControllerRecord(tStatus2& status)
{
    auto& controller = _controller.settings.controller;
    controller.resource.assign(_context->device, resourceNames::cdiTiming,
                               driversEngineIndex(_engine.currentValue, *_context), status);
    // Only an exported sample clock counts here. With any other signal the line is none, even if
    // the user set one.
    controller.exportsSignal =
        exportedSignal.isSetByUser() && exportedSignal.currentValue == values::signal::sampleClock;
    controller.exportedSignalLine = controller.exportsSignal ? exportedSignalLine.currentValue : specialValue::none;
    // The runtime makes the routes, so it also has to know which signal goes to which line.
    for (nKVMRX100::tDeferredRoutingSettings* routes : {&_clockRoutes.settings, &_triggerRoutes.settings})
    {
        routes->signalCode = controller.exportsSignal;
        routes->lineIndex = controller.exportedSignalLine;
    }

    auto& timing = _controller.settings.timing;
    timing.firstOnDemandFlag = timing.secondOnDemandFlag = 0;
    timing.sampleClocked = 1;
    timing.singlePoint = isSinglePoint();
    timing.acquisitionMode = isFinite() ? 2 : 1;
    timing.pretriggerCount = _pretriggerSamples;
    // Can't fall below zero, because _commitController has made sure that at least two samples
    // follow the trigger. With 1000 samples and 100 before the trigger, 900 remain.
    timing.postTriggerCount = isFinite() ? _node->samplesPerChannel - _pretriggerSamples : 0;
    timing.retriggerable = _retriggerable.currentValue;
    timing.hasPauseTrigger = _pauseTrigger.getType(status) != values::triggerType::none;
    timing.startDelayTicks = _startDelayTicks;
    timing.divisor = _divisor.currentValue;
    timing.requestCondition = _node->input.condition.value == values::inputDataTransferCondition::halfDepth;
    // Takes the segment; the engine itself goes into the index of the resource above.
    timing.engineIndex = _segment;
    timing.bothSegments = _bothSegments;
}

void tTMX5CDIOInputTimingExpert::_withdrawController(tStatus2& status)
{
    _controller.uncommit(status);
    _routableResource.uncommit(status);
}

void tTMX5CDIOInputTimingExpert::_specifyTriggerFilters(tStatus2& status)
{
    tTMX5CDIOTimingExpert::_specifyTriggerFilters(status);
    _referenceTrigger.buildFilterLineSpecification(status);
}

// The two routes between segments are added last on commit and first on uncommit, so they come
// down before the routes they build upon. In other steps they aren't added here.
void tTMX5CDIOInputTimingExpert::_addRoutes(tStep step, tControlList& list, tStatus2& status)
{
    if (step == tStep::uncommit) addInTurn(step, list, status, _changesAcross, _changesOntoLine);
    _addDeferredRoutes(step, list, status);
    _startTrigger.addControlOperations(step, list, status);
    _pauseTrigger.addControlOperations(step, list, status);
    _referenceTrigger.addControlOperations(step, list, status);
    addInTurn(step, list, status, _clockExport, _changeExport);
    if (step == tStep::commit) addInTurn(step, list, status, _changesAcross, _changesOntoLine);
}

void tTMX5CDIOInputTimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The base comes first on the way up and last on the way down, so whatever is added in between
    // is undone before the base is.
    if (goesUp(step)) tTMX5CDIOTimingExpert::addControlOperations(step, list, status);
    // Changes that are read one by one need no engine, but their event may be exported all the same.
    if (!_usesEngine && detectsChanges())
        addInTurn(step, list, status, _changeExport, _changesAcross, _changesOntoLine);
    if (!goesUp(step)) tTMX5CDIOTimingExpert::addControlOperations(step, list, status);
}

// Only the detector of unbuffered changes is asked. In any other task the answer is that nothing was lost.
void tTMX5CDIOInputTimingExpert::retrieve(iAttribute&, tStatus2& status)
{
    // The answer comes from the running task, so without a runtime the attribute can't be read and
    // its former value stays.
    if (!_context->task->isRuntimeAvailable(status)) report(status, statuses::notReadableNow, sourceFile, 2537);
    if (status.isError()) return;
    bool overflowed = false;
    if (_node->kind == digitalTransfer::unbufferedChangeDetection)
    {
        // The detector answers with a single 32-bit word, and anything but zero means that changes
        // were lost.
        nKVRTL100::tFixedSizeControlParameterBlock answer(sizeof(uint32_t), status);
        _context->task->queryControlOperation({_node->changeDetectionID, controls::primitive::readInputOverflow},
                                              nullptr, &answer, status);
        overflowed = answer.readU32(status) != 0;
    }
    _overflow.setValueIfChanged(overflowed, status);
}

}
