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

// An event that can be stamped, and the attributes by which users ask for its time.
struct tTimestampEvent
{
    uint32_t kind; // values::timestampKind
    uint32_t enableID;
    uint32_t timescaleID;
    uint32_t valueID;
    // The attribute that names the terminal at which the event is seen.
    uint32_t terminalID;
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

// When the latch, which keeps the time of an event, is set up and taken down. The other side is the route that brings
// it the event. Each kind of task has its own order.
enum class tLatchOrder
{
    // The latch is set up before its route is made, and taken down after that is broken.
    beforeRoute,
    // The latch is set up after its route is made, and taken down after that is broken.
    afterRoute,
    // The latch is set up after its route is made, and taken down before that is broken.
    withinRoute
};

class tChassisTimestampSubExpert final : public tPlatformAllocated, private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    explicit tChassisTimestampSubExpert(const tTimestampEvent& event)
        : _event(event), _enable(event.enableID), _timescale(event.timescaleID), _value(event.valueID)
    {}

    // On a chassis that keeps no time this only adds the attributes, and nothing else may be called.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tDeferredEnd engine, tStatus2&);
    void setEngine(tDeferredEnd);
    const tTimestampEvent& event() const { return _event; }
    bool isEnabled(tStatus2& status) { return _enable.getValue(status) != 0 && !status.isError(); }

    // Finds out where the time will come from.
    void verify(tStatus2&);
    // Hands over the records that this takes, with the deferred route from the event's terminal to the latch.
    void commit(tStatus2&);
    void addControlOperations(tStep, tLatchOrder, tControlList&, tStatus2&);

    // The primitive and the command that answer the time while the task runs.
    nKVRTL100::tControlOperation getTimestampPair(tStatus2&);
    // A time-out of -1 waits without end. With `needsSync`, the wait also ends when the chassis falls out of step with
    // others.
    void waitForValidTimestamp(double timeoutSeconds, bool needsSync, tSSTimeAbsolute& out, tStatus2&);

private:
    // Where the time comes from: the chassis's latch, the user's start time, or another chassis.
    enum class tSource
    {
        measured,
        startTime,
        external
    };

    void chooseSource(tStatus2&);
    void commitMeasurement(tStatus2&);
    void withdraw(tStatus2&);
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
    // Holds the ticks of the chassis's clock at the event.
    tSettingsManager<nKVMRX100::tChassisPeltoTimestampSettings> _latch;
    // Runs in this process, and converts the latch's ticks into a time.
    tSettingsManager<nKVMRX100::tTimestampCorrelationSettings> _correlation;
};

}
