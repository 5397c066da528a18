// What all strategies for this family's chassis share. A strategy keeps the chassis of one task in step: before they
// analyse their timing, it sets their clocks and triggers to what fits the master's. Those that pass signals from the
// master to the other chassis are in signalStrategies.cpp, those that start all at one time in timeStrategies.cpp. The
// task makes them by name, and takes the first that all chassis offer and that is applicable.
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

// The one of masterTimebases that delta-sigma modules share unless the user chooses another.
inline constexpr const nKVMRX100::tReferenceClock& usualTimebase = masterTimebases[2];

// Whether the timing expert of the chassis offers the attribute.
bool hasAttribute(const tSyncDevice&, uint32_t id, tStatus2&);
bool isSetByUser(const tSyncDevice&, uint32_t id, tStatus2&);
// Whether the chassis can start at a time, and so join a sync domain.
bool keepsTime(const tSyncDevice&, tStatus2&);
// Whether the user has named a terminal for a clock, and not just the chassis's own.
bool hasChosenSource(const tSyncDevice&, uint32_t id, tStatus2&);
// The product of the chassis, or null after an error.
const nKVMRX100::tProductDescriptor* productOf(const tSyncDevice&, tStatus2&);

class tKMODBaseSyncStrategy : public nKVTMX5X100::tBaseSyncStrategy
{
public:
    static inline tClassKey<tKMODBaseSyncStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tBaseSyncStrategy>(this, key); }

    void initialize(nKVSYN100::iSyncStrategyTaskFacade&, tStatus2&) override;
    void reset() override;
    nKVSYN100::iMultiDeviceAttributeAccessor* getAttributeAccessor() override { return &results; }
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    // Sets an attribute that some chassis lack, such as those without delta-sigma modules, or those that keep no time.
    template <class T>
    void setIfPresent(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (hasAttribute(device, id, status)) setForDriver<T>(device, id, value, status);
    }

    // The full name of a terminal in the segment that the master uses, such as "/rack1/Segment2/te0/StartTrigger".
    tCaseInsensitiveWString terminalOfMaster(std::initializer_list<tWideView> localName, tStatus2&) const;
    // A user who names a terminal for the whole task, without its device, means that of the master on every chassis.
    // Answers the full name of that one. It is empty when the user has named a device, or has named the terminal for
    // this chassis alone.
    tCaseInsensitiveWString terminalMeantForAll(uint32_t sourceID, const tSyncDevice&, tStatus2&) const;
    // What the user has asked of the master's timebase.
    struct tTimebaseWish
    {
        // The name of the source's terminal, without that of its device.
        std::optional<tCaseInsensitiveWString> source;
        bool isOnMaster = true;
        std::optional<double> rate;
    };
    tTimebaseWish timebaseWish(tStatus2&) const;
    // Refuses a rate that the user has given along with this timebase, but that is another's.
    void errorIfRateIsOfAnother(const nKVMRX100::tReferenceClock&, const tTimebaseWish&, tStatus2&) const;
    // The name of that module in the master whose cables lead to the other chassis. Without one, it reports
    // noSyncCapableModule.
    tCaseInsensitiveWString findSyncModule(tStatus2&) const;

    // What the task as a whole answers for attributes of its timing.
    tKMODShadowedTimingAttributes results;

protected:
    // Whether this is a task of the given one of values::channelType.
    bool _areAllChannelsOfType(int32_t channelType, tStatus2&) const;
    // Refuses channels for which the user has asked for different transfers.
    void _errorIfTransfersDiffer(int32_t channelType, tStatus2&) const;
    // Tells the chassis of an analog-input task what they have to agree on about slow modules and controllers.
    void _setMultiTaskSyncAttributes(int32_t channelType, tStatus2&);
    // Has one chassis alone export each signal that the user wants on terminals: the master, if it has the signal.
    void _distributeExportedSignals(tModules, tStatus2&);
    // Hands on what the user has set on the task, but what reaches only one chassis or means another terminal on each.
    // This has to happen before the chassis analyse their settings.
    void _distributeSettings(tStatus2&);

    // Makes a sync domain of these chassis and tells whether it can be used. It may be called only once. There is no
    // domain when the master has been told to do without.
    bool _isSyncDomainCoherent(tSyncDevices members, tStatus2&);
    // Gives the chassis the names of the timescales. With `joins` it also gets the name of the domain, and then makes
    // none of its own.
    void _tellSyncDomain(const tSyncDevice&, bool joins, tStatus2&);
    // Keeps all other strategies from trying to make a domain for this verification again.
    void _suppressSyncDomain(tStatus2&);

    // Refuses rates that differ. Each chassis has coerced the rate to one that its delta-sigma modules can do, and no
    // sample clock could make these agree.
    void _errorIfConverterRatesDiffer(tStatus2&) const;

    // Has all chassis wait after the sync pulse until the slowest module has settled.
    void _shareLargestSyncPulseDelay(tStatus2&);
    // Has all chassis give their samples as late as the one with the slowest converters does. Answers the delay of
    // those, in seconds.
    double _compensateToLargestModuleDelay(tStatus2&);

    tSyncDomain _domain;

private:
    // The largest value of an attribute, among the chassis that have it.
    double largestOf(uint32_t id, tStatus2&) const;
};

// To the framework the strategies for delta-sigma modules are one family, whether they work by cables or by time.
struct tKMOD_DSABaseSyncStrategy
{
    static inline tClassKey<tKMOD_DSABaseSyncStrategy> ___classID;
};

// Makes a strategy a member of that family.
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
