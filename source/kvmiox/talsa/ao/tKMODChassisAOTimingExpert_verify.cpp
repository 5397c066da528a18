// Chooses the engine, and brings the timing of the chassis and that of its modules to agree.
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/outputEngine.h"

namespace nKVMEX100
{
namespace
{

using tText = tCaseInsensitiveWString;
namespace id = attributes;

// The engine of a controller that has memory of its own, from which it can repeat samples.
constexpr uint32_t regeneratingEngine = 6;

// Copies an attribute of the chassis to a module. The state goes with it, so that the module can tell what the user has
// chosen.
template <class T> void mirror(const tAttribute<T>& own, iKMODCartridgeAOTimingExpert& module, tStatus2& status)
{
    // Null here means that the module lacks the attribute. It is then passed over in silence,
    // which lets the chassis offer the same attributes to every kind of module.
    tAttribute<T>* its = optionalAttribute<T>(module, own.getID(), status);
    if (!its) return;
    // State and wish go first and the current value after them, so a rate wished as 1000 and
    // coerced to 1001.6 reaches the module with both numbers.
    its->set(own.state, own.userDesiredValue, status);
    its->setValueIfChanged(own.currentValue, status);
}

// Leaves the user's wish, or the default, of what an earlier verification has chosen or coerced.
template <class T> void returnToWishOfUser(tAttribute<T>& attribute, tStatus2& status)
{
    if (attribute.state == attributeState::setByExpert) attribute.resetToDefault(status);
    returnToWish(attribute, status);
}

// Starts from 0, so a module that yields no value never wins and an empty list gives 0. That suits
// only quantities that can't be negative.
template <class T> T largestOf(const tOutputModuleList& modules, uint32_t attributeID, tStatus2& status)
{
    T largest = 0;
    for (iKMODCartridgeAOTimingExpert* module : modules)
        largest = std::max(largest, moduleValue<T>(*module, attributeID, status).value_or(0));
    return largest;
}

}

// Undoes what the last verification left behind, so that coercion starts from the wishes again and
// doesn't build on its own results.
void tKMODChassisAOTimingExpert::beginVerification(uint32_t slotsWithChannels, tStatus2& status)
{
    returnToWishOfUser(_rate, status);
    returnToWishOfUser(_divisor, status);
    returnToWishOfUser(_clock.source, status);
    returnToWishOfUser(_timebase.rate(), status);
    returnToWishOfUser(_timebase.source(), status);
    chooseSegment(slotsWithChannels, status);
}

void tKMODChassisAOTimingExpert::chooseSegment(uint32_t slotsWithChannels, tStatus2& status)
{
    const nKVMRX100::tBackplaneCaps& backplane = _context->chassisCaps();
    // With a single segment there is nothing to choose, and neither the timing nor the sync pulse
    // is told of one.
    if (backplane.segments <= 1) return;
    setSegment(firstSegmentWith(slotsWithChannels, backplane).value_or(0),
               spanBothSegments(slotsWithChannels, backplane), status);
    _syncPulse.setSegment(_segment, _bothSegments);
}

// First half of the verification. It settles the engine and its terminals, then pushes the timing
// down, so that the modules can coerce it before analyzeModuleTiming gathers the results.
void tKMODChassisAOTimingExpert::analyzeOutputTimingEngine(bool onboardOnly, tStatus2& status)
{
    if (status.isError()) return;
    _refuseSinglePointOnDemand({sourceFile}, status);
    // Only an on-demand task can do without the engine. Any other timing type uses it without
    // asking further.
    _usesEngine = !isOnDemand() || usesEngineOnDemand();

    // The claim below hands on _engine.userDesiredValue, so the engine has to be settled first.
    if (_context->numbersEngines()) chooseEngine(onboardOnly, status);
    claimOutputEngine(_controller.settings, *_context, nKVMRX100::resourceNames::aoTiming, _engine.userDesiredValue,
                      status);
    _clockTerminal.setValueIfChanged(_qualified(_engineTerminal(tEngineSignal::sampleClock, status), status), status);
    // Only an onboard source is replaced by the engine's own terminal. An external one stays as
    // the user wished it.
    if (isOnboardClock(_clock.source.userDesiredValue))
        _clock.source.setValueIfChanged(_qualified(_engineTerminal(tEngineSignal::sampleClockTimebase, status), status),
                                        status);

    // Comes before the push, because it chooses the timebase that the push copies to the modules.
    if (_syncPulse.isNeeded()) checkDeltaSigmaTiming(status);
    pushTimingToModules(status);
}

// A task that doesn't use the engine takes 0, even with onboardOnly set. Otherwise the user's
// request holds, unless onboardOnly hands the decision to requireEngine.
void tKMODChassisAOTimingExpert::chooseEngine(bool onboardOnly, tStatus2& status)
{
    if (isSinglePoint()) refuseLastEngineForSinglePoint(_requestedEngine, status);
    uint32_t engine = _usesEngine ? _requestedEngine.userDesiredValue : 0;
    if (_usesEngine && onboardOnly)
        engine = requireEngine(regeneratingEngine, _requestedEngine, id::aoUseOnlyOnboardMemory, 1u, status);
    _takeEngine(engine, status);
}

// Refuses what delta-sigma modules can't do, and chooses the timebase that they share.
void tKMODChassisAOTimingExpert::checkDeltaSigmaTiming(tStatus2& status)
{
    // Any one of three things is enough to pass: a rate from the user, a divisor from the user, or
    // leave to use the default rate.
    if (!_rate.isSetByUser() && !_divisor.isSetByUser() && _allowsDefaultRate.getValue(status) == 0)
        report(status, statuses::sampleClockRateMissing);
    if (isSinglePoint())
    {
        // The report names each module that needs the pulse, so that the user can see which ones
        // stand in the way of single-point timing.
        nKVDIAG100::tReport explanation = report(status, statuses::syncPulseWithSinglePoint);
        for (const iKMODCartridgeAOTimingExpert* module : _syncPulse.modules())
            explanation.item(reportItem::deviceGUID, module->getContext().device);
    }
    chooseMasterTimebase(status);
}

// Second half of the verification. If two modules have coerced 1000 to 1000 and 1001.6, the
// chassis takes 1001.6, pushes it to both, and has them verify once more with it.
void tKMODChassisAOTimingExpert::analyzeModuleTiming(tStatus2& status)
{
    if (status.isError()) return;
    _timeSync.joinSyncDomain(status);
    _clock.source.retrieval = nullptr;
    _triggerRoutes.settings.sourceDriverID = _sourceControllerID.userDesiredValue;
    // Has to come before the push, in which tellModule passes the line found here to the modules.
    _syncPulse.resolveSource(_syncRole.getValue(status), status);
    _timeSync.verifyTimestamps(status);

    // Each module has coerced for itself. Now all take the fastest rate and the longest delay.
    aggregateModuleTiming(status);
    pushTimingToModules(status);
    for (iKMODCartridgeAOTimingExpert* module : _modules) module->verifyTiming(status);
    // Compares the modules with the rate that was pushed. After the next aggregation _rate could
    // already have followed a module that strayed, and the check would lose its reference.
    checkModulesAgree(status);
    aggregateModuleTiming(status);

    _aimStartTrigger(status);
    for (iKMODCartridgeAOTimingExpert* module : _modules) module->alignOutputDelay(status);
}

void tKMODChassisAOTimingExpert::aggregateModuleTiming(tStatus2& status)
{
    _rate.setValueIfChanged(largestOf<double>(_modules, _rate.getID(), status), status);
    _maximumRate.setValueIfChanged(largestOf<double>(_modules, _maximumRate.getID(), status), status);
    _syncPulse.setModuleDelay(largestOf<double>(_modules, id::moduleDelay, status), status);
    // The sample clock of a delta-sigma module is heeded at its falling edge.
    _clock.edge.setValueIfChanged(_syncPulse.isNeeded() ? values::edge::falling : _clock.edge.userDesiredValue, status);
    // Without this return, modules that have no divisor would yield 0, and that would overwrite
    // the divisor of the chassis.
    if (!_syncPulse.isNeeded()) return;

    // Only delta-sigma modules have a divisor.
    _divisor.setValueIfChanged(largestOf<uint32_t>(_modules, _divisor.getID(), status), status);
    takeSampleClockFromModule(status);
}

// A delta-sigma module makes the sample clock itself, and the engine follows it.
void tKMODChassisAOTimingExpert::takeSampleClockFromModule(tStatus2& status)
{
    // The first module speaks for all. front() needs a list that isn't empty, which the check of
    // isNeeded() in aggregateModuleTiming ensures.
    const tGUID& module = _syncPulse.modules().front()->getContext().device;
    const tText its = fullTerminalName(*_context, module, terminalNames::aoSampleClock, status);
    const tText& wanted = _clock.source.userDesiredValue;
    // Reports only a wish that is really lost: the user has named an external source, the task
    // isn't a slave, and the name isn't just another one for the module's terminal. The source is
    // replaced in any case.
    if (!isSlave() && _clock.source.isSetByUser() && !isOnboardClock(wanted) &&
        !_context->terminals->denoteSameTerminal(wanted, its, _context->device, status))
        withSetting(report(status, statuses::sampleClockSourceNotPossible), _clock.source.getID(), wanted);
    _clock.source.setValueIfChanged(its, status);
}

// Runs twice in a verification, first with the wishes for the modules to coerce, then with the
// aggregated values.
void tKMODChassisAOTimingExpert::pushTimingToModules(tStatus2& status)
{
    for (iKMODCartridgeAOTimingExpert* module : _modules)
    {
        _syncPulse.tellModule(*module, status);
        mirror(_syncRole, *module, status);
        mirror(timingType, *module, status);
        mirror(_rate, *module, status);
        mirror(_timebase.rate(), *module, status);
        mirror(_divisor, *module, status);
        mirror(_timebase.source(), *module, status);
    }
}

// Exact comparison of doubles works here, because the modules were all handed the same numbers. A
// difference means that one has coerced again on its own.
void tKMODChassisAOTimingExpert::checkModulesAgree(tStatus2& status)
{
    const auto delayOf = [&](iKMODCartridgeAOTimingExpert& module) {
        return moduleValue<double>(module, id::syncPulseMinimumDelay, status);
    };
    // The list of the sync pulse may be empty, so front() is reached only if the pulse is needed.
    // Without a common delay just the rates are compared.
    const std::optional<double> common = _syncPulse.isNeeded() ? delayOf(*_syncPulse.modules().front()) : std::nullopt;
    for (iKMODCartridgeAOTimingExpert* module : _modules)
    {
        const std::optional<double> rate = moduleValue<double>(*module, _rate.getID(), status);
        const std::optional<double> delay = delayOf(*module);
        if ((rate && *rate != _rate.currentValue) || (delay && common && *delay != *common))
            report(status, statuses::internalFault);
    }
}

}
