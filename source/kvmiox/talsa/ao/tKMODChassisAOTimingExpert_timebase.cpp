// The timebase of an analog-output task, and the divisor that makes the sample clock of it.
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/settingReports.h"

namespace nKVMEX100
{
namespace
{

using tText = tCaseInsensitiveWString;
namespace id = attributes;

// All delta-sigma modules of a task run from one timebase: a reference clock of the chassis, or one of their own. This
// chooses it. What the user has left open of its source and rate follows from the rest.
struct tMasterTimebaseChoice
{
    void run()
    {
        if (source.isSetByUser()) return findRate();
        if (rate.isSetByUser()) return findSource();
        // A strategy has given all chassis of the task the same one.
        if (isSet(source) && isSet(rate)) return;

        // Nobody has chosen anything, so all take the timebase of the fastest module.
        iKMODCartridgeAOTimingExpert* fastest = modules.front();
        for (iKMODCartridgeAOTimingExpert* module : modules)
            if (rateOf(*module) > rateOf(*fastest)) fastest = module;
        if (!takeReferenceClock(rateOf(*fastest))) source.set(attributeState::setByExpert, sourceOf(*fastest), status);
        rate.set(attributeState::setByExpert, rateOf(*fastest), status);
    }

    // The user has named the source.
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
        const tText name = fullTerminalName(context, context.device, source.currentValue, status);
        if (const auto* clock = clockNamed(masterTimebases, localPartOf(name, status))) return clock->rate;
        if (!context.keepsTime()) return {};
        for (const nKVMRX100::tReferenceClock& clock : context.chassisCaps().referenceClocks)
            if (context.terminals->denoteSameTerminal(name, clock.name, context.device, status)) return clock.rate;
        return {};
    }

    // Takes the rate of the source. A user who has told another one is refused.
    void takeRate(double hertz, bool isAsTold, uint32_t sourceID, const tText& sourceName)
    {
        if (!rate.isSetByUser())
            rate.set(attributeState::setByExpert, hertz, status);
        else if (!isAsTold)
            withSetting(withSetting(report(status, statuses::timebaseMismatch), sourceID, sourceName), rate.getID(),
                        rate.currentValue);
    }

    // The user has given the rate only.
    void findSource()
    {
        if (takeReferenceClock(rate.currentValue)) return;
        const auto module = std::ranges::find_if(modules, [&](auto* one) { return rateOf(*one) == rate.currentValue; });
        if (module == modules.end()) return;
        source.set(attributeState::setByExpert, sourceOf(**module), status);
    }

    // Takes a clock of the chassis, if it has one of this rate.
    bool takeReferenceClock(double hertz)
    {
        const auto* clock = clockOfRate(context.chassisCaps().referenceClocks, hertz);
        if (clock)
            source.set(attributeState::setByExpert, fullTerminalName(context, context.device, clock->name, status),
                       status);
        return clock != nullptr;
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

void tKMODChassisAOTimingExpert::chooseMasterTimebase(tStatus2& status)
{
    if (status.isError()) return;
    tMasterTimebaseChoice{*_context, _syncPulse.modules(), _timebase.source(), _timebase.rate(), sourceFile, status}
        .run();
}

void tKMODChassisAOTimingExpert::compileTimebase(tStatus2& status)
{
    _rate.setValueIfChanged(std::max(_rate.currentValue, _slowestRate(divisorLimits().most)), status);
    _clockIsExternal = !_syncPulse.isNeeded() && !_sourceIsEngineTimebase(status);
    tText to = _qualified(_engineTerminal(tEngineSignal::sampleClockTimebase, status), status);
    if (status.isError()) return;
    if (!_usesEngine)
    {
        _timebaseTerminal.setValueIfChanged(to, status);
        return _timebase.releaseRoute(status);
    }

    // A user who has chosen the divisor leaves the rate to follow from it.
    const f64k rate = _divisor.isSetByUser() ? f64k() : _rate.currentValue;
    const uint32_t fastest = _fastestTimebase(rate, divisorLimits(), caps().leastUpdateDivisors.startTrigger, status);
    tText from = _timebase.settleSource(fastest, status);
    // With delta-sigma modules the attribute tells the oscillator, and not the engine's terminal for it.
    const bool tellsSource = _syncPulse.isNeeded() || _syncPulse.comesFromOtherChassis();
    _timebaseTerminal.setValueIfChanged(tellsSource ? from : to, status);
    takeFastPaths(from, to, status);
    _timebase.compileRoute(from, to, status);

    if (namesAnyTerminal(_timebaseExports.getValue(status)))
        report(status, statuses::attributeNotSupported, timebaseSourceFile, 327)
            .attribute(reportItem::firstAttributeID, _timebaseExports.getID());
}

// A timebase stays on the ordinary paths only within one chassis, in a task that no other chassis shares. Otherwise it
// takes the paths for high frequencies.
void tKMODChassisAOTimingExpert::takeFastPaths(tText& from, tText& to, tStatus2& status)
{
    if (status.isError() || from.empty()) return;
    tOutputTimebaseSource timebase(from, *_context, status);
    if (!timebase.isFastAlready)
    {
        if (timebase.isInOtherChassis && !timebase.isOfModule)
            withSetting(report(status, statuses::valueOutOfRange, timebaseSourceFile, 629), _timebase.source().getID(),
                        from);
        const bool isShared = _syncRole.getValue(status) != values::syncRole::none;
        if (!timebase.isInOtherChassis && !isShared && localPartOf(from, status) != terminalNames::port0line3) return;
    }
    timebase.moveToFastPath(status);
    takeHighFrequencyPath(to, status);
}

// The rate becomes the nearest that a divisor gives, unless the divisor was chosen.
void tKMODChassisAOTimingExpert::divideSampleClock(tStatus2& status)
{
    if (!isSet(_divisor)) chooseDivisor(status);
    const double undivided = _timebase.getCoercedRate(status).isSet() ? _timebase.rate().currentValue : 0;
    _rate.setValueIfChanged(undivided / _divisor.getValue(status), status);
}

void tKMODChassisAOTimingExpert::chooseDivisor(tStatus2& status)
{
    const tDoubleAttribute& timebaseRate = _timebase.rate();
    if (!_timebase.getCoercedRate(status).isSet())
        report(status, statuses::divisorNeedsTimebaseRate, timebaseSourceFile, 382)
            .conflictingAttribute(timebaseRate.getID(), timebaseRate.currentValue)
            .conflictingAttribute(_rate.getID(), _rate.currentValue)
            .conflictingAttribute(_divisor.getID(), terminalNames::none);

    const nKVMRX100::tCountLimits limits = divisorLimits();
    const double exact = timebaseRate.currentValue / _rate.currentValue;
    const uint32_t nearest = roundToNearestUInt32(exact);
    if (nearest < limits.least)
        report(status, statuses::sampleClockRateTooHigh, timebaseSourceFile, 394)
            .attributeWithValue(_rate.getID(), _rate.userDesiredValue)
            .item(reportItem::maximum, _timebase.getBaseRate() / limits.least);
    if (exact >= limits.most + 0.5) report(status, statuses::timebaseDivisorClamped, timebaseSourceFile, 399);
    _divisor.setValueIfChanged(std::min(nearest, limits.most), status);
}

}
