// Finds a network chassis in the device tree of this computer. The driver initializer of such a chassis asks it which
// node the store's entry belongs to.
#pragma once

#include "os/deviceTree.h"

namespace nKVKIWANO_1_0
{

// Answers null, with the warning `deviceTreeNodeNotFound`, when the tree doesn't have the device.
iDeviceTreeNode* queryDeviceTree(const tGUID& device, tStatus2&);

}
