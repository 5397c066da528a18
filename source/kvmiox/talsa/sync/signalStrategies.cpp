// The strategies that keep chassis in step by cables: the master's clocks and triggers are routed to all others. They
// all go through one sequence, and differ in the type of the channels and the kind of the modules.
#include "kvmiox/talsa/sync/tSignalSharing.h"
#include "numbers/values.h"

using nKVTMX5X100::tTriggerIDs;
using namespace values::channelType;

namespace nKVMEX100
{
namespace
{

class tSignalStrategy : public tKMODBaseSyncStrategy
{
public:
    tSignalStrategy(int32_t channelType, tModules modules) : _channelType(channelType), _modules(modules) {}

    bool isApplicable(tStatus2& status) override { return _areAllChannelsOfType(_channelType, status); }

    void analyzeTiming(tStatus2& status) override
    {
        if (!_checkInitialized(status)) return;
        // The order counts: the terminals of shared triggers carry the name of the engine, which sharing the clocks
        // chooses.
        errorIfOnDemandTiming(status);
        _setMultiTaskSyncAttributes(_channelType, status);
        _distributeSettings(status);
        checkModules(status);
        configureNetworkTimeSync(status);
        shareClocks(status);
        shareTriggers(status);
        if (_channelType != analogOutput || _modules != tModules::deltaSigma) errorIfPauseTriggerConfigured(status);
        _distributeExportedSignals(_modules, status);
    }

    // The chassis have now analysed their timing, so that the rates and delays of their modules are known.
    void compile(tStatus2& status) override
    {
        if (!_checkInitialized(status)) return;
        if (_modules != tModules::sampleClocked) _errorIfConverterRatesDiffer(status);
        _sharing.errorIfRatesDiffer(status);
        // The other chassis take the rate to which the master has coerced the user's.
        if (_modules == tModules::mixed)
        {
            const auto rate = valueOfAttribute<double>(*master().timing, attributes::sampleClockRate, status);
            for (const tSyncDevice& device : devices().subspan(1))
                setForUser<double>(device, attributes::sampleClockRate, rate, status);
        }
        if (_modules != tModules::sampleClocked)
        {
            _shareLargestSyncPulseDelay(status);
            _compensateToLargestModuleDelay(status);
        }
        _sharing.compileAnalogTrigger(status);
    }

private:
    // Refuses a task for which there is no cable, or no sync pulse.
    void checkModules(tStatus2& status) const
    {
        if (_modules == tModules::sampleClocked)
        {
            _errorIfTransfersDiffer(_channelType, status);
            findSyncModule(status);
        }
        const auto takesSyncPulse = [&](const tSyncDevice& device) {
            return hasAttribute(device, attributes::syncPulseSource, status);
        };
        if (_modules == tModules::mixed && std::ranges::none_of(devices(), takesSyncPulse))
            report(status, statuses::noSyncPulseSource);
    }

    // Chassis that all keep time join one sync domain even though cables keep them in step: their timestamps need a
    // common time.
    void configureNetworkTimeSync(tStatus2& status)
    {
        if (!std::ranges::all_of(devices(), [&](const tSyncDevice& device) { return keepsTime(device, status); }))
            return;
        // Once they have joined it, a loss of coherence is for the chassis to report.
        if (!_hasJoinedDomain) _hasJoinedDomain = _isSyncDomainCoherent(devices(), status);
        if (!_hasJoinedDomain) _suppressSyncDomain(status);
        // A chassis aims at the time that the user gave for the first sample only in a domain of its own. In a shared
        // one it would start at once.
        if (_hasJoinedDomain && isSetByUser(master(), attributes::absoluteStartTime, status))
            report(status, statuses::attributeNotSupported)
                .attribute(reportItem::attributeID, attributes::absoluteStartTime);
        for (const tSyncDevice& device : devices())
        {
            _tellSyncDomain(device, _hasJoinedDomain, status);
            if (auto* unlocked = optionalAttribute<uint32_t>(*device.expert, attributes::inputSyncUnlocked, status))
                unlocked->setValueIfChanged(!_hasJoinedDomain, status);
        }
    }

    void shareClocks(tStatus2& status)
    {
        if (_modules == tModules::sampleClocked) return _sharing.shareSampleClock(devices(), _channelType, status);
        _sharing.shareTimebaseAndSyncPulse(devices(), _channelType, status);
        if (_modules == tModules::mixed) _sharing.addSampleClock(devices(), status);
    }

    void shareTriggers(tStatus2& status)
    {
        const bool isInput = _channelType == analogInput || _channelType == digitalInput;
        auto start = determineTriggerMaster(tTriggerIDs::start, status);
        auto reference = isInput ? determineTriggerMaster(tTriggerIDs::reference, status) : std::nullopt;
        _sharing.shareTriggers(devices(), _channelType, start, reference, status);
    }

    const int32_t _channelType;
    const tModules _modules;
    bool _hasJoinedDomain = false;
    tSignalSharing _sharing{*this};
};

// To the framework the strategies for mixed modules are a family within that of the delta-sigma ones.
struct tMixedFamily : tForDeltaSigma<tSignalStrategy>
{
    static inline tClassKey<tMixedFamily> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tForDeltaSigma>(this, key); }

    using tForDeltaSigma::tForDeltaSigma;
};

// Each strategy needs a class of its own, since the framework makes it by name and asks it for its key.
template <class Family, int32_t channelType, tModules modules> struct tStrategy final : Family
{
    static inline tClassKey<tStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<Family>(this, key); }

    tStrategy() : Family(channelType, modules) {}
};

template <int32_t type> using tSampleClocked = tRegistration<tStrategy<tSignalStrategy, type, tModules::sampleClocked>>;
template <int32_t type>
using tDeltaSigma = tRegistration<tStrategy<tForDeltaSigma<tSignalStrategy>, type, tModules::deltaSigma>>;
template <int32_t type> using tMixed = tRegistration<tStrategy<tMixedFamily, type, tModules::mixed>>;

const tSampleClocked<analogInput> ai{"nKVMEX100::tKMOD_AISyncStrategy"};
const tSampleClocked<analogOutput> ao{"nKVMEX100::tKMOD_AOSyncStrategy"};
const tSampleClocked<digitalInput> di{"nKVMEX100::tKMOD_DISyncStrategy"};
const tSampleClocked<digitalOutput> dout{"nKVMEX100::tKMOD_DOSyncStrategy"};
const tDeltaSigma<analogInput> deltaSigmaAI{"nKVMEX100::tKMOD_AI_DSASyncStrategy"};
const tDeltaSigma<analogOutput> deltaSigmaAO{"nKVMEX100::tKMOD_AO_DSASyncStrategy"};
const tMixed<analogInput> mixedAI{"nKVMEX100::tKMOD_AIMixedSyncStrategy"};
const tMixed<analogOutput> mixedAO{"nKVMEX100::tKMOD_AOMixedSyncStrategy"};
const tAbstractRegistration<tKMOD_DSABaseSyncStrategy> deltaSigma{"nKVMEX100::tKMOD_DSABaseSyncStrategy"};
const tAbstractRegistration<tMixedFamily> mixed{"nKVMEX100::tKMODMixedBaseSyncStrategy"};

}
}
