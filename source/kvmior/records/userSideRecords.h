// The records of supervisors that run in this process and work through primitives of the driver's side.
#pragma once

#include "kvfwku/tSettingsRecord.h"
#include "numbers/values.h"

namespace nKVMRX100
{

// One destination that hears the sync pulse while its task is committed, and a trigger while it runs.
struct tSyncPulseAndTriggerRoutingSettings : tSettingsRecord<tSyncPulseAndTriggerRoutingSettings>
{
    static constexpr char supervisorName[] = "nKVMRX100::tSyncPulseAndTriggerRoutingSupervisor";

    tGUID device;
    uint32_t generatorID = noRuntimePrimitiveID; // of the sync pulse: knows its line
    uint32_t subsystemID = noRuntimePrimitiveID; // knows the timing engine
    uint32_t timerID = noRuntimePrimitiveID;     // of the module's slot
    tCaseInsensitiveWString committedSource;     // "?" stands for the sync-pulse line
    tCaseInsensitiveWString runningSource;       // "?" stands for the engine
    tCaseInsensitiveWString destination;
    uint32_t sendsSyncPulse = 1;
    void fields(tFields& f)
    {
        f(device, generatorID, subsystemID, timerID, committedSource, runningSource, destination, sendsSyncPulse);
    }
};

struct tKMODChassisSyncMonitorSettings : tSettingsRecord<tKMODChassisSyncMonitorSettings>
{
    static constexpr char supervisorName[] = "nKVMRX100::tKMODChassisSyncMonitorSupervisor";

    uint32_t driverID = noRuntimePrimitiveID; // the primitive that is told of a loss
    tCaseInsensitiveWString syncDomainName;
    uint32_t isInitiallyCoherent = 1;
    void fields(tFields& f) { f(driverID, syncDomainName, isInitiallyCoherent); }
};

// The names are those of objects in the kernel component.
struct tHWTSPUserControllerSettings : tSettingsRecord<tHWTSPUserControllerSettings>
{
    static constexpr char inputSupervisorName[] = "nKVMRX100::tInputHWTSPUserSupervisor";
    static constexpr char outputSupervisorName[] = "nKVMRX100::tOutputHWTSPUserSupervisor";

    uint32_t isInput = 1;
    tNarrowString waitObjectName;
    tNarrowString inputStreamName;
    tNarrowString outputStreamName;
    void fields(tFields& f) { f(isInput, waitObjectName, inputStreamName, outputStreamName); }
};

struct tTimestampCorrelationSettings : tSettingsRecord<tTimestampCorrelationSettings>
{
    static constexpr char supervisorName[] = "nKVMRX100::tTimestampCorrelationSupervisor";

    uint32_t driverID = noRuntimePrimitiveID; // the primitive that takes the timestamps
    tCaseInsensitiveWString firstTimescale;   // the two that the correlator converts between
    tCaseInsensitiveWString secondTimescale;
    uint32_t timescale = values::timescale::domainTime;
    uint32_t tickMultiplier = 0; // a tick lasts multiplier / divisor nanoseconds
    uint32_t tickDivisor = 0;
    uint64_t timeSeconds = 0; // a time that the supervisor only keeps and tells
    uint64_t timeFraction = 0;
    void fields(tFields& f)
    {
        f(driverID, firstTimescale, secondTimescale, timescale, tickMultiplier, tickDivisor, timeSeconds, timeFraction);
    }
};

}
