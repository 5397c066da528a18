// The chassis proposes a rate, and each module coerces it to one that it can do. The highest answer is proposed again,
// until all modules agree. The time that is then left in a scan goes to the converters.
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

// Ends the negotiation between modules that never agree.
constexpr uint32_t mostPasses = 10000;
// The most time that a conversion gets beyond the least that it needs, in seconds.
constexpr double mostExtraConvertTime = 1e-5;
// How exactly the extra time is found, in seconds. It is half a tick of 80 MHz.
constexpr double extraConvertTimeResolution = 6.25e-9;

// Tells a module a value, unless the user has set the attribute on that module.
void propose(tDoubleAttribute& attribute, double value, tStatus2& status)
{
    if (!attribute.isSetByUser()) attribute.set(attributeState::setByExpert, value, status);
}

// Sorts the channels as their samples come in a scan: by slot, and on a module with a converter for each channel by the
// channels' numbers. A multiplexed module keeps the order in which the user has listed them.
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
    const tModuleTimingList& _modules = *analogClock._modules;
    const tConditions& _conditions = analogClock.conditions;
    double _lowestRate = 0; // some module can't run at a lower rate
};

void tKMODChassisAISampleClockSubExpert::verify(tStatus2& status)
{
    if (status.isError()) return;
    // Channels that are converted together are fetched in this order, so it has to stand before they get their offsets.
    orderChannels(_around->channels, status);
    tVerification(*this, *_around->context.product->aiCaps.chassis, status).run();
}

void tKMODChassisAISampleClockSubExpert::tVerification::run()
{
    if (status.isError()) return;
    findRateLimits();
    chooseTimebase();
    chooseSource();
    chooseDivisor();
    estimateRate();
    negotiateRate();
    _checkRate();
    if (status.isError()) return;
    // Where the rate is unknown, the converters get the most extra time.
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

// Has the modules verify with that extra time, in seconds, and tells what is possible then.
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

// Frees the modules from the proposals of an earlier verification, so that they tell their true limits. A module that
// makes its own timebase can't tell them without knowing the rate, so it is told the one that the user wants.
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
    // The highest rate leaves no time beyond the least that the converters need.
    setExtraConvertTime(0);
    resetModuleRates();
    analogClock.verifyModules(status);
    _highestRate = analogClock._rateLimit = computeConversions().highestScanRate;

    // The limit of the chassis doesn't count when a module makes its own timebase. The first module's limit then
    // replaces it, and those of the others may only lower that.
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
    // An external clock isn't divided.
    if (!_isInternal && !_conditions.sharesTimebase) return;
    const bool isTold = isSet(clock.divisor) && !isSet(analogClock.multiTaskRate);
    _chooseDivisor(isTold);
    // A module that makes its own timebase also divides it, with limits of its own.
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

    // The highest rate, too, has to be a whole fraction of the timebase.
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
        // Errors of the modules are reported as a refusal of the rate.
        tStatus2 ofModules;
        analogClock.verifyModules(ofModules);
        _mergeVerdictOfModules(ofModules);
        if (status.isError() || !_rate.isSet() || takeModulesAnswers()) return;
    }
    report(status, statuses::noCommonRate);
}

// Raises the rate to the highest that a module has answered, and lowers the limit to the lowest. True when no answer
// was different from the proposal.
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

// Answers the most extra time per conversion, in seconds, with which a scan still fits between two clocks. The modules
// round it in their own ways, so it is found by trial, halving the interval each time.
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
