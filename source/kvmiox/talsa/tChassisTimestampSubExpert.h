// Tells when an event of a task happened, such as its first sample clock. A chassis that keeps time latches its clock
// at the event, and the runtime turns that into an absolute time.
//
// The time of the first sample may be known otherwise: as the start time that the user gave, or from another chassis.
#pragma once

#include "kvmior/records/syncRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{

struct tExpertContext;

struct tTimestampEvent
{
    uint32_t kind; // values::timestampKind
    uint32_t enableID;
    uint32_t timescaleID;
    uint32_t valueID;
    uint32_t terminalID; // the attribute that names the event's terminal
    uint32_t recordFlag = 1;
};

namespace timestampEvents
{
inline constexpr tTimestampEvent sampleClock{values::timestampKind::sampleClock, attributes::sampleClockTimestampEnable,
                                             attributes::sampleClockTimestampTimescale,
                                             attributes::sampleClockTimestamp, attributes::sampleClockTerminal};
inline constexpr tTimestampEvent startTrigger{
    values::timestampKind::startTrigger, attributes::startTriggerTimestampEnable,
    attributes::startTriggerTimestampTimescale, attributes::startTriggerTimestamp, attributes::startTriggerTerminal};
inline constexpr tTimestampEvent referenceTrigger{
    values::timestampKind::referenceTrigger, attributes::referenceTriggerTimestampEnable,
    attributes::referenceTriggerTimestampTimescale, attributes::referenceTriggerTimestamp,
    attributes::referenceTriggerTerminal};
inline constexpr tTimestampEvent armStartTrigger{
    values::timestampKind::armStartTrigger, attributes::armStartTriggerTimestampEnable,
    attributes::armStartTriggerTimestampTimescale, attributes::armStartTriggerTimestamp,
    attributes::armStartTriggerTerminal};
}

// When the latch is committed.
enum class tLatchOrder
{
    beforeRoute,
    afterRoute,
    withinRoute // after it, and also uncommitted before it
};

class tChassisTimestampSubExpert final : public tPlatformAllocated, private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    explicit tChassisTimestampSubExpert(const tTimestampEvent& event)
        : _event(event), _enable(event.enableID), _timescale(event.timescaleID), _value(event.valueID)
    {}

    // On a chassis that keeps no time there are only the attributes, and nothing else may be called.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tDeferredEnd engine, tStatus2&);
    void setEngine(tDeferredEnd);
    const tTimestampEvent& event() const { return _event; }
    bool isEnabled(tStatus2& status) { return _enable.getValue(status) != 0 && !status.isError(); }

    // Finds out where the time comes from.
    void verify(tStatus2&);
    // Hands over what that takes, the deferred route from the event's terminal included.
    void commit(tStatus2&);
    void addControlOperations(tStep, tLatchOrder, tControlList&, tStatus2&);

    // The operation that answers the time while the task runs.
    nKVRTL100::tControlOperation getTimestampPair(tStatus2&);
    // A time-out of -1 is none. With `needsSync`, the wait ends when the chassis is no longer in step.
    void waitForValidTimestamp(double timeoutSeconds, bool needsSync, tSSTimeAbsolute& out, tStatus2&);

private:
    enum class tSource
    {
        measured,
        startTime,
        external
    };

    void chooseSource(tStatus2&);
    void commitMeasurement(tStatus2&);
    void retrieve(iAttribute&, tStatus2&) override;
    bool checkReadable(tStatus2&);
    void readTimestamp(double timeoutSeconds, bool needsSync, tSSTimeAbsolute& out, tStatus2&);
    void waitInRounds(uint32_t milliseconds, bool needsSync, tSSTimeAbsolute& out, tStatus2&);
    void askForTime(uint32_t waitMilliseconds, tSSTimeAbsolute& out, tStatus2&);
    bool isInStep(tStatus2&);

    const tTimestampEvent& _event;
    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;
    tU32Attribute _enable;
    tEnumAttribute _timescale;
    tTimeAttribute _value;

    tSource _source = tSource::measured;
    nKVRTL100::tControlOperation _pair{};
    tDeferredRoutes _deferredRoute;
    tRoute _route;
    tSettingsManager<nKVMRX100::tChassisPeltoTimestampSettings> _latch;
    tSettingsManager<nKVMRX100::tTimestampCorrelationSettings> _correlation;
};

}
