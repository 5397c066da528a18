// Records by which a task hears of what happens to its chassis as a whole: a reset, and the expiry of the watchdog.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVCHC100
{

inline constexpr std::string_view kChassisDeviceResetSentinelSupervisorClassName =
    "nKVCHC100::tChassisDeviceResetSentinelSupervisor";
inline constexpr std::string_view kKMODChassisWatchdogManagerSupervisor =
    "nKVCHC100::tKMODChassisWatchdogManagerSupervisor";

struct tChassisDeviceResetSentinelSettings : tSettingsRecord<tChassisDeviceResetSentinelSettings>
{
    static tClassKey<tChassisDeviceResetSentinelSettings> ___classID;

    tGUID device;
    void fields(tFields& f) { f(device); }
};

struct tKMODChassisWatchdogManagerSettings : tSettingsRecord<tKMODChassisWatchdogManagerSettings>
{
    static tClassKey<tKMODChassisWatchdogManagerSettings> ___classID;

    uint32_t isOrdinaryTask = 0; // 0 for the short tasks that write the watchdog's expiration states
    tGUID device;
    void fields(tFields& f) { f(isOrdinaryTask, device); }
};

}
