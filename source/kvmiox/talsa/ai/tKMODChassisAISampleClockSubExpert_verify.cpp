// The chassis proposes a rate, each module coerces it to one of its own, and the highest answer is proposed again until
// all agree. What time is left in a scan then goes to the converters.
#include "kvkiwano/numbers.h"
#include "kvmiox/ai/channelInterfaces.h"
#include "kvmiox/talsa/ai/tKMODChassisAIDigitizerSubExpert.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"
#include "kvmiox/talsa/input/tSampleClockVerification.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

constexpr uint32_t mostPasses = 10000;
// Seconds that a conversion gets beyond its least: at most, and how closely the search comes to what fits.
constexpr double mostExtraConvertTime = 1e-5;
constexpr double extraConvertTimeResolution = 6.25e-9;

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
        tChassisChannelExpert* channel;
    };
    tVector<tEntry> entries;
    entries.reserve(channels.size());
    for (const auto& channel : channels)
    {
        auto* module = castTo<iKMODAIChannelQueries>(
            channel->queryChannelExpertInterfaceChainToChild(staticGetClass<iKMODAIChannelQueries>(), status), status);
        if (!module) return;
        const int32_t index = module->hasOwnConverter(status)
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

class tKMODChassisAISampleClockSubExpert::tVerification : tSampleClockVerification
{
public:
    tVerification(tKMODChassisAISampleClockSubExpert& itsClock, const nKVMRX100::tChassisAICaps& caps,
                  tStatus2& itsStatus)
        : tSampleClockVerification(
              itsClock,
              {caps.leastConvertTicks.oneChannel, caps.firstConversionTicks, caps.sampleClockDivisors, caps.delayTicks,
               caps.defaultDelayTicks},
              itsClock.conditions.timingType,
              (isSet(itsClock.multiTaskRate) ? itsClock.multiTaskRate : itsClock.rate).userDesiredValue, itsStatus),
          analogClock(itsClock)
    {}

    void run();

private:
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
    double findExtraConvertTime();

    tKMODChassisAISampleClockSubExpert& analogClock;
    const tVector<iKMODCartridgeAITimingExpert*>& _modules = *analogClock._modules;
    const tConditions& _conditions = analogClock.conditions;
    double _lowestRate = 0;
};

void tKMODChassisAISampleClockSubExpert::verify(tStatus2& status)
{
    if (status.isError()) return;
    // The offsets that the channels get rise along the scan.
    orderChannels(_around->channels, status);
    tVerification(*this, *_around->context.product->aiCaps.chassis, status).run();
}

void tKMODChassisAISampleClockSubExpert::tVerification::run()
{
    if (status.isError()) return;
    for (const auto step :
         {&tVerification::findRateLimits, &tVerification::chooseTimebase, &tVerification::chooseSource,
          &tVerification::chooseDivisor, &tVerification::estimateRate, &tVerification::negotiateRate})
    {
        (this->*step)();
        if (status.isError()) return;
    }
    _checkRate();
    if (status.isError()) return;
    const tConversions conversions = conversionsWith(_rate.isSet() ? findExtraConvertTime() : mostExtraConvertTime);
    _publish(conversions, _coerceDelay());
}

auto tKMODChassisAISampleClockSubExpert::tVerification::computeConversions() -> tConversions
{
    tConversions found = _computeConversions();
    for (iKMODCartridgeAITimingExpert* module : _modules)
        if (const auto limit = moduleValue<double>(*module, id::maximumScanRate, status))
            found.highestScanRate = std::min(found.highestScanRate, *limit);
    return found;
}

auto tKMODChassisAISampleClockSubExpert::tVerification::conversionsWith(double extraConvertTime) -> tConversions
{
    setExtraConvertTime(extraConvertTime);
    analogClock.verifyModules(status);
    return computeConversions();
}

void tKMODChassisAISampleClockSubExpert::tVerification::setExtraConvertTime(double seconds)
{
    for (iKMODCartridgeAITimingExpert* module : _modules)
        if (auto* extra = optionalAttribute<double>(*module, id::extraConvertTime, status))
            propose(*extra, seconds, status);
}

// A module with a timebase of its own can't tell its limits without knowing the rate.
void tKMODChassisAISampleClockSubExpert::tVerification::resetModuleRates()
{
    for (iKMODCartridgeAITimingExpert* module : _modules)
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
    for (iKMODCartridgeAITimingExpert* module : _modules)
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
    analogClock.verifyModules(status);
    _highestRate = analogClock._rateLimit = computeConversions().highestScanRate;

    // The chassis's own limit doesn't count when a module makes the clock.
    bool replacesLimit = _conditions.moduleIsTimebase;
    for (iKMODCartridgeAITimingExpert* module : _modules)
    {
        if (const auto highest = moduleValue<double>(*module, id::maximumSampleClockRate, status))
            _highestRate = std::exchange(replacesLimit, false) ? *highest : std::min(_highestRate, *highest);
        _lowestRate =
            std::max(_lowestRate, moduleValue<double>(*module, id::minimumSampleClockRate, status).value_or(0));
    }
    if (_conditions.moduleIsTimebase) analogClock._rateLimit = _highestRate;
}

void tKMODChassisAISampleClockSubExpert::tVerification::chooseTimebase()
{
    _chooseTimebase(_requestedRate);
    _tolerance = std::max(_tolerance, defaultTolerance);
}

void tKMODChassisAISampleClockSubExpert::tVerification::chooseSource()
{
    _chooseSource(_conditions.sharesTimebase, _conditions.hasDeltaSigma ? statuses::delayWithExternalClockDeltaSigma
                                                                        : statuses::startDelayConflict);
}

void tKMODChassisAISampleClockSubExpert::tVerification::chooseDivisor()
{
    if (!_isInternal && !_conditions.sharesTimebase) return;
    const bool isTold = isSet(clock.divisor) && !isSet(analogClock.multiTaskRate);
    _chooseDivisor(isTold);
    if (!_conditions.moduleIsTimebase || (isTold && _divisor == 0)) _limitDivisor();
}

void tKMODChassisAISampleClockSubExpert::tVerification::estimateRate()
{
    if (_isInternal)
        _rate = _timebaseRate / _divisor;
    else if (!_isOnDemand() && (isSet(clock.rate) || _conditions.sharesTimebase))
    {
        const bool isTold = isSet(clock.rate) && !isSet(clock.divisor);
        const double rate = isTold ? _requestedRate : (_timebaseRate / _divisor).getValue(status);
        _rate = _tolerant(_lowestRate) > rate ? _lowestRate : rate;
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
        analogClock.verifyModules(ofModules);
        _mergeVerdictOfModules(ofModules);
        if (status.isError() || !_rate.isSet() || takeModulesAnswers()) return;
    }
    report(status, statuses::noCommonRate);
}

// True when they have all agreed.
bool tKMODChassisAISampleClockSubExpert::tVerification::takeModulesAnswers()
{
    bool agreed = true;
    double rate = _rate.getValue(status);
    for (iKMODCartridgeAITimingExpert* module : _modules)
    {
        if (const auto answer = moduleValue<double>(*module, id::sampleClockRate, status))
        {
            agreed &= _tolerant(*answer) == rate;
            if (_tolerant(*answer) >= rate) rate = *answer;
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
           _tolerant(tooLong.highestRate) != fits.highestRate)
    {
        const double time = (fits.time + tooLong.time) * 0.5;
        const tTrial trial{time, conversionsWith(time).highestScanRate};
        (_tolerant(rate) >= trial.highestRate ? tooLong : fits) = trial;
    }
    return fits.time;
}

}
