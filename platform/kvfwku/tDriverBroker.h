// Reaches a device by its GUID, and creates the objects that drive it. The empty host is this computer; a device that
// the host doesn't have has lost its connection.
#pragma once

#include "kvfwku/driverInterfaces.h"

namespace nKVRTL120::tDriverBroker
{

// After a failed start the finalizer has run too, so that nothing is owed.
void startDriver(const tGUID& device, tStatus2&);
// The device's clients must be gone.
void stopDriver(const tGUID& device, tStatus2&);

// An object of the class that the device's entry names, initialized if it is an iDriverClient. Null exactly when the
// status ends with an error.
std::unique_ptr<tObject> createDriverClient(const tGUID& device, tNarrowView host, tStatus2&);

void controlDriver(const tGUID& device, tNarrowView host, uint32_t code, nKVRTL100::iControlParameterBlock* in,
                   nKVRTL100::iControlParameterBlock* out, tStatus2&);

}
