/*
 * Runs the timing of one analog-input module inside a chassis task. After initializeForModule has
 * tied it to the module's context and scanlist, joinChassis supplies the parent timing expert and
 * the routes lent by the chassis. Analysis then picks the ADC timing mode, checks the triggers and
 * coerces the sample clock. The commit fills the timing-engine record, hands over the controller's
 * settings and finally commits the lent routes; withdraw takes all of this back. The parts share
 * _module, whose record pointer leads into the controller's own settings.
 */
#include "kvmiox/talsa/ai/tKMODCartridgeAITimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAnalogTriggerSubExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMODCartridgeAITimingExpert";

const tRegistration<tKMODCartridgeAITimingExpert> registration{"nKVMEX100::tKMODCartridgeAITimingExpert"};
const tAbstractRegistration<iKMODCartridgeAITimingExpert> interface {
    "nKVMEX100::iKMODCartridgeAITimingExpert"
};

// The chassis reads these attributes to tell the kinds of module apart, when they may not have channels yet.
constexpr uint32_t servedWithoutChannels[] = {attributes::sampleClockTimebaseExportTerminals,
                                              attributes::dsaTimebaseSource, attributes::syncPulseSource,
                                              attributes::convertClockSource, attributes::moduleChannelCount};

}

tKMODCartridgeAITimingExpert::tKMODCartridgeAITimingExpert() : tContainerlessTimingExpert({sourceFile, 967, 978, 989})
{}
// Defined here because the includes above give the full type of the analog trigger, which its
// owning pointer needs in order to delete it.
tKMODCartridgeAITimingExpert::~tKMODCartridgeAITimingExpert() = default;

void tKMODCartridgeAITimingExpert::initializeForModule(const tExpertContext& context, tAIScanlist& scanlist,
                                                       tStatus2& status)
{
    if (status.isError()) return;
    // _module is filled before anything else, because the sample clock, the controller and the
    // product installer below all draw on it.
    _module.context = &context;
    _module.scanlist = &scanlist;
    // This points into the controller's settings, so whatever is written through _module.record
    // goes out with _controller.commit. It stays valid only as long as the controller does.
    _module.record = &_controller.settings.timing.engine;
    _module.attributes.initialize(context.task, hashes::tKMODCartridgeAITimingExpertAttributeHash{}, status);

    _controller.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                           _module.caps().timingControllerSupervisor, status);
    _controller.settings.resource.assign(context.device, resourceNames::aiTimingController, 0, status);
    _module.attributes.addAttributes(listOf(&_controllerID, &_channelCount, &_scanRate, &_syncRole), status);

    // Only modules with an analog trigger get this sub-expert. For the others the pointer stays
    // null, which is why each later use tests it.
    if (_module.caps().analogTrigger && !status.isError())
        _analogTrigger = takeNew(new tKMODCartridgeAnalogTriggerSubExpert, status);
    if (_analogTrigger) _analogTrigger->initialize(context, scanlist, status);
    _sampleClock = tModuleSampleClock::create(_module, status);
    runProductInstaller(tableColumn::aiTiming, *context.product, _module.attributes, status);
    _actionBitRoute.initialize(context, {.deferred = true, .defaultsToChassis = true}, status);
}

void tKMODCartridgeAITimingExpert::setModuleSettingsIDs(const tModuleBlocks& blocks)
{
    tInputTimingControllerSettings& record = _controller.settings;
    // The IDs must be entered first, because the analog trigger is given the ones that this call
    // has just put into the record.
    blocks.enterIDs(record);
    if (_analogTrigger) _analogTrigger->setLinkedSettingsIDs(record.miscID, record.processorID, record.spiID);
}

// Answers null before initializeForModule has run. While the module has no channels, it also
// answers null for IDs outside servedWithoutChannels, so a module that takes no part in the task
// shows no timing of its own.
iAttribute* tKMODCartridgeAITimingExpert::queryTimingAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError() || !_module.scanlist) return nullptr;
    if (_module.scanlist->empty() && std::ranges::count(servedWithoutChannels, id) == 0) return nullptr;
    return _module.attributes.getAttributePtr(id, status);
}

iAttribute* tKMODCartridgeAITimingExpert::queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& device,
                                                                  tStatus2& status)
{
    // A different device name gives null without an error, so a caller can ask several modules in
    // turn and see which one answers.
    return _module.context && device == _module.context->name ? queryTimingAttributePtr(id, status) : nullptr;
}

// Writes nothing. If the user has set any timing attribute on the module itself, the export ends
// in an error that names the first one found.
void tKMODCartridgeAITimingExpert::exportTimingAttributes(iObjectWriter&, tStatus2& status)
{
    if (const iAttribute* attribute = _module.attributes.firstSetByUser())
        report(status, statuses::moduleTimingAttributeSet, sourceFile, 1061)
            .item(reportItem::deviceGUID, _module.context->device)
            .newline()
            .attribute(reportItem::firstAttributeID, attribute->getID());
}

tObject* tKMODCartridgeAITimingExpert::queryInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // The analog trigger is a separate object, so the answer is null on a module without one. The
    // pointers returned stay owned by this expert.
    if (wanted == staticGetClass<iKMODCartridgeAnalogTriggerSubExpert>()) return _analogTrigger.get();
    const bool isOwn = wanted == staticGetClass<iTimingExpert>() ||
                       wanted == staticGetClass<iKMODCartridgeAITimingExpert>() ||
                       wanted == staticGetClass<iTimingExpertWithQueryInterface>();
    return isOwn ? this : nullptr;
}

// Adds to the names already in the vector, in scan order, and checks once at the end whether
// memory ran out. The scanlist must have been set by initializeForModule.
void tKMODCartridgeAITimingExpert::appendChannelNames(tVector<tCaseInsensitiveWString>& names, tStatus2& status)
{
    if (status.isError()) return;
    for (const auto& channel : *_module.scanlist) names.append(channel->getName());
    checkAllocation(names, status);
}

int32_t tKMODCartridgeAITimingExpert::getFirstChannelADCTimingModeCode(bool current, tStatus2& status)
{
    const tADCTimingModes modes(_module);
    // A module without selectable timing modes reports automatic, whether the current or the
    // desired mode is asked for.
    if (!modes) return adcModeCode::automatic;
    return current ? modes.currentCode(status) : modes.desiredCode(status);
}

void tKMODCartridgeAITimingExpert::updateTimebaseDivisor(tStatus2& status)
{
    // Only delta-sigma modules derive their sample clock from a timebase through this divisor.
    if (!_module.timebase().deltaSigma) return;
    const double timebase = valueOfAttribute<double>(_module.attributes, attributes::sampleClockTimebaseRate, status);
    const double rate = valueOfAttribute<double>(_module.attributes, attributes::sampleClockRate, status);
    // Rounding down makes the resulting rate at least the one wanted: 1000 / 300 gives 3, and 1000
    // / 3 is 333.3.
    setCurrentValue<uint32_t>(_module.attributes, attributes::sampleClockTimebaseDivisor,
                              floorToUInt32(timebase / rate), status);
}

// Coercion leaves its results in these attributes. Without the reset the next verification would
// start from the last one's results instead of the defaults.
void tKMODCartridgeAITimingExpert::forgetLastVerification(tStatus2& status)
{
    if (_analogTrigger) _analogTrigger->forgetTriggers();
    for (const uint32_t id : {attributes::sampleClockRate, attributes::moduleScanRate, attributes::moduleDelay,
                              attributes::addedModuleDelay})
    {
        auto* attribute = optionalAttribute<double>(_module.attributes, id, status);
        // Values set by the user are input, not results, and have to survive. An attribute that
        // this module doesn't have comes back null and is passed over.
        if (attribute && !attribute->isSetByUser()) attribute->resetToDefault(status);
    }
}

void tKMODCartridgeAITimingExpert::analyzeTiming(tStatus2& status)
{
    if (status.isError()) return;
    if (_module.scanlist->empty())
    {
        // A module without channels needs no timing engine, so its controller ID is cleared and
        // the rest of the analysis is skipped.
        _controllerID.setValueIfChanged(noRuntimePrimitiveID, status);
        return;
    }
    _sampleClock->chooseADCTimingMode(status);
    // The triggers are analyzed only within a chassis, as the acquisition type is read from the
    // parent that joinChassis sets.
    if (_analogTrigger && _analyzesTriggers && _module.chassis(status))
    {
        const int32_t type = desiredValueOfAttribute<int32_t>(*_module.parent, attributes::acquisitionType, status);
        _analogTrigger->analyzeTriggers(type == values::acquisitionType::finite, status);
    }
    if (!status.isError()) _sampleClock->coerce(status);
    // Set after the coercion, to replace the noRuntimePrimitiveID that an earlier analysis without
    // channels may have left.
    _controllerID.setValueIfChanged(_controller.getSettingsID(), status);
}

void tKMODCartridgeAITimingExpert::joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes& routes,
                                               tStatus2& status)
{
    if (status.isError()) return;
    _module.parent = &chassis;
    // This copies pointers, not the routes themselves. The chassis must keep its routes alive for
    // as long as this expert may commit or withdraw.
    _lentRoutes = routes;
    _sampleClock->setCollectors(routes.sampleClock->settings, routes.syncPulse->settings);
    // The route to the action bit collects into the same settings as the sample clock, so both go
    // out together when that lent route is committed.
    _actionBitRoute.setCollector(routes.sampleClock->settings);
}

void tKMODCartridgeAITimingExpert::commit(tStatus2& status)
{
    // Without a chassis nothing is committed. The parent is dereferenced below, so this test has
    // to come first.
    iKMODCartridgeAITimingParent* chassis = _module.chassis(status);
    if (!chassis) return;
    if (_analogTrigger) _analogTrigger->commitSettings(status);
    _sampleClock->commit(status);
    const uint32_t engine = desiredValueOfAttribute<uint32_t>(*_module.parent, attributes::timingEngineInUse, status);
    routeSampleClockToSlot(engine, status);

    tTimingEngineRecord& record = *_module.record;
    record.onDemand = valueOfAttribute<int32_t>(*_module.parent, attributes::sampleTimingType, status) ==
                      values::sampleTimingType::onDemand;
    // Keeps the remainder after 256, so an engine number of 258 gives index 2. The full number is
    // still used for the route above.
    record.engineIndex = engine % 256;
    // The period is kept in whole nanoseconds: 12.8 MHz gives 78.125, which is stored as 78.
    record.clockPeriodNanoseconds = roundToNearestUInt32(1e9 / _module.timebase().baseRate);
    fillAcquisition(chassis->getAcquisition(status), status);
    if (_analogTrigger) _analogTrigger->fillTriggerChannelEntries(record.triggerChannels, status);
    // Everything written to the record must be in place by now, because the record is part of the
    // settings handed over here.
    _controller.commit(tUpdateMode::plain, status);

    // The lent routes come after the sample clock and the action bit, which have put their
    // deferred routes into them by this point.
    commitLentRoutes(status);
    _module.attributes.markAllAttributes(status);
}

void tKMODCartridgeAITimingExpert::commitLentRoutes(tStatus2& status)
{
    // The binding must name every member of the struct, so a route added there stops this line
    // from compiling until it is handled here as well.
    const auto& [clock, triggers, syncPulse, syncPulseExport] = _lentRoutes;
    for (tDeferredRoutes* routes : {clock, triggers, syncPulse, syncPulseExport}) commitIfUsed(*routes, status);
}

void tKMODCartridgeAITimingExpert::withdraw(tStatus2& status)
{
    // Nothing triggers on a module without channels, so this withdraws the comparator.
    if (_analogTrigger) _analogTrigger->commitSettings(status);
    // The releases come before the lent routes are committed, in the same order as in commit, so
    // that the collections go out in their final state.
    _sampleClock->release(status);
    _actionBitRoute.release(status);
    _controller.uncommit(status);
    commitLentRoutes(status);
}

// The cartridge timer makes the sample clock in the module, so a task that runs on it needs no route.
void tKMODCartridgeAITimingExpert::routeSampleClockToSlot(uint32_t engine, tStatus2& status)
{
    const tExpertContext& context = *_module.context;
    // A route may remain from an earlier commit that didn't use the cartridge timer, so it is
    // released rather than just not made.
    if (_usesCartridgeTimer) return _actionBitRoute.release(status);
    const tWideView clock =
        inputEngineTerminal(tEngineSignal::sampleClock, context.chassisCaps().engineScheme, engine, status);
    _actionBitRoute.compile(clock, slotTerminal(context, u"ActionBitZero", status), status);
}

void tKMODCartridgeAITimingExpert::fillAcquisition(const iKMODCartridgeAITimingParent::tAcquisition& acquisition,
                                                   tStatus2& status)
{
    if (status.isError()) return;
    tTimingEngineRecord& record = *_module.record;
    record.recordCount = acquisition.recordCount;
    record.pretriggerCount = acquisition.pretriggerSamples;
    // Of 1000 samples with 200 before the trigger, 800 remain. The pretrigger count must not be
    // larger than the samples per channel.
    record.postTriggerCount = static_cast<uint32_t>(acquisition.samplesPerChannel) - acquisition.pretriggerSamples;

    const auto whole = [](double value) { return static_cast<int64_t>(clampedCast<uint64_t>(std::round(value))); };
    const tIdleTimingCaps* idleTiming = _module.caps().idleTiming;
    // An unset duration stays unset instead of being scaled as if it were a time. At a clock rate
    // of 1 MHz, 0.001 s becomes 1000 ticks; without idle timing the factor is 1, and the result is
    // whole seconds.
    const auto ticksOf = [&](double seconds) {
        return seconds == acquisition.unset ? record.unset : whole((idleTiming ? idleTiming->clockRate : 1) * seconds);
    };
    record.firstDelayTicks = ticksOf(acquisition.firstDuration);
    record.secondDelayTicks = ticksOf(acquisition.secondDuration);

    // Stays unset when there is no first duration, as there is then no time limit to work out.
    record.timeoutMilliseconds = record.unset;
    if (acquisition.firstDuration == acquisition.unset) return;
    // For 800 samples after the trigger at 1000 per second and a first duration of 0.5 s, the
    // timeout is (0.8 + 0.5) * 1000 + 1 = 1301 ms. A missing or zero rate would mean dividing by
    // 0, so it is reported instead.
    const double rate = acquisition.sampleRate.isSet() ? acquisition.sampleRate.getValue(status) : 0;
    if (rate > 0)
        record.timeoutMilliseconds = whole((record.postTriggerCount / rate + acquisition.firstDuration) * 1000 + 1);
    else
        report(status, statuses::internalFault, sourceFile, 683);
}

// The route to the action bit is deferred, and so has no operations.
void tKMODCartridgeAITimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    // The comparator of the analog trigger is armed before the engine starts. It is never disarmed, because a stopped
    // task doesn't heed it, and each start arms it anew.
    if (_analogTrigger && goesUp(step)) _analogTrigger->addControlOperations(outerStepOf(step), list, status);
    // The sample clock adds its operations after the trigger's on the way up. On uncommit the
    // order turns round and the trigger comes last.
    _sampleClock->addControlOperations(step, list, status);
    if (_analogTrigger && step == tStep::uncommit) _analogTrigger->addControlOperations(step, list, status);
}

}
