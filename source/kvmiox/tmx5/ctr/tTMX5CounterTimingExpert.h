// The timing of the timing chip's counters on a chassis that keeps time: it adds the sync domain, timestamps, and start
// and arm-start triggers at a time. The device expert of the chassis makes one for each task.
#pragma once

#include "kvmiox/talsa/tRoutedTimeTrigger.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"
#include "kvtmx5ru/counterExperts.h"

namespace nKVMEX100
{

class tTMX5CounterTimingExpert final : public nKVTMX5X100::tCounterTimingExpert,
                                       public nKVEXL200::iWaitForValidTimestamp
{
public:
    static inline tClassKey<tTMX5CounterTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tCounterTimingExpert, iWaitForValidTimestamp>(this, key);
    }

    // One that was made by name has no chassis, and can't be initialized.
    tTMX5CounterTimingExpert() = default;
    // The context outlives the expert, and its chassis keeps time.
    explicit tTMX5CounterTimingExpert(const tExpertContext& context) : _context(&context) {}

    void initialize(const nKVTMX5X100::tCounterChip&, const nKVTMX5X100::tCounterChannels&, tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    // Lets them fire, once everything else is ready for them.
    void addStartOfTimeTriggers(tControlList&, tStatus2&);
    void addStopControlOperations(tControlList&, tStatus2&) override;
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

    using tCounterTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;

    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    tTimeSynchronisation& timeSynchronisation() { return _timeSync; }

private:
    // The type of the trigger that has this attribute for it.
    int32_t triggerType(uint32_t id) { return _table.at<int32_t>(id).currentValue; }
    // Routes the time triggers to the counters of the task.
    void aimTimeTriggers(tStatus2&);
    // Refuses timestamps of events that the task doesn't have.
    void refuseTimestampsWithoutEvents(tStatus2&);
    // Refuses a task that is armed after its start.
    void checkArmComesFirst(tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap _attributes;
    tRoutedTimeTrigger _start{timeTriggers::start};
    tRoutedTimeTrigger _armStart{timeTriggers::armStart};
    tTimeSynchronisation _timeSync;
};

}
