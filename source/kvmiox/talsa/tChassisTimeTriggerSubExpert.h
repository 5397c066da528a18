// A trigger that fires when the clock of a chassis reaches a given time: a start trigger, the arm-start trigger of a
// counter, or the sync pulse of delta-sigma modules. Only a chassis that keeps time has them.
#pragma once

#include "kvmior/records/syncRecords.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"
#include "numbers/attributes.h"

namespace nKVMRX100
{
struct tDeferredRoutingSettings;
}

namespace nKVMEX100
{

struct tExpertContext;

struct tTimeTriggerIDs
{
    uint32_t timescale;
    uint32_t time;
    // The attribute by which the strategy of a task over several chassis names a primitive that supplies the time
    // instead.
    uint32_t coordinator;
};

namespace timeTriggers
{
inline constexpr tTimeTriggerIDs start{attributes::startTriggerTimescale, attributes::startTriggerTime,
                                       attributes::triggerCoordinatorSettingsID};
inline constexpr tTimeTriggerIDs armStart{attributes::armStartTriggerTimescale, attributes::armStartTriggerTime, 0};
inline constexpr tTimeTriggerIDs syncPulse{attributes::syncPulseTimescale, attributes::syncPulseTime,
                                           attributes::syncPulseCoordinatorSettingsID};
}

class tChassisTimeTriggerSubExpert final : public iKMODChassisTriggerSubExpert
{
public:
    explicit tChassisTimeTriggerSubExpert(const tTimeTriggerIDs& ids)
        : _timescale(ids.timescale), _time(ids.time), _coordinatorID(ids.coordinator)
    {}

    // The route from the trigger and the record that collects it belong to the owner.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tRoute&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&);

    // Makes the deferred route begin at whichever time trigger of the chassis the task gets.
    void attach(tStatus2&) override;
    // Works out the tick, compiles the route and hands over the record.
    void configureRoute(tStatus2&) override;
    // Gives the time trigger back too, since a chassis has few of them.
    void detach(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    // The tick of the chassis's clock at which the trigger fires. It depends on the timescale in which the user gave
    // the time.
    uint64_t ticksOfDomainTime(tStatus2&);
    uint64_t ticksOfHostTime(tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;
    nKVMRX100::tDeferredRoutingSettings* _deferredRoutes = nullptr;
    tEnumAttribute _timescale;
    tTimeAttribute _time;
    uint32_t _coordinatorID;
    tSettingsManager<nKVMRX100::tChassisPeltoTimeTriggerSettings> _trigger;
};

}
