// Records by which a task hears of what happens to its chassis as a whole: a reset, and the expiry of the watchdog.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVCHC100
{

// The supervisor that a reset of the chassis ends.
inline constexpr std::string_view kChassisDeviceResetSentinelSupervisorClassName =
    "nKVCHC100::tChassisDeviceResetSentinelSupervisor";
// The supervisor that puts a task's outputs under the chassis's watchdog.
inline constexpr std::string_view kKMODChassisWatchdogManagerSupervisor =
    "nKVCHC100::tKMODChassisWatchdogManagerSupervisor";

// The record by which a task hears of a reset.
struct tChassisDeviceResetSentinelSettings : tSettingsRecord<tChassisDeviceResetSentinelSettings>
{
    static tClassKey<tChassisDeviceResetSentinelSettings> ___classID;

    tGUID device;
    void fields(tFields& f) { f(device); }
};

// The record by which a task hears of the watchdog.
struct tKMODChassisWatchdogManagerSettings : tSettingsRecord<tKMODChassisWatchdogManagerSettings>
{
    static tClassKey<tKMODChassisWatchdogManagerSettings> ___classID;

    // 0 for the short tasks that write the watchdog's expiration states.
    uint32_t isOrdinaryTask = 0;
    tGUID device;
    void fields(tFields& f) { f(isOrdinaryTask, device); }
};

}
