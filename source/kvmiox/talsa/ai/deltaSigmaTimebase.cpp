#include "kvmiox/talsa/ai/deltaSigmaTimebase.h"

#include "kvkiwano/numbers.h"
#include "kvkiwano/textConversions.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tTerminalNameBuilder.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"
#include "kvmiox/talsa/chassisTiming.h"

namespace nKVMEX100
{
namespace
{

using nKVMRX100::tReferenceClock;
using tModule = iKMODCartridgeAITimingExpert;

// The user tells the timebase by a source and a rate. Modules with a reference clock have another pair of attributes
// for that than the other delta-sigma modules, with errors of its own.
struct tPair
{
    uint32_t source, rate;
    int32_t mismatch, sourceNotPossible, rateMissing;
};

constexpr tPair timebasePair{attributes::sampleClockTimebaseSource, attributes::sampleClockTimebaseRate,
                             statuses::timebaseMismatch, statuses::timebaseSourceNotPossible,
                             statuses::timebaseRateMissing};
constexpr tPair referenceClockPair{attributes::dsaTimebaseSource, attributes::dsaTimebaseRate,
                                   statuses::dsaTimebaseMismatch, statuses::dsaTimebaseSourceNotPossible,
                                   statuses::dsaTimebaseRateMissing};

struct tChoice
{
    tModule* master = nullptr;
    double rate = 0;
    const tReferenceClock* ofChassis = nullptr; // null when the timebase is that of the master
};

// The choice of the timebase in one verification, and its way to the modules. As soon as a module with a reference
// clock has channels, the timebase is chosen by the reference clocks, and one of those modules leads.
class tDistribution
{
public:
    tDistribution(const tAITimingParts& parts, bool usesReferenceClock, tStatus2& status)
        : _parts(parts), _usesReferenceClock(usesReferenceClock),
          _pair(usesReferenceClock ? referenceClockPair : timebasePair),
          _rate(usesReferenceClock ? parts.timebase.dsaRate : parts.timebase.rate),
          _source(usesReferenceClock ? parts.timebase.getSecondSourceSelection() : parts.timebase.getSourceSelection()),
          _masters(usesReferenceClock ? parts.modules.withReferenceClock : parts.modules.deltaSigma),
          _chassisClocks(parts.context.chassisCaps().referenceClocks), _status(status)
    {}

    // Whether the source that was asked for is a clock of the chassis or of a delta-sigma module of the task. It is,
    // too, when no source was asked for.
    bool isSourceOnboard() const;
    // Chooses among those clocks, and answers the master.
    tModule* shareOnboardTimebase();
    // Takes a timebase from outside as it was described, and answers the master.
    tModule* applyRequestedTimebase();
    // Makes the master's sample clock the source of the engine's, and the engine's that of all modules.
    void takeSampleClockFrom(const tModule& master, tWideView engineSampleClock, bool checksSource) const;

private:
    tChoice choose();
    tChoice chooseFastest() const;
    tChoice chooseByRate() const;
    tChoice chooseBySource();
    tChoice moduleOfSource() const;

    void handOver(tModule&, const tChoice&, const tCaseInsensitiveWString& terminal) const;
    void refuseOtherSource(const tTextAttribute&, tWideView terminal, const tGUID& device, int32_t code) const;
    void refuseMismatch(const tPair&, double rate) const;

    f64k requestedRate() const
    {
        return _usesReferenceClock ? _parts.timebase.getSecondRate(_status) : _parts.timebase.getRate(_status);
    }
    tCaseInsensitiveWString localNameOfSource(tGUID& owner) const;
    tCaseInsensitiveWString terminalOf(const tModule&, tWideView name) const;

    const tAITimingParts& _parts;
    const bool _usesReferenceClock;
    const tPair& _pair;
    tDoubleAttribute& _rate;
    const tCaseInsensitiveWString& _source;
    const tModuleTimingList& _masters; // the modules that could lead
    const std::span<const tReferenceClock> _chassisClocks;
    tStatus2& _status;
};

tCaseInsensitiveWString tDistribution::localNameOfSource(tGUID& owner) const
{
    tNarrowString local;
    _parts.context.terminals->splitTerminalNameForDevice(_source, _parts.context.device, owner, local, _status);
    tCaseInsensitiveWString wide;
    nKVMRX100::convertMultiByteToWide(local, wide, _status);
    return wide;
}

tCaseInsensitiveWString tDistribution::terminalOf(const tModule& module, tWideView name) const
{
    return fullTerminalName(_parts.context, module.getContext().device, name, _status);
}

void tDistribution::refuseMismatch(const tPair& pair, double rate) const
{
    withSetting(report(_status, pair.mismatch), pair.source, _source).setting(pair.rate, rate);
}

void tDistribution::refuseOtherSource(const tTextAttribute& source, tWideView terminal, const tGUID& device,
                                      int32_t code) const
{
    if (source.isSetByUser() &&
        !_parts.context.terminals->denoteSameTerminal(source.userDesiredValue, terminal, device, _status))
        withSetting(report(_status, code), source.getID(), source.userDesiredValue);
}

bool tDistribution::isSourceOnboard() const
{
    const auto isSource = [&](tWideView name) { return _parts.areSame(_source, name, _status); };
    if (isSource(u"") || isSource(terminalNames::onboardClock) || isSource(terminalNames::timebase20MHz) ||
        isSource(terminalNames::timebase80MHz))
        return true;
    if (std::ranges::any_of(_chassisClocks, isSource, &tReferenceClock::name)) return true;
    return std::ranges::any_of(_parts.modules.deltaSigma, [&](const tModule* module) {
        return _usesReferenceClock ? offersReferenceClock(*module, _source, _status)
                                   : isSource(terminalOf(*module, terminalNames::aiTimebase));
    });
}

tChoice tDistribution::choose()
{
    const auto& timebase = _parts.timebase;
    const tTextAttribute& source = _usesReferenceClock ? timebase.dsaSource : timebase.source;
    // In a task over several chassis, the strategy names the timebase of the master chassis, and the others run from
    // that too. So it counts like one that the user names.
    const bool isOfStrategy = isSet(source) && readSyncRole(_parts.attributes, _status) == values::syncRole::master;
    const bool isNamed =
        source.isSetByUser() || isOfStrategy || (isSet(timebase.multiTaskRate) && isSet(timebase.multiTaskSource));
    return isNamed ? chooseBySource() : _rate.isSetByUser() ? chooseByRate() : chooseFastest();
}

// With nothing asked for, the module with the fastest timebase leads, and of equal ones the first. When the chassis has
// a clock of that rate, its clock is taken instead of the module's.
tChoice tDistribution::chooseFastest() const
{
    tChoice choice;
    for (tModule* module : _masters)
        if (const auto* rate = optionalAttribute<double>(*module, _pair.rate, _status))
            if (rate->defaultValue > choice.rate) choice = {module, rate->defaultValue};
    choice.ofChassis = clockOfRate(_chassisClocks, choice.rate);
    return choice;
}

// A clock of the chassis comes before one of a module. A rate that neither has is refused.
tChoice tDistribution::chooseByRate() const
{
    const double wanted = _rate.userDesiredValue;
    if (const tReferenceClock* clock = clockOfRate(_chassisClocks, wanted))
        return {_masters.front(), clock->rate, clock};
    for (tModule* module : _masters)
        if (const auto* rate = optionalAttribute<double>(*module, _pair.rate, _status))
            if (tTolerantDouble{rate->defaultValue} == wanted) return {module, wanted};
    refuseMismatch(_pair, wanted);
    return {};
}

// The source may be a clock of the chassis, the timebase of a module, or one of the timebases that have a name on every
// device. Its rate follows from the name, so a rate of the user has to agree.
tChoice tDistribution::chooseBySource()
{
    tGUID owner;
    const tCaseInsensitiveWString local = localNameOfSource(owner);
    const bool isOnChassis = !_chassisClocks.empty() && owner == _parts.context.device;
    const tReferenceClock* ofChassis = isOnChassis ? clockNamed(_chassisClocks, local) : nullptr;
    if (!ofChassis)
        if (const tChoice ofModule = moduleOfSource(); ofModule.master) return ofModule;

    const tReferenceClock* clock = ofChassis ? ofChassis : clockNamed(masterTimebases, local);
    if (!clock)
    {
        withSetting(report(_status, _pair.sourceNotPossible), _pair.source, _source);
        return {};
    }
    if (!_rate.isSetByUser())
        _rate.set(attributeState::setByExpert, clock->rate, _status);
    else if (const double wanted = requestedRate().getValue(_status); tTolerantDouble{clock->rate} != wanted)
        refuseMismatch(timebasePair, wanted);
    return {isOnChassis ? _masters.front() : nullptr, clock->rate, ofChassis};
}

// Answers the module whose own timebase is the source. The choice has no master when there is none.
tChoice tDistribution::moduleOfSource() const
{
    for (tModule* module : _masters)
    {
        const auto* source = optionalAttribute<tCaseInsensitiveWString>(*module, _pair.source, _status);
        auto* rate = optionalAttribute<double>(*module, _pair.rate, _status);
        if (!source || !rate ||
            !_parts.context.terminals->denoteSameTerminal(source->defaultValue, _source, module->getContext().device,
                                                          _status))
            continue;
        if (_rate.isSetByUser())
            if (const double wanted = requestedRate().getValue(_status); tTolerantDouble{rate->defaultValue} != wanted)
                refuseMismatch(_pair, wanted);
        return {module, rate->getValue(_status)};
    }
    return {};
}

tModule* tDistribution::shareOnboardTimebase()
{
    const tChoice choice = choose();
    if (!choice.master || choice.rate == 0) report(_status, statuses::internalFault);
    if (_status.isError()) return nullptr;

    const tWideView name = _usesReferenceClock ? terminalNames::timebase12M8Hz
                           : choice.ofChassis  ? tWideView(choice.ofChassis->name)
                                               : terminalNames::aiTimebase;
    const tCaseInsensitiveWString terminal =
        choice.ofChassis ? _parts.qualified(name, _status) : terminalOf(*choice.master, name);
    auto& timebase = _parts.timebase;
    // From a reference clock the module makes a timebase of another rate, and that is the one which the chassis is
    // told.
    double timebaseRate = choice.rate;
    if (_usesReferenceClock)
    {
        if (const auto* own = typedAttribute<double>(*choice.master, timebasePair.rate, _status))
            timebaseRate = own->defaultValue;
        timebase.dsaSource.setValueIfChanged(terminal, _status);
        timebase.dsaRate.setValueIfChanged(choice.rate, _status);
    }
    else
        timebase.terminal.setValueIfChanged(terminal, _status);

    for (tModule* module : _parts.modules.deltaSigma) handOver(*module, choice, terminal);
    timebase.chosenSource.set(attributeState::setByExpert, terminal, _status);
    timebase.chosenRate.set(attributeState::setByExpert, timebaseRate, _status);
    return choice.master;
}

void tDistribution::handOver(tModule& module, const tChoice& choice, const tCaseInsensitiveWString& terminal) const
{
    // A module without a reference clock takes the chosen one as its timebase.
    const tPair& pair = module.queryTimingAttributePtr(_pair.rate, _status) ? _pair : timebasePair;
    auto* rate = optionalAttribute<double>(module, pair.rate, _status);
    auto* source = optionalAttribute<tCaseInsensitiveWString>(module, pair.source, _status);
    if (!rate || !source) return;
    rate->set(attributeState::setByExpert, choice.rate, _status);
    if (!choice.ofChassis)
        refuseOtherSource(*source, terminal, choice.master->getContext().device, pair.sourceNotPossible);
    source->set(attributeState::setByExpert, terminal, _status);
    module.updateTimebaseDivisor(_status);
}

tModule* tDistribution::applyRequestedTimebase()
{
    const f64k requested = requestedRate();
    if (!requested.isSet()) report(_status, _pair.rateMissing);
    const double rate = requested.getValue(_status);
    // Some names stand for a certain rate, wherever the clock comes from.
    if (!_usesReferenceClock)
    {
        tGUID owner;
        const tReferenceClock* standard = clockNamed(masterTimebases, localNameOfSource(owner));
        if (standard && tTolerantDouble{standard->rate} != rate) refuseMismatch(timebasePair, rate);
    }

    const tCaseInsensitiveWString terminal = _parts.qualified(_source, _status);
    const tModuleTimingExperts& modules = _parts.modules;
    for (tModule* module : modules.deltaSigma)
    {
        const tPair& pair =
            module->getContext().product->timebaseCaps->singleReference ? referenceClockPair : timebasePair;
        auto* itsRate = optionalAttribute<double>(*module, pair.rate, _status);
        auto* itsSource = optionalAttribute<tCaseInsensitiveWString>(*module, pair.source, _status);
        if (!itsRate || !itsSource) continue;
        refuseOtherSource(*itsSource, terminal, _parts.context.device, statuses::timebaseSourceNotPossible);
        if (itsRate->isSetByUser() && itsRate->userDesiredValue != rate)
            withSetting(report(_status, statuses::timebaseRateNotPossible), pair.rate, itsRate->userDesiredValue);
        itsRate->set(attributeState::setByExpert, rate, _status);
        itsSource->set(attributeState::setByExpert, terminal, _status);
        module->updateTimebaseDivisor(_status);
    }

    tModule* first = modules.deltaSigma.front();
    const bool allMakeTheirOwn = modules.withReferenceClock.size() == modules.deltaSigma.size();
    _parts.timebase.chosenSource.set(attributeState::setByExpert, terminal, _status);
    _parts.timebase.chosenRate.set(attributeState::setByExpert,
                                   allMakeTheirOwn ? first->getContext().product->timebaseCaps->baseRate : rate,
                                   _status);
    return first;
}

void tDistribution::takeSampleClockFrom(const tModule& master, tWideView engineSampleClock, bool checksSource) const
{
    const auto check = [&](const tTextAttribute& source, tWideView terminal) {
        if (checksSource && namesOtherThanOnboardClock(source))
            refuseOtherSource(source, terminal, _parts.context.device, statuses::sampleClockSourceNotPossible);
    };

    tTextAttribute& source = _parts.clock.source;
    const tCaseInsensitiveWString ofMaster = terminalOf(master, terminalNames::aiSampleClock);
    check(source, ofMaster);
    source.set(attributeState::setByExpert, ofMaster, _status);
    _parts.clock.activeEdge.setValueIfChanged(values::edge::falling, _status);

    const tCaseInsensitiveWString ofEngine = _parts.qualified(engineSampleClock, _status);
    for (tModule* module : _parts.modules.deltaSigma)
        if (auto* its = optionalAttribute<tCaseInsensitiveWString>(*module, attributes::sampleClockSource, _status))
        {
            check(*its, ofEngine);
            its->set(attributeState::setByExpert, ofEngine, _status);
        }
}

// Without this, a task whose delta-sigma modules have all left would go on waiting for the clocks of one of them.
void forgetDeltaSigmaClocks(const tAITimingParts& parts, tStatus2& status)
{
    if (!parts.timebase.isChosenByExpert()) return;
    parts.timebase.chosenRate.resetToDefault(status);
    parts.timebase.chosenSource.resetToDefault(status);
    if (parts.clock.source.state == attributeState::setByExpert) parts.clock.source.resetToDefault(status);
    returnToWish(parts.clock.activeEdge, status);
}

}

tDeltaSigmaClocking distributeDeltaSigmaTimebase(const tAITimingParts& parts, tWideView engineSampleClock,
                                                 tStatus2& status)
{
    tDeltaSigmaClocking clocking;
    clocking.usesReferenceClock = !parts.modules.withReferenceClock.empty();
    clocking.hasChannels = !parts.modules.deltaSigma.empty();
    if (!clocking.hasChannels)
    {
        forgetDeltaSigmaClocks(parts, status);
        return clocking;
    }

    if (!parts.clock.getRequestedRate(status).isSet()) report(status, statuses::sampleClockRateMissing);
    if (status.isError()) return clocking;

    tDistribution distribution(parts, clocking.usesReferenceClock, status);
    const int32_t role = readSyncRole(parts.attributes, status);
    // A slave takes the timebase of its master chassis, which comes from outside, whatever its name.
    clocking.isShared =
        distribution.isSourceOnboard() && (role == values::syncRole::master || role == values::syncRole::none);
    clocking.master = clocking.isShared ? distribution.shareOnboardTimebase() : distribution.applyRequestedTimebase();
    if (!status.isError())
        distribution.takeSampleClockFrom(*clocking.master, engineSampleClock, role != values::syncRole::slave);
    return clocking;
}

}
