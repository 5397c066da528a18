// What a timing expert has to do with absolute time: it puts its chassis into a sync domain, has the domain's time
// correlated with the host's, and stamps the events of its task. Every timing expert has one; on a chassis that keeps
// no time it only holds attributes.
#pragma once

#include "kvmiox/reportPlaces.h"
#include "kvmiox/talsa/tChassisTimestampSubExpert.h"

namespace nKVMEX100
{

class tTimeSynchronisation
{
public:
    tTimeSynchronisation() = default;
    // Ends the sync domain and the correlation of its time, if they were made here.
    ~tTimeSynchronisation();

    // Called before the product's defaults are installed. The events stand in the order in which their timestamps are
    // committed.
    void initialize(const tExpertContext&, tMIOAttributeMap&, std::initializer_list<const tTimestampEvent*>,
                    tDeferredEnd engine, tStatus2&);
    // Tells other chassis where they get the time of this one's first sample. It is called after the installer.
    void publishSampleClockTimestamp(tStatus2&);

    // Makes a domain of this chassis alone, unless it has one already, or the task's strategy has put it into one or
    // told it to do without. It is called at every verification.
    void joinSyncDomain(tStatus2&);
    // Whether this object makes the domain for the task.
    bool ownsSyncDomain() const { return _ownsSyncDomain; }
    // Whether the task's strategy has put this chassis into a domain with others.
    bool sharesSyncDomain() const { return _domainStarted.state == attributeState::setByExpert; }
    // For an expert that didn't know its engine yet when it initialized this object.
    void setEngine(tDeferredEnd);
    // Finds out for each event where its time comes from.
    void verifyTimestamps(tStatus2&);

    // Hands the records of all timestamps to the task.
    void commitTimestamps(tStatus2&);
    // Refuses a start that comes at a time, if it leaves the modules less than their delay after a sync pulse at a
    // time.
    void checkStartFollowsSyncPulse(tStatus2&);
    // Adds the commands of all timestamps, on the way down from the last to the first.
    void addControlOperations(tStep, tControlList&, tStatus2&, tLatchOrder = tLatchOrder::beforeRoute);

    // Finds a timestamp by its kind, which is one of values::timestampKind. Null if the expert doesn't offer it.
    tChassisTimestampSubExpert* findTimestamp(uint32_t kind);
    // Takes what the task does when its chassis falls out of step: one of values::syncUnlockBehavior. It decides
    // whether a wait for a timestamp ends then.
    void setSyncUnlockBehavior(int32_t behavior) { _syncUnlockBehavior = behavior; }
    // Waits until the event has happened, and answers its time.
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                               const tReportPlace& unknownKind, tStatus2&);

private:
    bool keepsTime() const;
    void deleteCorrelator(tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;

    // By the attributes from here to _timestampIsExternal, the strategies of a task over several chassis tell each
    // chassis what to do.
    tU32Attribute _domainSuppressed{attributes::syncDomainSuppressed};
    tU32Attribute _excluded{attributes::timeSyncExcluded};
    tU32Attribute _syncPulseCoordinator{attributes::syncPulseCoordinatorSettingsID};
    tU32Attribute _triggerCoordinator{attributes::triggerCoordinatorSettingsID};
    tEnumAttribute _timestampControlCode{attributes::sampleClockTimestampControlCode};
    tU32Attribute _timestampSettingsID{attributes::sampleClockTimestampSettingsID};
    tU32Attribute _timestampIsExternal{attributes::sampleClockTimestampIsExternal};

    tU32Attribute _domainStarted{attributes::syncDomainStarted};
    tTextAttribute _domain{attributes::syncDomainName};
    tTextAttribute _domainTimescale{attributes::domainTimescaleName};
    tTextAttribute _systemTimescale{attributes::systemTimescaleName};
    bool _ownsSyncDomain = false;
    // The names of what was made here. They are kept apart from the attributes, which the user can set to anything.
    std::optional<tCaseInsensitiveWString> _ownDomain;
    std::optional<std::pair<tCaseInsensitiveWString, tCaseInsensitiveWString>> _correlator;

    tVector<std::unique_ptr<tChassisTimestampSubExpert>> _timestamps;
    int32_t _syncUnlockBehavior = values::syncUnlockBehavior::monitor;
};

}
