// From the name of a physical channel to the devices that serve it. The store learns both from the classes that a
// device's entry names, and keeps each device's list of channels once it has it.
#pragma once

#include "kvdvcu/physicalChannels.h"

namespace nKVDVC100
{

// Does now what the first look-up on the device would do.
void learnPhysicalChannels(const tDVHConfiguration&, const tGUID& device, tStatus2&);

// From the chassis down, each with its names and its expert's class. Empty after an error.
tVector<tComponentInfo> findComponents(const tDVHConfiguration&, const tGUID& device,
                                       const tVector<tCaseInsensitiveWString>& names, tStatus2&);

}
