/*
 * Turns the settings of a digital output task into the settings record of an output engine and
 * hands that record over. The base class drives the steps: the engine is chosen first,
 * _onRateCoerced runs once clock and divisor are settled, and _commitController comes last, since
 * it reads what the earlier steps left in _engine, _divisor, _clockIsExternal and
 * _startDelayTicks. Block size and acquisition also go to the shared node, from which the stream
 * builders take them.
 */
#include "kvmiox/tmx5/cdio/tTMX5CDIOOutputTimingExpert.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/cdio/correlatedParts.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/outputEngine.h"
#include "kvmiox/tmx5/cdio/attributeHashes.h"

namespace nKVMEX100
{
namespace
{

// Goes into error reports together with the numbers passed beside it. Users know errors by this
// pair, so both stay as they are when code moves.
constexpr char sourceFile[] = "source\\kvmiox\\tmx5\\cdio\\tTMX5CDIOOutputTimingExpert";

const tRegistration<tTMX5CDIOOutputTimingExpert> registration{"nKVMEX100::tTMX5CDIOOutputTimingExpert"};

// One engine of a controller is faster than the others and has memory of its own.
constexpr uint32_t fastEngine = 7;
constexpr double fastestOrdinaryRate = 3.5e6;

// What the timing chip's engines can count.
constexpr nKVMRX100::tLoopLimits loopLimits{
    .mostLoops = UINT32_MAX, .fewestSamples = 2, .mostSamplesPerLoop = UINT32_MAX};

}

// The base class keeps only a reference to this object, so it has to outlive every expert. Being
// constexpr, it is ready before any constructor runs.
constexpr tTMX5CDIOTimingExpert::tDirection tTMX5CDIOOutputTimingExpert::output{
    .side = tEngineSide::output,
    .engineOfChassis = 1,
    .sheetColumn = tableColumn::cdioOutputTiming,
    .hash = hashes::tTMX5CDIOOutputTimingExpertAttributeHash{},
    .syncStrategy = "nKVMEX100::tKMOD_DOSyncStrategy",
    .sourceFile = sourceFile,
    .lines = {.unknownTimestamp = 662,
              .singlePointOnDemand = 1673,
              .rateRaised = 979,
              .rateAboveOwnLimit = 1013,
              .rateAboveRoutedLimit = 995,
              .rateAboveSafeLimit = 1004,
              .coercedRateAboveSafeLimit = 1387,
              .startTriggerUnclocked = 1336,
              .pauseTriggerUnclocked = 1352,
              .retriggerWithoutTrigger = 1299,
              .retriggerNotFinite = 1308,
              .blockSizeUnbuffered = 1468}};

tTMX5CDIOOutputTimingExpert::tTMX5CDIOOutputTimingExpert() : tTMX5CDIOTimingExpert(output) {}

tClass tTMX5CDIOOutputTimingExpert::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : staticGetClass<tTMX5CDIOOutputTimingExpert>();
}

void tTMX5CDIOOutputTimingExpert::_bindController(tStatus2& status)
{
    // The base class asks for this record's ID right after this call, so the record has to be
    // registered here. The two fields below don't depend on the task's settings, and
    // fillControllerRecord leaves them alone.
    _controller.initialize(*_context->task, nKVRTL100::tEnvironmentID::kernelMode(),
                           "nKVMRX100::tOutputTimingControllerSupervisor", status);
    auto& controller = _controller.settings.controller;
    controller.simulated = _context->simulated;
    controller.hasWatchdog = _context->numbersEngines() && _context->chassisCaps().watchdog;
}

void tTMX5CDIOOutputTimingExpert::_initializeParts(tStatus2& status)
{
    _attributes.addAttribute(_allowsDefaultRate, status);
    _timeSync.initialize(*_context, _attributes, {&timestampEvents::sampleClock, &timestampEvents::startTrigger},
                         _engineEnd, status);
}

void tTMX5CDIOOutputTimingExpert::_finishInitialization(tStatus2& status)
{
    // Takes the addresses of timebase rate and divisor, because the divisor is chosen only later,
    // by the compile.
    _rateCommittal.initialize(getControllerID(), *_context->task, &_timebase.rate(), &_divisor, status);
}

uint32_t tTMX5CDIOOutputTimingExpert::_chooseEngine(tStatus2& status)
{
    if (isSinglePoint()) refuseLastEngineForSinglePoint(_requestedEngine, status, sourceFile, 724);
    // Onboard memory is asked about before the rate. If both call for the fast engine, the memory
    // setting is the one named as the reason.
    if (_node->usesOnlyOnboardMemory.value != 0)
        return takeFastEngine(attributes::doUseOnlyOnboardMemory, 1u, 742, status);
    // The limit itself is still ordinary: 3.5 MHz leaves the user's choice of engine, while 4 MHz
    // takes engine 7.
    if (const double rate = _rate.userDesiredValue; rate > fastestOrdinaryRate)
        return takeFastEngine(_rate.getID(), rate, 760, status);
    return _requestedEngine.userDesiredValue;
}

// Takes the fast engine for a setting that no other engine can serve. This one puts out no single points.
template <class T>
uint32_t tTMX5CDIOOutputTimingExpert::takeFastEngine(uint32_t settingID, T setting, uint32_t line, tStatus2& status)
{
    // The conflict is only recorded in status. The engine is still required below, so the caller
    // gets a number in any case.
    if (isSinglePoint())
        withConflict(withPremise(report(status, statuses::conflictingSettings, sourceFile, line), settingID, setting),
                     acquisitionType.getID(), acquisitionType.currentValue);
    return requireEngine(fastEngine, _requestedEngine, settingID, setting, status, sourceFile, line);
}

void tTMX5CDIOOutputTimingExpert::_onRateCoerced(tStatus2& status)
{
    // Chassis that share nothing but the time would hear of a new rate one after the other.
    const bool canChange = _usesEngine && !_clockIsExternal && !_timeSync.sharesSyncDomain();
    // A null committal means that the rate can't change while the task runs. It needs an engine
    // that divides its own clock, so an external clock rules it out.
    _rate.committal = canChange ? &_rateCommittal : nullptr;
    if (!canChange) return;
    // The task keeps the engine that it has.
    const bool isOrdinary = _context->numbersEngines() && _engine.currentValue != fastEngine;
    // The product's full output rate counts only for the fast engine or where engines have no
    // numbers. A task on engine 2 stays within 3.5 MHz even if the product can do more.
    const double fastest = isOrdinary ? fastestOrdinaryRate : _context->product->cdioCaps->rates.output;
    _rateCommittal.computeRateRange(getRate(), fastest, divisorLimits, status);
}

void tTMX5CDIOOutputTimingExpert::_commitController(bool isBuffered, tStatus2& status)
{
    _refuseBlockSize(isBuffered, status);
    fillSampleCounts(isBuffered, status);
    // After a refused count or block size, the node keeps its old values and no record is handed
    // over.
    if (status.isError()) return;
    _describeAcquisition();
    _node->outputBlockSize = blockSize.currentValue;
    fillControllerRecord(isBuffered, status);
    _controller.commit(status);
}

void tTMX5CDIOOutputTimingExpert::fillSampleCounts(bool isBuffered, tStatus2& status)
{
    // Without a buffer the number of samples has no effect, even for a finite task, so it isn't
    // checked either.
    if (!isFinite() || !isBuffered) return countEndlessly(_controller.settings.output, loopLimits);
    // The upper limit is one less than the largest loop count times the largest loop: 4294967295
    // squared is 0xFFFFFFFE00000001. A single sample is refused, as a loop needs at least two.
    constexpr uint64_t fewest = loopLimits.fewestSamples, most = 0xFFFFFFFE00000000;
    const uint64_t count = samplesPerChannel.currentValue;
    if (count < fewest || count > most)
        report(status, statuses::valueOutOfRange, sourceFile, 1522)
            .continuousRangeError(samplesPerChannel.getID(), count, fewest, most);
    else
        countInLoops(_controller.settings.output, count, loopLimits);
}

void tTMX5CDIOOutputTimingExpert::fillControllerRecord(bool isBuffered, tStatus2& status)
{
    claimOutputEngine(_controller.settings, *_context, nKVMRX100::resourceNames::cdoTiming, _engine.currentValue,
                      status);
    auto& controller = _controller.settings.controller;
    // Without numbered engines the mask has just the bit of the chassis engine: 1u << 1 is 2.
    controller.engineMask = _context->numbersEngines() ? numberedOutputEngineMask(*_context, isSinglePoint())
                                                       : 1u << output.engineOfChassis;
    controller.unbufferedOverUSB = _context->product->busCaps->kind == busKind::usb && !isBuffered;

    namespace condition = values::outputDataTransferCondition;
    const uint32_t onboardMemoryOnly = _node->usesOnlyOnboardMemory.value;
    auto& timing = _controller.settings.output;
    // An external clock isn't divided by the engine. The 0 lies outside divisorLimits, so it can't
    // be mistaken for a real divisor.
    timing.divisor = _clockIsExternal ? 0 : _divisor.currentValue;
    timing.continuous = !isFinite();
    timing.triggersOnce = _retriggerable.currentValue == 0;
    timing.startDelayTicks = _startDelayTicks;
    timing.buffered = timing.usesBulkTransfer = isBuffered;
    timing.streamsSamples = !isSinglePoint();
    if (_node->output.condition.value == condition::halfDepth) timing.requestCondition = 1;
    if (_node->output.condition.value == condition::fullDepth) timing.requestCondition = 2;
    timing.onboardMemoryOnly = onboardMemoryOnly;
    timing.bypassesAdaptor = _context->numbersEngines() ? onboardMemoryOnly : !_node->serial;
    // This field takes the segment. The number of the engine has already gone into the record
    // through claimOutputEngine.
    timing.engineIndex = _segment;
    timing.bothSegments = _bothSegments;
    timing.isDigital = 1;
    timing.singlePoint = isSinglePoint();
}

void tTMX5CDIOOutputTimingExpert::_addRoutes(tStep step, tControlList& list, tStatus2& status)
{
    // The deferred routes are the first to go up and the last to come down, so they are there for
    // as long as the triggers and the exported clock are routed.
    if (goesUp(step)) _addDeferredRoutes(step, list, status);
    addInTurn(step, list, status, _startTrigger, _pauseTrigger, _clockExport);
    if (!goesUp(step)) _addDeferredRoutes(step, list, status);
}

}
