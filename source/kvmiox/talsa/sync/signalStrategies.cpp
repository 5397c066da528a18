// The strategies that keep chassis in step by cables: the master's clocks and triggers are routed to all others. They
// are one sequence, told apart by the type of the channels and the kind of the modules.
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
        errorIfOnDemandTiming(status);
        _setMultiTaskSyncAttributes(_channelType, status);
        checkModules(status);
        configureNetworkTimeSync(status);
        shareClocks(status);
        shareTriggers(status);
        if (_channelType != analogOutput || _modules != tModules::deltaSigma) errorIfPauseTriggerConfigured(status);
        _distributeExportedSignals(_modules, status);
    }

    void compile(tStatus2& status) override
    {
        if (!_checkInitialized(status)) return;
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

    // Chassis that all keep time get one domain even so, for their timestamps.
    void configureNetworkTimeSync(tStatus2& status)
    {
        if (!std::ranges::all_of(devices(), [&](const tSyncDevice& device) { return keepsTime(device, status); }))
            return;
        // Once they have joined it, a loss of coherence is for the chassis to report.
        if (!_hasJoinedDomain) _hasJoinedDomain = _isSyncDomainCoherent(devices(), status);
        if (!_hasJoinedDomain) _suppressSyncDomain(status);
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

// Families that the framework knows by name.
template <tModules modules> class tFamily : public tSignalStrategy
{
public:
    static inline tClassKey<tFamily> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tKMODBaseSyncStrategy>(this, key); }

protected:
    explicit tFamily(int32_t channelType) : tSignalStrategy(channelType, modules) {}
};

template <int32_t channelType, tModules modules> class tStrategy final : public tFamily<modules>
{
public:
    static inline tClassKey<tStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tFamily<modules>>(this, key); }

    tStrategy() : tFamily<modules>(channelType) {}
};

template <int32_t channelType, tModules modules = tModules::sampleClocked>
using tRegistered = tRegistration<tStrategy<channelType, modules>>;

const tRegistered<analogInput> ai{"nKVMEX100::tKMOD_AISyncStrategy"};
const tRegistered<analogOutput> ao{"nKVMEX100::tKMOD_AOSyncStrategy"};
const tRegistered<digitalInput> di{"nKVMEX100::tKMOD_DISyncStrategy"};
const tRegistered<digitalOutput> dout{"nKVMEX100::tKMOD_DOSyncStrategy"};
const tRegistered<analogInput, tModules::deltaSigma> deltaSigmaAI{"nKVMEX100::tKMOD_AI_DSASyncStrategy"};
const tRegistered<analogOutput, tModules::deltaSigma> deltaSigmaAO{"nKVMEX100::tKMOD_AO_DSASyncStrategy"};
const tRegistered<analogInput, tModules::mixed> mixedAI{"nKVMEX100::tKMOD_AIMixedSyncStrategy"};
const tRegistered<analogOutput, tModules::mixed> mixedAO{"nKVMEX100::tKMOD_AOMixedSyncStrategy"};
const tAbstractRegistration<tFamily<tModules::deltaSigma>> deltaSigma{"nKVMEX100::tKMOD_DSABaseSyncStrategy"};
const tAbstractRegistration<tFamily<tModules::mixed>> mixed{"nKVMEX100::tKMODMixedBaseSyncStrategy"};

}
}
