// From the name of a physical channel to the devices that serve it. The store learns both from the classes that a
// device's entry names, and keeps each device's list of channels once it has it.
#pragma once

#include "kvdvcu/physicalChannels.h"

namespace nKVDVC100
{

// Fetches the device's list of channels now, which the first look-up on it would do otherwise.
void learnPhysicalChannels(const tDVHConfiguration&, const tGUID& device, tStatus2&);

// The devices that channels of these names pass through, from the chassis down, each with its own names and its
// expert's class. Empty after an error.
tVector<tComponentInfo> findComponents(const tDVHConfiguration&, const tGUID& device,
                                       const tVector<tCaseInsensitiveWString>& names, tStatus2&);

}
