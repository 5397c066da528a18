// The chassis proposes a rate, each module coerces it to one of its own, and the highest answer is proposed again until
// all agree. What time is left in a scan then goes to the converters.
#include "kvkiwano/numbers.h"
#include "kvmiox/ai/channelInterfaces.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/ai/moduleInterfaces.h"
#include "kvmiox/talsa/ai/tKMODChassisAIDigitizerSubExpert.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"
#include "kvmiox/talsa/chassisTiming.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;
namespace units = values::digitalWidthUnits;

constexpr uint32_t mostPasses = 10000;
// Seconds that a conversion gets beyond its least: at most, and how closely the search comes to what fits.
constexpr double mostExtraConvertTime = 1e-5;
constexpr double extraConvertTimeResolution = 6.25e-9;
constexpr double offsetResolution = 1e-9;
constexpr double delayResolution = 1e-8;

double valueOr(f64k number, double otherwise)
{
    return number.isSet() ? withDroppedStatus([&](tStatus2& own) { return number.getValue(own); }) : otherwise;
}

// What the user has set on a module stays.
void propose(tDoubleAttribute& attribute, double value, tStatus2& status)
{
    if (!attribute.isSetByUser()) attribute.set(attributeState::setByExpert, value, status);
}

// By slot, and on a module that converts all its channels at once by their numbers.
void orderChannels(tChassisChannels& channels, tStatus2& status)
{
    struct tEntry
    {
        std::pair<uint32_t, int32_t> place;
        tChannelExpert* channel;
    };
    tVector<tEntry> entries;
    entries.reserve(channels.size());
    for (const auto& channel : channels)
    {
        auto* module = castTo<iKMODAIChannelQueries>(
            channel->queryChannelExpertInterfaceChainToChild(staticGetClass<iKMODAIChannelQueries>(), status), status);
        if (!module) return;
        const int32_t index = module->isMultiplexerFlagClear(status)
                                  ? tKMODChassisAIDigitizerSubExpert::asAIChannel(channel).getChannelCaps().index
                                  : 0;
        entries.append({{valueOfAttribute<uint32_t>(*channel, id::slotNumber, status), index}, channel.get()});
    }
    if (!checkAllocation(entries, status)) return;

    std::ranges::stable_sort(entries, {}, &tEntry::place);
    for (size_t i = 0; i < entries.size(); ++i)
    {
        static_cast<void>(channels[i].release());
        channels[i].reset(entries[i].channel);
    }
}

}

class tKMODChassisAISampleClockSubExpert::tVerification
{
public:
    tVerification(tKMODChassisAISampleClockSubExpert& itsClock, tStatus2& itsStatus)
        : clock(itsClock), status(itsStatus)
    {}

    void run();

private:
    struct tConversions
    {
        double highestScanRate = 0;
        double firstTime = 0;
        double rate = 0;
    };

    tConversions computeConversions();
    tConversions conversionsWith(double extraConvertTime);
    void setExtraConvertTime(double seconds);
    void resetModuleRates();
    void proposeRate(f64k);

    void findRateLimits();
    void chooseTimebase();
    void chooseSource();
    void chooseDivisor();
    void estimateRate();
    void negotiateRate();
    bool takeModulesAnswers();
    void checkRate();
    double findExtraConvertTime();
    f64k coerceDelay();
    double requestedDelayInTicks(f64k timebaseRate);
    void publish(const tConversions&, f64k delay);

    tCaseInsensitiveWString qualified(tWideView name)
    {
        return fullTerminalName(_context, _context.chassis, name, status);
    }
    bool isOnDemand() const { return _conditions.timingType == values::sampleTimingType::onDemand; }
    tTolerantDouble tolerant(double rate) const { return {rate, _tolerance}; }
    // The start of a report about an external timebase whose rate isn't known.
    nKVDIAG100::tReport refuseWithoutTimebaseRate(int32_t code);

    tKMODChassisAISampleClockSubExpert& clock;
    tStatus2& status;
    const tSurroundings& _around = *clock._around;
    const tExpertContext& _context = _around.context;
    const tConditions& _conditions = clock.conditions;
    const nKVMRX100::tChassisAICaps& _caps = *_context.product->aiCaps.chassis;
    const double _requestedRate = (isSet(clock.multiTaskRate) ? clock.multiTaskRate : clock.rate).userDesiredValue;

    tVector<tDoubleAttribute*> _offsets; // of the channels' conversions
    double _highestRate = 0;
    double _lowestRate = 0;
    f64k _timebaseRate;
    double _tolerance = defaultTolerance;
    tWideView _source;
    bool _isInternal = false;
    uint32_t _divisor = 0;
    f64k _rate;
};

void tKMODChassisAISampleClockSubExpert::verify(tStatus2& status)
{
    if (!status.isError()) tVerification(*this, status).run();
}

void tKMODChassisAISampleClockSubExpert::tVerification::run()
{
    _offsets.reserve(_around.channels.size());
    for (const auto& channel : _around.channels)
        _offsets.append(typedAttribute<double>(*channel, id::aiChannelOffset, status));
    if (!checkAllocation(_offsets, status)) return;

    for (const auto step : {&tVerification::findRateLimits, &tVerification::chooseTimebase,
                            &tVerification::chooseSource, &tVerification::chooseDivisor, &tVerification::estimateRate,
                            &tVerification::negotiateRate, &tVerification::checkRate})
    {
        (this->*step)();
        if (status.isError()) return;
    }
    const tConversions conversions = conversionsWith(_rate.isSet() ? findExtraConvertTime() : mostExtraConvertTime);
    publish(conversions, coerceDelay());
}

auto tKMODChassisAISampleClockSubExpert::tVerification::computeConversions() -> tConversions
{
    if (status.isError()) return {};
    const auto isEarlier = [](const tDoubleAttribute* a, const tDoubleAttribute* b) {
        return tTolerantDouble{a->userDesiredValue, offsetResolution} < b->userDesiredValue;
    };
    if (!std::is_sorted(_offsets.begin(), _offsets.end(), isEarlier))
        std::stable_sort(_offsets.begin(), _offsets.end(), isEarlier);

    const double baseRate = _context.product->timebaseCaps->baseRate;
    const nKVMRX100::tChassisCaps& chassis = _context.chassisCaps();
    const double wantedRate = clock.conversionRate.isSetByUser() ? clock.conversionRate.userDesiredValue
                                                                 : baseRate / _caps.leastConvertTicks.oneChannel;
    double wantedTime = _caps.firstConversionTicks / baseRate - chassis.firstConversionOffset;
    for (const tDoubleAttribute* offset : _offsets) wantedTime = std::max(wantedTime, offset->userDesiredValue);
    if (clock.firstConversionTime.isSetByUser()) wantedTime = clock.firstConversionTime.userDesiredValue;

    tConversions found;
    found.rate = baseRate / std::max(1.0, std::floor(baseRate / wantedRate + defaultTolerance));
    found.firstTime = std::ceil((chassis.firstConversionOffset + wantedTime) * baseRate - defaultTolerance) / baseRate -
                      chassis.firstConversionOffset;
    found.highestScanRate = isOnDemand() ? std::numeric_limits<double>::max()
                                         : std::min(found.rate, 1 / (found.firstTime + chassis.conversionOverhead));
    for (iKMODCartridgeAITimingExpert* module : _around.modules)
        if (const auto limit = moduleValue<double>(*module, id::maximumScanRate, status))
            found.highestScanRate = std::min(found.highestScanRate, *limit);
    return found;
}

auto tKMODChassisAISampleClockSubExpert::tVerification::conversionsWith(double extraConvertTime) -> tConversions
{
    setExtraConvertTime(extraConvertTime);
    clock.verifyModules(status);
    return computeConversions();
}

void tKMODChassisAISampleClockSubExpert::tVerification::setExtraConvertTime(double seconds)
{
    for (iKMODCartridgeAITimingExpert* module : _around.modules)
        if (auto* extra = optionalAttribute<double>(*module, id::extraConvertTime, status))
            propose(*extra, seconds, status);
}

// A module with a timebase of its own can't tell its limits without knowing the rate.
void tKMODChassisAISampleClockSubExpert::tVerification::resetModuleRates()
{
    for (iKMODCartridgeAITimingExpert* module : _around.modules)
    {
        if (auto* rate = optionalAttribute<double>(*module, id::sampleClockRate, status))
        {
            if (module->queryTimingAttributePtr(id::dsaTimebaseSource, status))
                propose(*rate, _requestedRate, status);
            else
                rate->resetToDefault(status);
        }
        if (auto* highest = optionalAttribute<double>(*module, id::maximumSampleClockRate, status))
            highest->resetToDefault(status);
    }
}

void tKMODChassisAISampleClockSubExpert::tVerification::proposeRate(f64k proposal)
{
    for (iKMODCartridgeAITimingExpert* module : _around.modules)
    {
        if (auto* rate = optionalAttribute<double>(*module, id::sampleClockRate, status))
        {
            if (proposal.isSet() || module->queryTimingAttributePtr(id::dsaTimebaseSource, status))
                propose(*rate, proposal.getValue(status), status);
            else
                rate->resetToDefault(status);
        }
        if (auto* highest = optionalAttribute<double>(*module, id::maximumSampleClockRate, status))
            propose(*highest, _highestRate, status);
    }
}

void tKMODChassisAISampleClockSubExpert::tVerification::findRateLimits()
{
    setExtraConvertTime(0);
    resetModuleRates();
    clock.verifyModules(status);
    _highestRate = clock._rateLimit = computeConversions().highestScanRate;

    // The chassis's own limit doesn't count when a module makes the clock.
    bool replacesLimit = _conditions.moduleIsTimebase;
    for (iKMODCartridgeAITimingExpert* module : _around.modules)
    {
        if (const auto highest = moduleValue<double>(*module, id::maximumSampleClockRate, status))
            _highestRate = std::exchange(replacesLimit, false) ? *highest : std::min(_highestRate, *highest);
        _lowestRate =
            std::max(_lowestRate, moduleValue<double>(*module, id::minimumSampleClockRate, status).value_or(0));
    }
    if (_conditions.moduleIsTimebase) clock._rateLimit = _highestRate;
}

void tKMODChassisAISampleClockSubExpert::tVerification::chooseTimebase()
{
    tKMODChassisAISampleTimebaseSubExpert& timebase = _around.timebase;
    timebase.resetCandidates();
    timebase.narrowCandidates(_requestedRate, _caps.sampleClockDivisors, status);
    timebase.narrowCandidates(1.0 / clock.getRequestedDelay(status), _caps.delayTicks, status);
    timebase.verify(status);
    _timebaseRate = timebase.getCoercedRate(status);
    if (_timebaseRate.isSet()) _tolerance = std::max(1 / (_timebaseRate.getValue(status) * 2), defaultTolerance);
    clock.terminal.setValueIfChanged(qualified(clock.engineTerminal(tEngineSignal::sampleClock, status)), status);
}

void tKMODChassisAISampleClockSubExpert::tVerification::chooseSource()
{
    const tCaseInsensitiveWString& wanted = clock.source.userDesiredValue;
    const bool namesSource = !isOnDemand() && isSet(clock.source) && !isOnboardClock(wanted);
    if (isOnDemand())
        _source = terminalNames::software;
    else if (_conditions.timingType == values::sampleTimingType::sampleClock)
        _source = namesSource ? wanted.view() : clock.engineTerminal(tEngineSignal::sampleClockTimebase, status);
    else
        report(status, statuses::internalFault);

    _isInternal = clock.isEngineTimebaseTerminal(_source, status);
    if (!namesSource || _isInternal) return;
    if (isSet(clock.divisor) && !_conditions.sharesTimebase)
        withSetting(report(status, statuses::divisorWithExternalClock), clock.divisor.getID(),
                    clock.divisor.userDesiredValue)
            .setting(id::sampleClockSource, wanted);
    if (isSet(clock.delay))
        withSetting(report(status, _conditions.hasDeltaSigma ? statuses::delayWithExternalClockDeltaSigma
                                                             : statuses::startDelayConflict),
                    id::startDelay, clock.delay.userDesiredValue)
            .setting(id::sampleClockSource, wanted);
}

nKVDIAG100::tReport tKMODChassisAISampleClockSubExpert::tVerification::refuseWithoutTimebaseRate(int32_t code)
{
    return withSetting(report(status, code), id::sampleClockTimebaseSource, _around.timebase.source.currentValue)
        .setting(id::sampleClockTimebaseRate, terminalNames::none);
}

void tKMODChassisAISampleClockSubExpert::tVerification::chooseDivisor()
{
    if (!_isInternal && !_conditions.sharesTimebase) return;
    const bool isTold = isSet(clock.divisor) && !isSet(clock.multiTaskRate);
    if (!isTold && !_timebaseRate.isSet())
        refuseWithoutTimebaseRate(statuses::divisorNeedsTimebaseRate).setting(id::sampleClockRate, _requestedRate);
    if (status.isError()) return;
    _divisor = isTold ? clock.divisor.userDesiredValue : floorToUInt32(_timebaseRate.getValue(status) / _requestedRate);
    if (_conditions.moduleIsTimebase && !(isTold && _divisor == 0)) return;

    const nKVMRX100::tCountLimits& limits = _caps.sampleClockDivisors;
    if (_divisor < limits.least)
        withSetting(report(status, statuses::sampleClockRateTooHigh), id::sampleClockRate, _requestedRate)
            .newline()
            .item(reportItem::maximum, valueOr(_timebaseRate, 0) / limits.least);
    if (_divisor > limits.most) report(status, statuses::sampleClockRateRaised);
    _divisor = std::min(_divisor, limits.most);
}

void tKMODChassisAISampleClockSubExpert::tVerification::estimateRate()
{
    if (_isInternal)
        _rate = _timebaseRate / _divisor;
    else if (!isOnDemand() && (isSet(clock.rate) || _conditions.sharesTimebase))
    {
        const bool isTold = isSet(clock.rate) && !isSet(clock.divisor);
        const double rate = isTold ? _requestedRate : (_timebaseRate / _divisor).getValue(status);
        _rate = tolerant(_lowestRate) > rate ? _lowestRate : rate;
    }

    if (_conditions.moduleIsTimebase || !_timebaseRate.isSet()) return;
    const double timebaseRate = _timebaseRate.getValue(status);
    if (const uint32_t least = ceilToUInt32(timebaseRate / _highestRate, _tolerance))
        _highestRate = timebaseRate / least;
}

void tKMODChassisAISampleClockSubExpert::tVerification::negotiateRate()
{
    for (uint32_t pass = 0; pass < mostPasses; ++pass)
    {
        proposeRate(_rate);
        if (status.isError()) return;
        tStatus2 ofModules;
        clock.verifyModules(ofModules);
        // A lack of memory is no opinion about the rate.
        if (ofModules.isError() && ofModules.code() != statuses::outOfMemory)
            withSetting(report(status, statuses::moduleRefusesRate), id::sampleClockRate,
                        valueOr(_rate, clock.rate.defaultValue));
        status.merge(ofModules);
        if (status.isError() || !_rate.isSet() || takeModulesAnswers()) return;
    }
    report(status, statuses::noCommonRate);
}

// True when they have all agreed.
bool tKMODChassisAISampleClockSubExpert::tVerification::takeModulesAnswers()
{
    bool agreed = true;
    double rate = _rate.getValue(status);
    for (iKMODCartridgeAITimingExpert* module : _around.modules)
    {
        if (const auto answer = moduleValue<double>(*module, id::sampleClockRate, status))
        {
            agreed &= tolerant(*answer) == rate;
            if (tolerant(*answer) >= rate) rate = *answer;
        }
        if (const auto highest = moduleValue<double>(*module, id::maximumSampleClockRate, status);
            highest && *highest < _highestRate)
        {
            agreed = false;
            _highestRate = *highest;
        }
    }
    _rate = rate;
    return agreed;
}

void tKMODChassisAISampleClockSubExpert::tVerification::checkRate()
{
    if (!_rate.isSet()) return;
    const double rate = _rate.getValue(status);
    if (_timebaseRate.isSet() && !isSet(clock.divisor)) _divisor = floorToUInt32(_timebaseRate.getValue(status) / rate);
    if (isOnDemand() || !(tolerant(rate) > _highestRate)) return;

    if (isSet(clock.divisor))
        withSetting(report(status, statuses::sampleClockRateTooHigh), clock.divisor.getID(),
                    clock.divisor.userDesiredValue)
            .newline()
            .item(reportItem::minimum, ceilToUInt32(valueOr(_timebaseRate, 0) / _highestRate));
    else if (isSet(clock.rate))
        report(status, statuses::sampleClockRateTooHigh)
            .attribute(reportItem::firstAttributeID, id::sampleClockRate)
            .item(reportItem::requestedValue, _requestedRate)
            .item(reportItem::attributeValue, rate)
            .newline()
            .item(reportItem::maximum, _highestRate);
    else
        report(status, statuses::internalFault);
}

// The most with which a scan still fits between two clocks, by halving.
double tKMODChassisAISampleClockSubExpert::tVerification::findExtraConvertTime()
{
    struct tTrial
    {
        double time;
        double highestRate;
    };
    const double rate = _rate.getValue(status);
    tTrial fits{0, _highestRate};
    tTrial tooLong{mostExtraConvertTime, conversionsWith(mostExtraConvertTime).highestScanRate};
    while (!status.isError() && tooLong.time - fits.time >= extraConvertTimeResolution &&
           tolerant(tooLong.highestRate) != fits.highestRate)
    {
        const double time = (fits.time + tooLong.time) * 0.5;
        const tTrial trial{time, conversionsWith(time).highestScanRate};
        (tolerant(rate) >= trial.highestRate ? tooLong : fits) = trial;
    }
    return fits.time;
}

double tKMODChassisAISampleClockSubExpert::tVerification::requestedDelayInTicks(f64k timebaseRate)
{
    const double wanted = clock.delay.userDesiredValue;
    const int32_t unit = clock.delayUnits.userDesiredValue;
    if (unit == units::timebaseTicks) return wanted;
    if (!timebaseRate.isSet() && (unit == units::sampleClockPeriods || unit == units::seconds))
        refuseWithoutTimebaseRate(statuses::delayNeedsTimebaseRate)
            .setting(id::startDelay, wanted)
            .setting(id::startDelayUnits, unit);

    const f64k ticks = convertDelay(wanted, timebaseRate, _rate, unit, units::timebaseTicks, status);
    if (!ticks.isSet()) report(status, statuses::internalFault);
    return ticks.getValue(status);
}

f64k tKMODChassisAISampleClockSubExpert::tVerification::coerceDelay()
{
    const f64k timebaseRate = _around.timebase.getRate(status);
    if (status.isError()) return {};
    const auto inUsersUnit = [&](double ticks) {
        return convertDelay(ticks, timebaseRate, _rate, units::timebaseTicks, clock.delayUnits.userDesiredValue,
                            status);
    };

    double ticks = _isInternal && isSet(clock.delay) ? requestedDelayInTicks(timebaseRate) : _caps.defaultDelayTicks;
    const auto stopAt = [&](double limit, int32_t code, uint32_t kind) {
        ticks = std::floor(limit / delayResolution) * delayResolution;
        const double shown = valueOr(inUsersUnit(limit), 0);
        if (isSet(clock.delay))
            withSetting(report(status, code), id::startDelay, clock.delay.userDesiredValue).newline().item(kind, shown);
    };
    if (!(tTolerantDouble{ticks} >= _caps.delayTicks.least))
        stopAt(_caps.delayTicks.least, statuses::convertDelayTooShort, reportItem::minimum);
    else if (tTolerantDouble{ticks} > _caps.delayTicks.most)
        stopAt(_caps.delayTicks.most, statuses::convertDelayTooLong, reportItem::maximum);
    return inUsersUnit(ticks);
}

void tKMODChassisAISampleClockSubExpert::tVerification::publish(const tConversions& conversions, f64k delay)
{
    if (_source.empty()) report(status, statuses::internalFault);
    const tCaseInsensitiveWString source = qualified(_source);
    if (isSet(clock.exportTerminals))
        for (const tCaseInsensitiveWString& name : clock.exportTerminals.userDesiredValue) qualified(name);

    for (size_t i = 0; i < _offsets.size(); ++i)
        _offsets[i]->setValueIfChanged(conversions.firstTime + static_cast<double>(i) / conversions.rate, status);
    orderChannels(_around.channels, status);

    clock.delay.setValueIfChanged(valueOr(delay, 0), status);
    clock.maximumRate.setValueIfChanged(_highestRate, status);
    clock.rate.setValueIfChanged(valueOr(_rate, 0), status);
    clock._rateIsKnown = _rate.isSet();
    clock.firstConversionTime.setValueIfChanged(conversions.firstTime, status);
    clock.conversionRate.setValueIfChanged(conversions.rate, status);
    clock.source.setValueIfChanged(source, status);
    clock.divisor.setValueIfChanged(_divisor, status);
}

}
