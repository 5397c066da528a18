// The strategies for chassis whose clocks a sync domain keeps together: each runs from its own timebase, and all start
// at one time. So they need no cables. The hybrid ones also take chassis that keep no time, and have these follow the
// master's signals.
#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/sync/tCommonStart.h"
#include "kvmiox/talsa/sync/tSignalSharing.h"
#include "numbers/values.h"

using namespace values::channelType;

namespace nKVMEX100
{
namespace
{

using tText = tCaseInsensitiveWString;

class tTimeStrategy : public tKMODBaseSyncStrategy
{
public:
    tTimeStrategy(tModules modules, bool isHybrid) : _modules(modules), _isHybrid(isHybrid) {}

    void initialize(nKVSYN100::iSyncStrategyTaskFacade&, tStatus2&) override;
    bool isApplicable(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;
    void enumerateControlOperations(tControlList& commit, tControlList& start, tStatus2& status) override
    {
        _start.addControlOperations(tStep::commit, commit, status);
        _start.addControlOperations(tStep::prepareStart, start, status);
    }

private:
    bool hasDeltaSigma() const { return _modules != tModules::sampleClocked; }
    bool isInput() const { return _channelType == analogInput || _channelType == digitalInput; }
    // Whether the user wants a trigger that no clock can make, so that a signal has to bring it to all chassis.
    bool triggersNeedSignals(tStatus2&) const;
    // Whether the user wants the sync pulse from a terminal, and not at a time.
    bool syncPulseNeedsSignal(tStatus2&) const;
    // Whether the user wants a clock that the chassis don't all have themselves.
    bool clocksNeedSignals(tStatus2&) const;
    void configureLocalTimebases(tStatus2&);
    void shareSampleClockWithSignalGroup(tStatus2&);
    void shareTimebaseWithSignalGroup(tStatus2&);
    void shareFirstSampleTimestamp(tStatus2&);
    // How long the delta-sigma modules take from the start to their first sample, in periods of their clock.
    double periodsUntilFirstSample(double rate, tStatus2&) const;
    // Has modules that follow a sample clock take their samples together with the delta-sigma modules.
    void alignSampleClockedChassis(tStatus2&);

    const tModules _modules;
    const bool _isHybrid;
    // A hybrid strategy that is in use stays so, and refuses a clock that it can't make.
    bool _keepsUsersClocks = false;
    int32_t _channelType = analogInput;
    // The chassis that start at a time. The master is the first of them.
    tVector<tSyncDevice> _timeGroup;
    // The chassis that follow signals, led by the master, which belongs to both groups.
    tVector<tSyncDevice> _signalGroup;
    tCommonStart _start{*this, _domain, hasDeltaSigma()};
    tSignalSharing _sharing{*this};
};

void tTimeStrategy::initialize(nKVSYN100::iSyncStrategyTaskFacade& facade, tStatus2& status)
{
    tKMODBaseSyncStrategy::initialize(facade, status);
    if (status.isError()) return;
    const nKVSYN100::tAttributeVector types = facade.getChannelAttributes(attributes::channelType, status);
    if (auto* first = types.empty() ? nullptr : castTo<tEnumAttribute>(types.front(), status))
        _channelType = first->getValue(status);
    _start.initialize(status);

    const bool isAnalog = _channelType == analogInput || _channelType == analogOutput;
    const bool isDigital = _channelType == digitalInput || _channelType == digitalOutput;
    if (_isHybrid && !isAnalog && (hasDeltaSigma() || !isDigital)) report(status, statuses::notSupported);
    for (const tSyncDevice& device : devices())
    {
        const bool byTime = !_isHybrid || keepsTime(device, status);
        if (byTime) _timeGroup.append(device);
        if (!byTime || &device == &master()) _signalGroup.append(device);
    }
    checkAllocation(_timeGroup, status);
    checkAllocation(_signalGroup, status);
}

bool tTimeStrategy::triggersNeedSignals(tStatus2& status) const
{
    const auto needsSignal = [&](const tSyncDevice& device, uint32_t id) {
        const auto* type = optionalAttribute<int32_t>(*device.timing, id, status);
        return type && type->userDesiredValue != values::triggerType::none &&
               type->userDesiredValue != values::triggerType::time;
    };
    return std::ranges::any_of(devices(), [&](const tSyncDevice& device) {
        return needsSignal(device, attributes::startTriggerType) ||
               needsSignal(device, attributes::referenceTriggerType);
    });
}

bool tTimeStrategy::syncPulseNeedsSignal(tStatus2& status) const
{
    if (!hasDeltaSigma()) return false;
    if (isSetByUser(master(), attributes::syncPulseSource, status)) return true;
    return isSetByUser(master(), attributes::syncPulseType, status) &&
           desiredValueOfAttribute<int32_t>(*master().timing, attributes::syncPulseType, status) !=
               values::syncPulseType::time;
}

bool tTimeStrategy::clocksNeedSignals(tStatus2& status) const
{
    if (!hasDeltaSigma())
        return hasChosenSource(master(), attributes::sampleClockSource, status) ||
               hasChosenSource(master(), attributes::sampleClockTimebaseSource, status);

    const tTimebaseWish wish = timebaseWish(status);
    return (wish.source && (!wish.isOnMaster || !clockNamed(masterTimebases, *wish.source))) ||
           (wish.rate && !clockOfRate(masterTimebases, *wish.rate));
}

bool tTimeStrategy::isApplicable(tStatus2& status)
{
    if (status.isError() || _timeGroup.empty() || (_isHybrid && !keepsTime(master(), status))) return false;
    // The master leads the others, so in a mixed task it has to have delta-sigma modules itself.
    if (_modules == tModules::mixed && !hasAttribute(master(), attributes::syncPulseType, status)) return false;
    if (valueOfAttribute<uint32_t>(*master().timing, attributes::timeSyncExcluded, status) != 0) return false;
    if (!_areAllChannelsOfType(_channelType, status) || (_isHybrid && _timeGroup.size() < 2)) return false;
    if (triggersNeedSignals(status) || syncPulseNeedsSignal(status)) return false;
    if (!_keepsUsersClocks && clocksNeedSignals(status)) return false;
    // This comes last, for it makes a sync domain.
    if (_isSyncDomainCoherent(_timeGroup, status)) return true;
    _suppressSyncDomain(status);
    return false;
}

// Every chassis has these oscillators itself, so each is given its own of one frequency. A user who asks for any other
// clock gets chassis that go by signals, unless this strategy is in use already.
void tTimeStrategy::configureLocalTimebases(tStatus2& status)
{
    constexpr uint32_t sourceID = attributes::sampleClockTimebaseSource, rateID = attributes::sampleClockTimebaseRate;
    const tTimebaseWish wish = timebaseWish(status);
    const nKVMRX100::tReferenceClock* chosen = wish.source ? clockNamed(masterTimebases, *wish.source)
                                               : wish.rate ? clockOfRate(masterTimebases, *wish.rate)
                                                           : &usualTimebase;
    if (!chosen && wish.source)
        report(status, statuses::timebaseSourceNotPossible).attributeWithValue(sourceID, *wish.source);
    else if (!chosen)
        report(status, statuses::timebaseRateNotPossible).attributeWithValue(rateID, *wish.rate);
    if (status.isError()) return;
    errorIfRateIsOfAnother(*chosen, wish, status);

    for (const tSyncDevice& device : _timeGroup)
    {
        tText terminal;
        terminals().qualifyTerminalName(chosen->name, device.guid, terminal, status);
        setForUser<tText>(device, sourceID, terminal, status);
        setForUser<double>(device, rateID, chosen->rate, status);
    }
}

// The master waits after its start until the signal group has heard of it, so the others of the time group have to wait
// as long. A clock from a terminal can't be held back.
void tTimeStrategy::shareSampleClockWithSignalGroup(tStatus2& status)
{
    _sharing.shareSampleClock(_signalGroup, _channelType, status);
    const auto delay = valueOfAttribute<double>(*master().timing, attributes::startDelay, status);
    for (const tSyncDevice& device : tSyncDevices(_timeGroup).subspan(1))
    {
        if (hasChosenSource(device, attributes::sampleClockSource, status)) continue;
        setForUser<int32_t>(device, attributes::startDelayUnits, values::digitalWidthUnits::timebaseTicks, status);
        setForUser<double>(device, attributes::startDelay, delay, status);
    }
}

// The signal group runs from the master's timebase. That is settled only when the time group has got its own, so it is
// passed on last.
void tTimeStrategy::shareTimebaseWithSignalGroup(tStatus2& status)
{
    _sharing.shareTimebaseAndSyncPulse(_signalGroup, _channelType, status);
    configureLocalTimebases(status);
    const auto source = valueOfAttribute<tText>(*master().timing, attributes::sampleClockTimebaseSource, status);
    const auto rate = valueOfAttribute<double>(*master().timing, attributes::sampleClockTimebaseRate, status);
    for (const tSyncDevice& device : tSyncDevices(_signalGroup).subspan(1))
    {
        setForDriver<tText>(device, attributes::sampleClockTimebaseSource, source, status);
        setForDriver<double>(device, attributes::sampleClockTimebaseRate, rate, status);
    }
    if (_modules == tModules::mixed) _sharing.addSampleClock(_signalGroup, status);
}

// All chassis have to tell the same time for the first sample. Where that is converted or given by the user, they ask
// the master for it.
void tTimeStrategy::shareFirstSampleTimestamp(tStatus2& status)
{
    nKVEXL200::iTimingExpert& timing = *master().timing;
    if (valueOfAttribute<uint32_t>(timing, attributes::sampleClockTimestampEnable, status) == 0) return;
    const bool isGiven = _start.hasAbsoluteStart();
    const bool asksMaster = isGiven || valueOfAttribute<int32_t>(timing, attributes::sampleClockTimestampTimescale,
                                                                 status) == values::timescale::hostTime;
    const auto settingsID = valueOfAttribute<uint32_t>(timing, attributes::sampleClockTimestampSettingsID, status);
    const auto code =
        static_cast<int32_t>(isGiven ? controls::primitive::getSettingsTime : controls::primitive::getEventTime);
    for (const tSyncDevice& device : devices().subspan(1))
    {
        setIfPresent<uint32_t>(device, attributes::sampleClockTimestampIsExternal, asksMaster, status);
        if (!asksMaster) continue;
        setIfPresent<uint32_t>(device, attributes::sampleClockTimestampSettingsID, settingsID, status);
        setIfPresent<int32_t>(device, attributes::sampleClockTimestampControlCode, code, status);
    }
}

void tTimeStrategy::analyzeTiming(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    errorIfOnDemandTiming(status);
    _setMultiTaskSyncAttributes(_channelType, status);
    _distributeSettings(status);
    if (!hasDeltaSigma()) _errorIfTransfersDiffer(_channelType, status);
    _start.configureTriggers(_timeGroup, status);
    for (const tSyncDevice& device : _timeGroup) _tellSyncDomain(device, true, status);

    if (_isHybrid)
    {
        hasDeltaSigma() ? shareTimebaseWithSignalGroup(status) : shareSampleClockWithSignalGroup(status);
        _sharing.shareTriggers(_signalGroup, _channelType, nKVTMX5X100::tTriggerMaster(), {}, status);
    }
    else if (hasDeltaSigma())
        configureLocalTimebases(status);

    if (hasDeltaSigma()) errorIfPauseTriggerConfigured(status);
    _distributeExportedSignals(_modules, status);
    if (isInput()) shareFirstSampleTimestamp(status);
    _keepsUsersClocks = _isHybrid;
}

// The start falls in the middle between two samples of the delta-sigma modules. A delay that the user adds to these
// shifts their samples, and none comes before it is over. Without it inputs have their first one half a period before
// the start, and outputs earlier still by the periods that a value takes through their converters.
double tTimeStrategy::periodsUntilFirstSample(double rate, tStatus2& status) const
{
    constexpr uint32_t delayID = attributes::addedModuleDelay;
    const double added = task().isSetOnTask(delayID, master())
                             ? rate * desiredValueOfAttribute<double>(*master().timing, delayID, status)
                             : 0;
    const double throughConverters =
        isInput() ? 0 : std::floor(rate * valueOfAttribute<double>(*master().timing, attributes::moduleDelay, status));
    const double first = std::max(added, 0.0) - 0.5;
    return first > throughConverters ? first - throughConverters : std::fmod(first + 1, 1);
}

// Has the other modules wait after the start for as long as the delta-sigma modules do. A chassis that is given its
// sample clock is in step without a delay, and would refuse one.
void tTimeStrategy::alignSampleClockedChassis(tStatus2& status)
{
    constexpr uint32_t divisorID = attributes::sampleClockTimebaseDivisor;
    const auto timebaseRateOf = [&](const tSyncDevice& device) {
        return valueOfAttribute<double>(*device.timing, attributes::sampleClockTimebaseRate, status);
    };
    const auto rate = valueOfAttribute<double>(*master().timing, attributes::sampleClockRate, status);
    const double delay = periodsUntilFirstSample(rate, status);
    for (const tSyncDevice& device : devices().subspan(1))
    {
        setForUser<double>(device, attributes::sampleClockRate, rate, status);
        if (hasAttribute(device, attributes::moduleDelay, status) ||
            hasChosenSource(device, attributes::sampleClockSource, status))
            continue;
        // The user has given a divisor for the master's timebase. The master may have coerced it, and this chassis may
        // have another timebase, so the divisor follows from the rate.
        if (task().isSetOnTask(divisorID, device))
            setForDriver<uint32_t>(device, divisorID, roundToNearestUInt32(timebaseRateOf(device) / rate), status);
        setForUser<int32_t>(device, attributes::startDelayUnits, values::digitalWidthUnits::sampleClockPeriods, status);
        setForUser<double>(device, attributes::startDelay, delay, status);
    }
}

void tTimeStrategy::compile(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    if (hasDeltaSigma()) _errorIfConverterRatesDiffer(status);
    _sharing.errorIfRatesDiffer(status);
    if (_modules == tModules::mixed) alignSampleClockedChassis(status);
    double moduleDelay = 0;
    if (hasDeltaSigma())
    {
        _shareLargestSyncPulseDelay(status);
        if (!_isHybrid && _start.hasAbsoluteStart() && isSetByUser(master(), attributes::addedModuleDelay, status))
            report(status, statuses::conflictingSettings)
                .attribute(reportItem::firstAttributeID, attributes::absoluteStartTime)
                .attribute(reportItem::conflictingAttributeID, attributes::addedModuleDelay);
        moduleDelay = _compensateToLargestModuleDelay(status);
    }
    _start.compile(_timeGroup, moduleDelay, status);
}

// The framework casts a strategy also to the one that it extends, so each answers the casts of its base.
template <class Base, tModules modules, bool isHybrid> struct tStrategy : Base
{
    static inline tClassKey<tStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<Base>(this, key); }

    explicit tStrategy(tModules served = modules, bool alsoBySignals = isHybrid) : Base(served, alsoBySignals) {}
};

using tPlain = tStrategy<tTimeStrategy, tModules::sampleClocked, false>;
using tDeltaSigma = tStrategy<tForDeltaSigma<tTimeStrategy>, tModules::deltaSigma, false>;
template <class Base, tModules modules> using tHybrid = tRegistration<tStrategy<Base, modules, true>>;

const tRegistration<tPlain> plain{"nKVMEX100::tKMODTimeSyncStrategy"};
const tRegistration<tDeltaSigma> deltaSigma{"nKVMEX100::tKMOD_DSATimeSyncStrategy"};
const tRegistration<tStrategy<tDeltaSigma, tModules::mixed, false>> mixed{"nKVMEX100::tKMODMixedTimeSyncStrategy"};
const tHybrid<tPlain, tModules::sampleClocked> plainHybrid{"nKVMEX100::tKMODHybridTimeSyncStrategy"};
const tHybrid<tDeltaSigma, tModules::deltaSigma> deltaSigmaHybrid{"nKVMEX100::tKMOD_DSAHybridTimeSyncStrategy"};
const tHybrid<tDeltaSigma, tModules::mixed> mixedHybrid{"nKVMEX100::tKMODMixedHybridTimeSyncStrategy"};

}
}
