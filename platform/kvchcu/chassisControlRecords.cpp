#include "kvchcu/chassisControlRecords.h"

namespace nKVCHC100
{

PLATFORM_CLASS_KEY(tChassisDeviceResetSentinelSettings);
PLATFORM_CLASS_KEY(tKMODChassisWatchdogManagerSettings);

static const tRegistration<tChassisDeviceResetSentinelSettings> sentinel{
    "nKVCHC100::tChassisDeviceResetSentinelSettings"};
static const tRegistration<tKMODChassisWatchdogManagerSettings> watchdog{
    "nKVCHC100::tKMODChassisWatchdogManagerSettings"};

}
