/*
 * Supplies the class keys that the network device interfaces declare, which their casts by key
 * compare against.
 */
#include "kvaqxfu/networkDeviceInterfaces.h"

namespace nKVTDM100
{

PLATFORM_CLASS_KEY(iNetworkDeviceController);
PLATFORM_CLASS_KEY(iNetworkDeviceController2);
PLATFORM_CLASS_KEY(iDeviceFirmwareVersionProvider);
PLATFORM_CLASS_KEY(iDeviceFirmwareManager2);
PLATFORM_CLASS_KEY(iSyncConnectionsConfigurationStrategy);
PLATFORM_CLASS_KEY(iRemoteTargetSupportInitialization);

}
