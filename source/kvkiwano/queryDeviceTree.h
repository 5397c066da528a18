// Finds a network chassis in the machine's device tree.
#pragma once

#include "os/deviceTree.h"

namespace nKVKIWANO_1_0
{

// Null and the warning deviceTreeNodeNotFound when the tree doesn't have the device.
iDeviceTreeNode* queryDeviceTree(const tGUID& device, tStatus2&);

}
