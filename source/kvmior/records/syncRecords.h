// What keeps modules and chassis in step: sync pulses and cables, triggers at a time, timestamps, filtered routes.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVMRX100
{

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tKMODCartridgeSyncPulseSettings : tSettingsRecord<tKMODCartridgeSyncPulseSettings>
{
    std::array<uint32_t, 2> reserved{};
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(reserved, resource); }
};

// Sends the sync pulse of a chassis, at which its delta-sigma modules start their converters.
struct tKMODChassisSyncPulseGeneratorSettings : tSettingsRecord<tKMODChassisSyncPulseGeneratorSettings>
{
    uint32_t generatesPulse = 0; // 0 waits for a command to send it.
    uint32_t engineIndex = 0;
    tGeneralIdentifier resource;    // Its index is that of the sync-pulse line.
    uint32_t lineIsUnresolved = 1;  // With 1 the driver picks a line that is free.
    uint32_t delayMilliseconds = 0; // This is the time that the modules have to settle.
    void fields(tFields& f) { f(generatesPulse, engineIndex, resource, lineIsUnresolved, delayMilliseconds); }
};

// Notices when the delta-sigma output modules of a task have settled after the sync pulse.
struct tTandemKMODCartridgeSyncPulseChangeDetectionSettings
    : tSettingsRecord<tTandemKMODCartridgeSyncPulseChangeDetectionSettings>
{
    uint32_t slotMask = 0;
    tGeneralIdentifier resource;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(slotMask, resource, timingControllerID); }
};

// The cables at a module's sync connectors. Its three lists belong together: each has one entry for every cable.
struct tKMODSyncConnectionSettings : tSettingsRecord<tKMODSyncConnectionSettings>
{
    tVector<tGUID> peers;
    tVector<uint32_t> ownConnectors;
    tVector<uint32_t> peerConnectors;
    void fields(tFields& f) { f(peers, ownConnectors, peerConnectors); }
};

// Triggers at a time, by the clock of a chassis that keeps time.
struct tChassisPeltoTimeTriggerSettings : tSettingsRecord<tChassisPeltoTimeTriggerSettings>
{
    struct tTriggerRecord
    {
        tGeneralIdentifier resource;
        tGUID device;
        // Where there is a coordinator, it supplies the time, and triggerTicks isn't used.
        uint32_t coordinatorID = noRuntimePrimitiveID;
        uint32_t tickNumerator = 0; // A tick of the clock lasts numerator / denominator nanoseconds.
        uint32_t tickDenominator = 0;
        void fields(tFields& f) { f(resource, device, coordinatorID, tickNumerator, tickDenominator); }
    };

    uint64_t triggerTicks = 0;
    tTriggerRecord trigger;
    void fields(tFields& f) { f(triggerTicks, trigger); }
};

// Notes the time of an event, such as the first sample of a task.
struct tChassisPeltoTimestampSettings : tSettingsRecord<tChassisPeltoTimestampSettings>
{
    uint32_t recordFlag = 1; // Only tasks of the timing chip's counters have 0 here.
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(recordFlag, resource); }
};

// Which terminals go through which filters, for a task whose timing engine is only known once it is reserved.
struct tKMODDeferredFilterRouteSettings : tSettingsRecord<tKMODDeferredFilterRouteSettings>
{
    uint32_t filterPrimitiveID = noRuntimePrimitiveID;
    uint32_t timingEnginePrimitiveID = noRuntimePrimitiveID;
    tVector<tCaseInsensitiveWString> terminalNames; // They have "?" in place of the engine.
    tVector<uint32_t> filterIDs;                    // There is one for each name.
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
    uint32_t driverID = noRuntimePrimitiveID; // This primitive is told the ticks.
    tCaseInsensitiveWString timescale;
    uint64_t seconds = 0;
    uint32_t nanoseconds = 0;
    // Both lists have an entry for each chassis: a tick of its clock lasts numerator / denominator nanoseconds.
    tVector<uint32_t> tickNumerators;
    tVector<uint32_t> tickDenominators;
    void fields(tFields& f) { f(driverID, timescale, seconds, nanoseconds, tickNumerators, tickDenominators); }
};

// Picks the time at which all chassis start.
struct tUserModeTimeTriggerCoordinatorSettings : tSettingsRecord<tUserModeTimeTriggerCoordinatorSettings>,
                                                 tTimeCoordinatorFields
{};

// Sends the sync pulse ahead of that start. Its seconds are the lead on the time of the other coordinator, whose lists
// it takes too.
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
