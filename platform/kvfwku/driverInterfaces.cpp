#include "kvfwku/driverInterfaces.h"

PLATFORM_CLASS_KEY(nKVRTL100::iDriverInitializer);
PLATFORM_CLASS_KEY(nKVRTL100::iDriverClientCompatibilityAdapter);
PLATFORM_CLASS_KEY(nKVRTL120::iDriverClient);
PLATFORM_CLASS_KEY(nKVRTL120::iDriverFinalizer);
PLATFORM_CLASS_KEY(nKVQRPCServer100::iNetworkVersion);
