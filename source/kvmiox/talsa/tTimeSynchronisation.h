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
    // Ends the domain and the correlator.
    ~tTimeSynchronisation();

    // Before the installer runs. The events stand in the order in which they are committed.
    void initialize(const tExpertContext&, tMIOAttributeMap&, std::initializer_list<const tTimestampEvent*>,
                    tDeferredEnd engine, tStatus2&);
    // After the installer: tells other chassis where they get the time of this one's first sample.
    void publishSampleClockTimestamp(tStatus2&);

    // At every verification. Makes a domain of this chassis alone, unless it has one or the task brings its own.
    void joinSyncDomain(tStatus2&);
    // Whether the task is one for which this object makes the domain.
    bool ownsSyncDomain() const { return _ownsSyncDomain; }
    // Whether its strategy has put the chassis into one with others.
    bool sharesSyncDomain() const { return _domainStarted.state == attributeState::setByExpert; }
    // For an expert that didn't know it yet when it initialized.
    void setEngine(tDeferredEnd);
    void verifyTimestamps(tStatus2&);

    void commitTimestamps(tStatus2&);
    // For a sync pulse at a time: a start at a time has to leave the modules their delay after it.
    void checkStartFollowsSyncPulse(tStatus2&);
    // Those of the timestamps; on the way down in reverse.
    void addControlOperations(tStep, tControlList&, tStatus2&, tLatchOrder = tLatchOrder::beforeRoute);

    // Null for a kind that the expert doesn't offer.
    tChassisTimestampSubExpert* findTimestamp(uint32_t kind);
    // One of values::syncUnlockBehavior.
    void setSyncUnlockBehavior(int32_t behavior) { _syncUnlockBehavior = behavior; }
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                               const tReportPlace& unknownKind, tStatus2&);

private:
    bool keepsTime() const;
    void deleteCorrelator(tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;

    // Set by the strategies of a task over several chassis.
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
    // What was made here, under names of its own: the user can set the attributes to anything.
    std::optional<tCaseInsensitiveWString> _ownDomain;
    std::optional<std::pair<tCaseInsensitiveWString, tCaseInsensitiveWString>> _correlator;

    tVector<std::unique_ptr<tChassisTimestampSubExpert>> _timestamps;
    int32_t _syncUnlockBehavior = values::syncUnlockBehavior::monitor;
};

}
