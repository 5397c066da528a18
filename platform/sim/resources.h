// Which runtime holds which of a device's resources. A reset of the device frees them all.
#pragma once

#include "kvfwku/identifiers.h"
#include "sim/tDevice.h"

namespace nSimulation
{

// deviceTaken when somebody else holds it, or for any index when none is left.
void takeResource(const tGeneralIdentifier&, const void* holder, tStatus2&);
void giveBackResources(const void* holder);

// Without this a device has as many of a kind as are asked for.
void limitResources(tDevice&, const std::string& name, int32_t count);

}
