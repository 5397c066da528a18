// Reaches a device by its GUID, and creates the objects that drive it (driverInterfaces.h). The empty host is this
// computer; a device that the host doesn't have has lost its connection.
#pragma once

#include "kvfwku/driverInterfaces.h"

namespace nKVRTL120::tDriverBroker
{

// Has the device's initializer prepare it. After a failed start the finalizer has run too, so that nothing is owed.
void startDriver(const tGUID& device, tStatus2&);
// Has the device's finalizer clean up. The device's clients must be gone.
void stopDriver(const tGUID& device, tStatus2&);

// Creates an object of the class that the device's entry names, and initializes it if it is an iDriverClient. Null
// exactly when the status ends with an error.
std::unique_ptr<tObject> createDriverClient(const tGUID& device, tNarrowView host, tStatus2&);

// Sends a single control operation to the device.
void controlDriver(const tGUID& device, tNarrowView host, uint32_t code, nKVRTL100::iControlParameterBlock* in,
                   nKVRTL100::iControlParameterBlock* out, tStatus2&);

}
