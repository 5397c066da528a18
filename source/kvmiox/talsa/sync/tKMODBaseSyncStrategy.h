// What all strategies for this family's chassis share. Those that pass signals from the master to the other chassis
// are in signalStrategies.cpp, those that start all at one time in timeStrategies.cpp.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/talsa/sync/tKMODShadowedTimingAttributes.h"
#include "kvmiox/talsa/sync/tSyncDomain.h"
#include "kvtmx5ru/tBaseSyncStrategy.h"

namespace nKVMEX100
{

using nKVSYN100::tSyncDevice;
using nKVSYN100::tSyncDevices;

// Which modules a strategy serves. Delta-sigma modules follow a timebase and a sync pulse, all others a sample clock.
enum class tModules
{
    sampleClocked,
    deltaSigma,
    mixed
};

// Of masterTimebases: the one that delta-sigma modules share unless the user chooses another.
inline constexpr const nKVMRX100::tReferenceClock& usualTimebase = masterTimebases[2];

bool hasAttribute(const tSyncDevice&, uint32_t id, tStatus2&);
bool isSetByUser(const tSyncDevice&, uint32_t id, tStatus2&);
bool keepsTime(const tSyncDevice&, tStatus2&);
// Whether the user has named a terminal for a clock, and not just the chassis's own.
bool hasChosenSource(const tSyncDevice&, uint32_t id, tStatus2&);
// Null after an error.
const nKVMRX100::tProductDescriptor* productOf(const tSyncDevice&, tStatus2&);

class tKMODBaseSyncStrategy : public nKVTMX5X100::tBaseSyncStrategy
{
public:
    static inline tClassKey<tKMODBaseSyncStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tBaseSyncStrategy>(this, key); }

    void initialize(nKVSYN100::iSyncStrategyTaskFacade&, tStatus2&) override;
    nKVSYN100::iMultiDeviceAttributeAccessor* getAttributeAccessor() override { return &results; }
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    // For the attributes that only a chassis with delta-sigma modules has, or only one that keeps time.
    template <class T>
    void setIfPresent(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (hasAttribute(device, id, status)) setForDriver<T>(device, id, value, status);
    }

    // "/rack1/Segment2/te0/StartTrigger", in the segment that the master uses.
    tCaseInsensitiveWString terminalOfMaster(std::initializer_list<tWideView> localName, tStatus2&) const;
    // A terminal that is named without its device is the master's on each chassis, unless the user has named it on this
    // one. Otherwise empty.
    tCaseInsensitiveWString terminalMeantForAll(uint32_t sourceID, const tSyncDevice&, tStatus2&) const;
    // What the user has asked of the master's timebase.
    struct tTimebaseWish
    {
        std::optional<tCaseInsensitiveWString> source; // its local name
        bool isOnMaster = true;
        std::optional<double> rate;
    };
    tTimebaseWish timebaseWish(tStatus2&) const;
    void errorIfRateIsOfAnother(const nKVMRX100::tReferenceClock&, const tTimebaseWish&, tStatus2&) const;
    // The module of the master whose cables lead to the other chassis. Without one: noSyncCapableModule.
    tCaseInsensitiveWString findSyncModule(tStatus2&) const;

    tKMODShadowedTimingAttributes results;

protected:
    bool _areAllChannelsOfType(int32_t channelType, tStatus2&) const;
    void _errorIfTransfersDiffer(int32_t channelType, tStatus2&) const;
    void _setMultiTaskSyncAttributes(int32_t channelType, tStatus2&);
    void _distributeExportedSignals(tModules, tStatus2&);
    // Before the chassis analyse them: what the user has set on the task, but reaches one chassis alone or means
    // another terminal on each.
    void _distributeSettings(tStatus2&);

    // Once, for it makes a domain of these chassis, unless the master has been told to do without.
    bool _isSyncDomainCoherent(tSyncDevices members, tStatus2&);
    // Gives the chassis the names of the timescales, and with `joins` that of the domain, so that it makes none.
    void _tellSyncDomain(const tSyncDevice&, bool joins, tStatus2&);
    // For this verification: no other strategy tries again.
    void _suppressSyncDomain(tStatus2&);

    // Each chassis has coerced the rate for its own delta-sigma modules, and no sample clock can make them agree.
    void _errorIfConverterRatesDiffer(tStatus2&) const;

    // All chassis wait for the slowest module to settle after the sync pulse,
    void _shareLargestSyncPulseDelay(tStatus2&);
    // and each makes up for what its converters' delay is shorter than the longest. Answers that, in seconds.
    double _compensateToLargestModuleDelay(tStatus2&);

    tSyncDomain _domain;

private:
    double largestOf(uint32_t id, tStatus2&) const;
};

// To the framework the strategies for delta-sigma modules are one family, whether they work by cables or by time.
struct tKMOD_DSABaseSyncStrategy
{
    static inline tClassKey<tKMOD_DSABaseSyncStrategy> ___classID;
};

template <class Strategy> struct tForDeltaSigma : Strategy, tKMOD_DSABaseSyncStrategy
{
    using Strategy::Strategy;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        tKMOD_DSABaseSyncStrategy* family = this;
        return key == &family->___classID ? family : Strategy::___CPPKRLDynamicCast(key);
    }
};

}
