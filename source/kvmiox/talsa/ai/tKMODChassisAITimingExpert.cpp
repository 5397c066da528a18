/*
 * Holds together the timing of an analog-input task on one chassis. Initialization connects the
 * clock, timebase, triggers and synchronization parts to one attribute map and to shared sets of
 * routes. Modules join afterwards, one at a time, and the clock and triggers see them because they
 * were given the module list itself while it was still empty. The remaining methods answer
 * questions from that shared state: what is acquired, whether slow modules are allowed, and which
 * synchronization strategies can be offered.
 */
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"

#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODChassisAITimingExpert> registration{"nKVMEX100::tKMODChassisAITimingExpert"};

}

tKMODChassisAITimingExpert::tKMODChassisAITimingExpert() : tChassisInputTimingExpert(tPlaces{}) {}
tKMODChassisAITimingExpert::~tKMODChassisAITimingExpert() = default;

void* tKMODChassisAITimingExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tChassisInputTimingExpert, iKMODCartridgeAITimingParent>(this, key);
}

tClass tKMODChassisAITimingExpert::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : staticGetClass<tKMODChassisAITimingExpert>();
}

// Dereferences the context and the channels, so it needs an initialize that has succeeded.
tAITimingParts tKMODChassisAITimingExpert::parts()
{
    return {*_context, _attributes, _modules, *_channels, _clock, _timebase, _segment};
}

void tKMODChassisAITimingExpert::initialize(const tExpertContext& context, tChassisChannels& channels,
                                            tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings>& subsystem,
                                            tFilterLines& filterLines, tStatus2& status)
{
    if (status.isError()) return;
    // Only addresses are kept here, so the channels and the subsystem settings have to outlive
    // this expert.
    _channels = &channels;
    _subsystem = &subsystem.settings;
    _initialize(context, hashes::tKMODChassisAITimingExpertAttributeHash{}, subsystem.getSettingsID(), filterLines,
                status);
    addOwnAttributes(status);

    _syncPulse.initialize(context, _attributes, status);
    // The clock routes are bound before the timebase and the clock receive their settings below.
    bindDeferredRoutes(_clockRoutes, context, _engineEnd, _engineEnd, status);

    // The parts add their attributes to the map here. The installer below sets defaults for all of them, so it comes
    // last.
    _timebase.initialize(context, _attributes, _clockRoutes.settings, status);
    _clock.initialize({context, _attributes, channels, _timebase, _subsystem->subsystem.timing.engine,
                       _clockRoutes.settings, _triggerRoutes.settings, filterLines},
                      _modules.all, status);
    _triggers.initialize(
        {context, _attributes, filterLines, _triggerRoutes.settings, _startRoutes.settings, &_modules.all}, status);
    _timeSync.initialize(
        context, _attributes,
        {&timestampEvents::sampleClock, &timestampEvents::startTrigger, &timestampEvents::referenceTrigger}, _engineEnd,
        status);
    if (context.keepsTime()) _startTime.initialize(_attributes, status);
    _timerRouting.initialize(context, _syncPulse.generator.getSettingsID(), subsystem.getSettingsID(), status);

    installDefaults(status);
    // A null context marks a failed initialization. allowsSlowModules, for one, then answers
    // false.
    if (status.isError()) _context = nullptr;
}

void tKMODChassisAITimingExpert::addOwnAttributes(tStatus2& status)
{
    _attributes.addAttributes(_timer.attributeList(), status);
    _attributes.addAttributes(
        listOf(&_multiTaskCaps, &_syncRole, &_hasFastModule, &_anyChassisHasFastModule, &_anyDeviceIsController),
        status);
    _multiTaskCaps.setAllValues({}, status);
}

void tKMODChassisAITimingExpert::installDefaults(tStatus2& status)
{
    _install(tableColumn::aiTiming, status);
    // Set after the table's defaults, so the zeros stand. addModuleTimingExpert counts on
    // _hasFastModule starting at 0.
    for (tU32Attribute* attribute : {&_hasFastModule, &_anyChassisHasFastModule, &_anyDeviceIsController})
        attribute->setAllValues(0, status);
    // What is chosen for several tasks takes the place of the task's own rates, so it is held to the same ranges.
    for (const auto& [chosen, own] :
         {std::pair(&_clock.multiTaskRate, &_clock.rate), {&_timebase.multiTaskRate, &_timebase.rate}})
    {
        chosen->range = own->range;
        chosen->flyweight = own->flyweight;
    }
    _syncPulse.installDefaults(status);
    _timer.installDefaults(status);
}

void tKMODChassisAITimingExpert::addModuleTimingExpert(nKVEXL200::iTimingExpert& expert, tStatus2& status)
{
    auto* module = castTo<iKMODCartridgeAITimingExpert>(&expert, status);
    if (!_checkInitialized(status)) return;
    // The module is listed before it gets its parent, so a question that it asks the chassis while
    // joining already takes it into account.
    _modules.add(*module, status);
    _addModule(*module, status);
    module->joinChassis(
        *this, {&_clockRoutes, &_triggerRoutes, &_syncPulse.routesToModules, &_syncPulse.routesOfChassis}, status);
    // The attribute stays set once a fast module has joined.
    if (_hasFastModule.getValue(status) == 0)
        _hasFastModule.set(attributeState::setByExpert, !module->isSlowDevice(), status);
}

// A controller lets slow modules lag behind the clock only beside a fast one. When a task over several chassis has a
// controller, all its chassis follow that rule, and the fast module may be on any of them.
bool tKMODChassisAITimingExpert::allowsSlowModules() const
{
    if (!_context) return false;
    // While the attribute is unset, no answer for several chassis exists, and the flag of the
    // controller is ignored below.
    const bool isShared = isSet(_anyChassisHasFastModule);
    const bool isAnyFast = isShared && _anyChassisHasFastModule.currentValue != 0;
    // One fast module among three is enough for true. With no modules at all, all_of holds and the
    // answer is false, unless another chassis has reported a fast one.
    if (_context->numbersEngines())
        return isAnyFast || !std::ranges::all_of(_modules.all, &iKMODCartridgeAITimingExpert::isSlowDevice);
    // With a shared flag of 0 and a controller flag of 1, the answer is false whatever the chassis
    // itself allows.
    if (isShared && !isAnyFast && _anyDeviceIsController.currentValue != 0) return false;
    return _context->chassisCaps().slowModuleAllowance != 0;
}

bool tKMODChassisAITimingExpert::isAnyDeviceAController(tStatus2& status)
{
    // An unset attribute means no. The status is tested after the read, so a failed read also
    // gives false.
    return isSet(_anyDeviceIsController) && _anyDeviceIsController.getValue(status) != 0 && !status.isError();
}

auto tKMODChassisAITimingExpert::getAcquisition(tStatus2& status) -> tAcquisition
{
    if (!_checkInitialized(status)) return {};
    // The rate is the coerced one, which can differ from what the user asked for.
    return {.samplesPerChannel = _acquisition.samplesPerChannel.getValue(status),
            .pretriggerSamples = getPretriggerSampleCount(status),
            .recordCount = _timer.recordCount(),
            .firstDuration = _timer.firstDuration(),
            .secondDuration = _timer.secondDuration(),
            .sampleRate = _clock.getCoercedRate(status)};
}

int32_t tKMODChassisAITimingExpert::getReferenceTriggerHandling(tStatus2& status)
{
    if (!_checkInitialized(status)) return 0;
    // Asking the first channel is enough, as the channels have to agree on their transfer. Without
    // channels, the trigger type alone decides.
    const bool usesTimer = !_channels->empty() &&
                           valueOfAttribute<int32_t>(*_channels->front(), attributes::aiTransferCondition, status) ==
                               values::inputDataTransferCondition::cartridgeTimer;
    // Under the cartridge timer's transfer condition, the answer is "without" even if a reference
    // trigger is configured.
    return usesTimer || getReferenceTriggerType(status) == values::triggerType::none
               ? values::referenceTriggerWord::withoutReferenceTrigger
               : values::referenceTriggerWord::withReferenceTrigger;
}

void tKMODChassisAITimingExpert::getModuleRates(tVector<double>& rates, tStatus2& status)
{
    // A module that lacks the attribute adds nothing, so positions in the result need not match
    // those in the module list.
    for (iKMODCartridgeAITimingExpert* module : _modules.all)
        if (const auto rate = moduleValue<double>(*module, attributes::moduleScanRate, status)) rates.append(*rate);
    // One check after the loop covers the appends above.
    checkAllocation(rates, status);
}

void tKMODChassisAITimingExpert::getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>& names,
                                                            tStatus2& status)
{
    // There is no strategy for modules that make their own timebase.
    if (!_checkInitialized(status) || !_modules.withReferenceClock.empty()) return;
    // The two counts tell the cases apart: of 3 modules, 0, 2 or 3 delta-sigma ones mean none, a
    // mixture or all.
    _offerStrategies(names,
                     {"nKVMEX100::tKMOD_AISyncStrategy", "nKVMEX100::tKMOD_AI_DSASyncStrategy",
                      "nKVMEX100::tKMOD_AIMixedSyncStrategy"},
                     _modules.deltaSigma.size(), _modules.all.size(), status);
}

}
