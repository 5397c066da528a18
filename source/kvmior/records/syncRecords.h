// What keeps modules and chassis in step: sync pulses and cables, triggers at a time, timestamps, filtered routes.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVMRX100
{

struct tKMODCartridgeSyncPulseSettings : tSettingsRecord<tKMODCartridgeSyncPulseSettings>
{
    std::array<uint32_t, 2> reserved{};
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(reserved, resource); }
};

struct tKMODChassisSyncPulseGeneratorSettings : tSettingsRecord<tKMODChassisSyncPulseGeneratorSettings>
{
    uint32_t generatesPulse = 0;
    uint32_t engineIndex = 0;
    tGeneralIdentifier resource; // its index is the sync-pulse line
    uint32_t lineIsUnresolved = 1;
    uint32_t delayMilliseconds = 0;
    void fields(tFields& f) { f(generatesPulse, engineIndex, resource, lineIsUnresolved, delayMilliseconds); }
};

struct tTandemKMODCartridgeSyncPulseChangeDetectionSettings
    : tSettingsRecord<tTandemKMODCartridgeSyncPulseChangeDetectionSettings>
{
    uint32_t slotMask = 0;
    tGeneralIdentifier resource;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(slotMask, resource, timingControllerID); }
};

// The cables at a module's sync connectors: one entry in each list for every cable.
struct tKMODSyncConnectionSettings : tSettingsRecord<tKMODSyncConnectionSettings>
{
    tVector<tGUID> peers;
    tVector<uint32_t> ownConnectors;
    tVector<uint32_t> peerConnectors;
    void fields(tFields& f) { f(peers, ownConnectors, peerConnectors); }
};

struct tChassisPeltoTimeTriggerSettings : tSettingsRecord<tChassisPeltoTimeTriggerSettings>
{
    struct tTriggerRecord
    {
        tGeneralIdentifier resource;
        tGUID device;
        uint32_t coordinatorID = noRuntimePrimitiveID; // when there is one, it supplies the time
        uint32_t tickNumerator = 0;
        uint32_t tickDenominator = 0;
        void fields(tFields& f) { f(resource, device, coordinatorID, tickNumerator, tickDenominator); }
    };

    uint64_t triggerTicks = 0;
    tTriggerRecord trigger;
    void fields(tFields& f) { f(triggerTicks, trigger); }
};

struct tChassisPeltoTimestampSettings : tSettingsRecord<tChassisPeltoTimestampSettings>
{
    uint32_t recordFlag = 1; // chosen by the timing expert
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(recordFlag, resource); }
};

// Which terminals go through which filters, for a task whose timing engine is only known once it is reserved.
struct tKMODDeferredFilterRouteSettings : tSettingsRecord<tKMODDeferredFilterRouteSettings>
{
    uint32_t filterPrimitiveID = noRuntimePrimitiveID;
    uint32_t timingEnginePrimitiveID = noRuntimePrimitiveID;
    tVector<tCaseInsensitiveWString> terminalNames; // with "?" in place of the engine
    tVector<uint32_t> filterIDs;                    // one for each name
    tGUID deviceGUID;
    uint32_t usesInputTimingEngine = 1;
    void fields(tFields& f)
    {
        f(filterPrimitiveID, timingEnginePrimitiveID, terminalNames, filterIDs, deviceGUID, usesInputTimingEngine);
    }
};

// When the chassis of a task start: so long after the commit, by the timescale that they share.
struct tTimeCoordinatorFields
{
    uint32_t driverID = noRuntimePrimitiveID; // is told the ticks
    tCaseInsensitiveWString timescale;
    uint64_t seconds = 0;
    uint32_t nanoseconds = 0;
    // Of each chassis's clock: a tick lasts the first over the second, in nanoseconds.
    tVector<uint32_t> tickNumerators;
    tVector<uint32_t> tickDenominators;
    void fields(tFields& f) { f(driverID, timescale, seconds, nanoseconds, tickNumerators, tickDenominators); }
};

struct tUserModeTimeTriggerCoordinatorSettings : tSettingsRecord<tUserModeTimeTriggerCoordinatorSettings>,
                                                 tTimeCoordinatorFields
{};

// Its time is the lead on the other coordinator's, and its lists aren't used.
struct tUserModeTimeSyncPulseCoordinatorSettings : tSettingsRecord<tUserModeTimeSyncPulseCoordinatorSettings>,
                                                   tTimeCoordinatorFields
{
    uint32_t triggerCoordinatorID = noRuntimePrimitiveID;
    void fields(tFields& f)
    {
        tTimeCoordinatorFields::fields(f);
        f(triggerCoordinatorID);
    }
};

// For a primitive that needs a record, but no data.
struct tEmptySettings : tSettingsRecord<tEmptySettings>
{
    void fields(tFields&) {}
};

}
