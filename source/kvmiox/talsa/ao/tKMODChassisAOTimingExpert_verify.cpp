// Chooses the engine, and brings the timing of the chassis and that of its modules to agree.
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/outputEngine.h"

namespace nKVMEX100
{
namespace
{

using tExpert = tKMODChassisAOTimingExpert;
using tText = tCaseInsensitiveWString;
namespace id = attributes;

// Of a controller: the one with memory of its own.
constexpr uint32_t regeneratingEngine = 6;

template <class T> void startFromWish(tAttribute<T>& attribute, tStatus2& status)
{
    attribute.setValueIfChanged(attribute.userDesiredValue, status);
}

template <class T> void forgetExpertsChoice(tAttribute<T>& attribute, tStatus2& status)
{
    if (attribute.state == attributeState::setByExpert) attribute.resetToDefault(status);
}

// With its state, so that the module can tell what the user has chosen.
template <class T> void mirror(const tAttribute<T>& own, iKMODCartridgeAOTimingExpert& module, tStatus2& status)
{
    tAttribute<T>* its = optionalAttribute<T>(module, own.getID(), status);
    if (!its) return;
    its->set(own.state, own.userDesiredValue, status);
    its->setValueIfChanged(own.currentValue, status);
}

template <class T> T largestOf(const tOutputModuleList& modules, uint32_t attributeID, tStatus2& status)
{
    T largest = 0;
    for (iKMODCartridgeAOTimingExpert* module : modules)
        largest = std::max(largest, moduleValue<T>(*module, attributeID, status).value_or(0));
    return largest;
}

// All delta-sigma modules of a task run from one timebase: a reference clock of the chassis, or one of their own.
// What the user has left open of its source and rate follows from the rest.
struct tMasterTimebaseChoice
{
    void run()
    {
        if (source.isSetByUser()) return findRate();
        if (rate.isSetByUser()) return findSource();
        // A strategy has given all chassis of the task the same one.
        if (isSet(source) && isSet(rate)) return;

        iKMODCartridgeAOTimingExpert* fastest = modules.front();
        for (iKMODCartridgeAOTimingExpert* module : modules)
            if (rateOf(*module) > rateOf(*fastest)) fastest = module;
        if (!takeReferenceClock(rateOf(*fastest))) source.set(attributeState::setByExpert, sourceOf(*fastest), status);
        rate.set(attributeState::setByExpert, rateOf(*fastest), status);
    }

    void findRate()
    {
        if (const f64k known = rateOfChassisClock(); known.isSet())
        {
            const double hertz = known.getValue(status);
            return takeRate(hertz, tTolerantDouble{rate.currentValue} == hertz, source.getID(), source.currentValue);
        }
        for (iKMODCartridgeAOTimingExpert* module : modules)
            if (const tText its = sourceOf(*module);
                context.terminals->denoteSameTerminal(its, source.currentValue, context.device, status))
                return takeRate(rateOf(*module), rate.currentValue == rateOf(*module), id::moduleTimebaseSource, its);
    }

    f64k rateOfChassisClock()
    {
        constexpr std::pair<tWideView, double> masterTimebases[] = {{terminalNames::timebase10MHz, 10e6},
                                                                    {terminalNames::timebase12M8Hz, 12.8e6},
                                                                    {terminalNames::timebase13M1072Hz, 13.1072e6}};
        const tText name = fullTerminalName(context, context.device, source.currentValue, status);
        for (const auto& [itsName, hertz] : masterTimebases)
            if (localPartOf(name, status) == itsName) return hertz;
        if (!context.keepsTime()) return {};
        for (const nKVMRX100::tReferenceClock& clock : context.chassisCaps().referenceClocks)
            if (context.terminals->denoteSameTerminal(name, clock.name, context.device, status)) return clock.rate;
        return {};
    }

    void takeRate(double hertz, bool isAsTold, uint32_t sourceID, const tText& sourceName)
    {
        if (!rate.isSetByUser())
            rate.set(attributeState::setByExpert, hertz, status);
        else if (!isAsTold)
            withSetting(withSetting(report(status, statuses::timebaseMismatch, sourceFile), sourceID, sourceName),
                        rate.getID(), rate.currentValue);
    }

    void findSource()
    {
        if (takeReferenceClock(rate.currentValue)) return;
        const auto* module =
            std::ranges::find_if(modules, [&](auto* one) { return rateOf(*one) == rate.currentValue; });
        if (module != modules.end()) source.set(attributeState::setByExpert, sourceOf(**module), status);
    }

    bool takeReferenceClock(double hertz)
    {
        for (const nKVMRX100::tReferenceClock& clock : context.chassisCaps().referenceClocks)
        {
            if (tTolerantDouble{clock.rate} != hertz) continue;
            source.set(attributeState::setByExpert, fullTerminalName(context, context.device, clock.name, status),
                       status);
            return true;
        }
        return false;
    }

    double rateOf(iKMODCartridgeAOTimingExpert& module)
    {
        return valueOfAttribute<double>(module, id::moduleTimebaseRate, status);
    }

    tText sourceOf(iKMODCartridgeAOTimingExpert& module)
    {
        return valueOfAttribute<tText>(module, id::moduleTimebaseSource, status);
    }

    const tExpertContext& context;
    const tOutputModuleList& modules;
    tTextAttribute& source;
    tDoubleAttribute& rate;
    const char* sourceFile;
    tStatus2& status;
};

}

void tExpert::beginAnalysis(uint32_t slotsWithChannels, tStatus2& status)
{
    heedModulesIn(slotsWithChannels, status);
    // The last choice of a common timebase must not complete what the user has said of it since.
    forgetExpertsChoice(_timebase.source(), status);
    forgetExpertsChoice(_timebase.rate(), status);

    const nKVMRX100::tBackplaneCaps& backplane = _context->chassisCaps();
    if (backplane.segments > 1)
        setSegment(firstSegmentWith(slotsWithChannels, backplane).value_or(0),
                   spanBothSegments(slotsWithChannels, backplane), status);
}

void tExpert::analyzeOutputTimingEngine(bool onboardOnly, tStatus2& status)
{
    if (status.isError()) return;
    forgetLastCompile(status);
    if (isOnDemand() && wantsSinglePoints())
        withSetting(report(status, statuses::singlePointOnDemand, sourceFile), _timingType.getID(),
                    _timingType.currentValue)
            .setting(_acquisitionType.getID(), _acquisitionType.currentValue);
    _usesEngine = !isOnDemand() || usesEngineOnDemand();

    if (_context->numbersEngines()) chooseEngine(onboardOnly, status);
    claimOutputEngine(_controller.settings, *_context, nKVMRX100::resourceNames::aoTiming, _engine.userDesiredValue,
                      status);
    _clockTerminal.setValueIfChanged(qualified(engineTerminal(tEngineSignal::sampleClock, status), status), status);
    if (isOnboardClock(_clock.source.userDesiredValue))
        _clock.source.setValueIfChanged(qualified(engineTerminal(tEngineSignal::sampleClockTimebase, status), status),
                                        status);

    if (_syncPulse.isNeeded()) checkDeltaSigmaTiming(status);
    pushTimingToModules(status);
}

// What was coerced for other settings must not be taken for the user's wish.
void tExpert::forgetLastCompile(tStatus2& status)
{
    attachEngineRetrieval(false, status);
    _clock.source.retrieval = nullptr;
    startFromWish(_rate, status);
    startFromWish(_clock.source, status);
    startFromWish(_timebase.source(), status);
    startFromWish(_timebase.rate(), status);
    startFromWish(_timebase.divisor, status);
}

void tExpert::chooseEngine(bool onboardOnly, tStatus2& status)
{
    if (isSinglePoint()) refuseLastEngineForSinglePoint(_requestedEngine, status, sourceFile);
    uint32_t engine = _usesEngine ? _requestedEngine.userDesiredValue : 0;
    if (_usesEngine && onboardOnly)
        engine =
            requireEngine(regeneratingEngine, _requestedEngine, id::aoUseOnlyOnboardMemory, 1u, status, sourceFile);
    _requestedEngine.setValueIfChanged(engine, status);
    _engine.set(attributeState::setByExpert, engine, status);
}

void tExpert::checkDeltaSigmaTiming(tStatus2& status)
{
    if (!_rate.isSetByUser() && !_timebase.divisor.isSetByUser() && _allowsDefaultRate.getValue(status) == 0)
        report(status, statuses::sampleClockRateMissing, sourceFile);
    if (isSinglePoint())
    {
        nKVDIAG100::tReport explanation = report(status, statuses::syncPulseWithSinglePoint, sourceFile);
        for (const iKMODCartridgeAOTimingExpert* module : _syncPulse.modules())
            explanation.item(reportItem::deviceGUID, module->getContext().device);
    }
    if (status.isError()) return;
    tMasterTimebaseChoice{*_context, _syncPulse.modules(), _timebase.source(), _timebase.rate(), sourceFile, status}
        .run();
}

void tExpert::analyzeModuleTiming(tStatus2& status)
{
    if (status.isError()) return;
    _timeSync.joinSyncDomain(status);
    _triggerRoutes.settings.sourceDriverID = _sourceControllerID.userDesiredValue;
    _syncPulse.resolveSource(_syncRole.getValue(status), status);
    _timeSync.verifyTimestamps(status);

    // Each module has coerced for itself. Now all take the fastest rate and the longest delay.
    aggregateModuleTiming(status);
    pushTimingToModules(status);
    for (iKMODCartridgeAOTimingExpert* module : _modules) module->verifyTiming(status);
    checkModulesAgree(status);
    aggregateModuleTiming(status);

    _startTrigger.setEngineTerminal(tEngineSide::output, status);
    for (iKMODCartridgeAOTimingExpert* module : _modules) module->alignOutputDelay(status);
}

void tExpert::aggregateModuleTiming(tStatus2& status)
{
    _rate.setValueIfChanged(largestOf<double>(_modules, _rate.getID(), status), status);
    _maximumRate.setValueIfChanged(largestOf<double>(_modules, _maximumRate.getID(), status), status);
    _syncPulse.setModuleDelay(largestOf<double>(_modules, id::moduleDelay, status), status);
    if (!_syncPulse.isNeeded()) return;

    // Only delta-sigma modules have a divisor.
    _timebase.divisor.setValueIfChanged(largestOf<uint32_t>(_modules, _timebase.divisor.getID(), status), status);
    takeSampleClockFromModule(status);
}

void tExpert::takeSampleClockFromModule(tStatus2& status)
{
    const tGUID& module = _syncPulse.modules().front()->getContext().device;
    const tText its = fullTerminalName(*_context, module, terminalNames::aoSampleClock, status);
    const tText& wanted = _clock.source.userDesiredValue;
    if (!isSlave() && _clock.source.isSetByUser() && !isOnboardClock(wanted) &&
        !_context->terminals->denoteSameTerminal(wanted, its, _context->device, status))
        withSetting(report(status, statuses::sampleClockSourceNotPossible, sourceFile), _clock.source.getID(), wanted);
    _clock.source.setValueIfChanged(its, status);
    _clock.edge.setValueIfChanged(values::edge::falling, status);
}

void tExpert::pushTimingToModules(tStatus2& status)
{
    for (iKMODCartridgeAOTimingExpert* module : _modules)
    {
        _syncPulse.tellModule(*module, status);
        mirror(_syncRole, *module, status);
        mirror(_timingType, *module, status);
        mirror(_rate, *module, status);
        mirror(_timebase.rate(), *module, status);
        mirror(_timebase.divisor, *module, status);
        mirror(_timebase.source(), *module, status);
    }
}

void tExpert::checkModulesAgree(tStatus2& status)
{
    const auto delayOf = [&](iKMODCartridgeAOTimingExpert& module) {
        return moduleValue<double>(module, id::syncPulseMinimumDelay, status);
    };
    const std::optional<double> common = _syncPulse.isNeeded() ? delayOf(*_syncPulse.modules().front()) : std::nullopt;
    for (iKMODCartridgeAOTimingExpert* module : _modules)
    {
        const std::optional<double> rate = moduleValue<double>(*module, _rate.getID(), status);
        const std::optional<double> delay = delayOf(*module);
        if ((rate && *rate != _rate.currentValue) || (delay && common && *delay != *common))
            report(status, statuses::internalFault, sourceFile);
    }
}

}
