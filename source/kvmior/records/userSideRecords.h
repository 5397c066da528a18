// The records of supervisors that run in the user's process, and work through primitives of the driver's side.
#pragma once

#include "kvfwku/tSettingsRecord.h"
#include "numbers/values.h"

namespace nKVMRX100
{

// Sets up the terminal of a module's timer that hears the sync pulse while its task is committed, and a trigger while
// it runs.
struct tSyncPulseAndTriggerRoutingSettings : tSettingsRecord<tSyncPulseAndTriggerRoutingSettings>
{
    static constexpr char supervisorName[] = "nKVMRX100::tSyncPulseAndTriggerRoutingSupervisor";

    tGUID device;
    uint32_t generatorID = noRuntimePrimitiveID; // The generator of the sync pulse knows its line.
    uint32_t subsystemID = noRuntimePrimitiveID; // The subsystem knows the task's timing engine.
    uint32_t timerID = noRuntimePrimitiveID;     // This is the timer in the module's slot.
    tCaseInsensitiveWString committedSource;     // A "?" stands for the sync-pulse line.
    tCaseInsensitiveWString runningSource;       // A "?" stands for the timing engine.
    tCaseInsensitiveWString destination;
    uint32_t sendsSyncPulse = 1;
    void fields(tFields& f)
    {
        f(device, generatorID, subsystemID, timerID, committedSource, runningSource, destination, sendsSyncPulse);
    }
};

// Says whose clocks are watched while a task over several chassis runs.
struct tKMODChassisSyncMonitorSettings : tSettingsRecord<tKMODChassisSyncMonitorSettings>
{
    static constexpr char supervisorName[] = "nKVMRX100::tKMODChassisSyncMonitorSupervisor";

    uint32_t driverID = noRuntimePrimitiveID; // This primitive is told of a loss.
    tCaseInsensitiveWString syncDomainName;
    uint32_t isInitiallyCoherent = 1; // With 0 a loss is reported at once.
    void fields(tFields& f) { f(driverID, syncDomainName, isInitiallyCoherent); }
};

// The user's end of a hardware-timed single-point transfer. It names the objects of the kernel component that have the
// other end.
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

// Says how the ticks of a timestamp become a time.
struct tTimestampCorrelationSettings : tSettingsRecord<tTimestampCorrelationSettings>
{
    static constexpr char supervisorName[] = "nKVMRX100::tTimestampCorrelationSupervisor";

    uint32_t driverID = noRuntimePrimitiveID; // This primitive takes the timestamps.
    tCaseInsensitiveWString firstTimescale;   // The chassis's clock runs by this one.
    tCaseInsensitiveWString secondTimescale;  // The host's clock runs by this one.
    // The timescale of the answer: that of the sync domain, or that of the host.
    uint32_t timescale = values::timescale::domainTime;
    uint32_t tickMultiplier = 0; // A tick lasts multiplier / divisor nanoseconds.
    uint32_t tickDivisor = 0;
    // The supervisor only keeps this time, and tells it on request.
    uint64_t timeSeconds = 0;
    uint64_t timeFraction = 0;
    void fields(tFields& f)
    {
        f(driverID, firstTimescale, secondTimescale, timescale, tickMultiplier, tickDivisor, timeSeconds, timeFraction);
    }
};

}
