#include "kvkiwano/queryDeviceTree.h"

#include "kvdiagu/tReport.h"

namespace nKVKIWANO_1_0
{
namespace
{

// The types of node that can be chassis of this library.
bool isServedType(uint32_t type)
{
    return type == deviceTreeNode::daqType || type == deviceTreeNode::daqxType || type == deviceTreeNode::userType;
}

bool isNodeOf(const iDeviceTreeNode* node, const tGUID& device, tStatus2& status)
{
    if (!node) report(status, statuses::missingObject);
    if (status.isError() || !isServedType(node->getTypeCode())) return false;
    const std::optional<tGUID> guid = node->getGUIDProperty(storeProperty::deviceTreeNodeGUID);
    if (!guid) report(status, statuses::notStarted);
    return guid == device;
}

}

iDeviceTreeNode* queryDeviceTree(const tGUID& device, tStatus2& status)
{
    if (const iDeviceTree* tree = iDeviceTree::getDeviceTree(status))
        for (iDeviceTreeNode* node : tree->getNodes(deviceTreeNode::networkKind, status))
            if (isNodeOf(node, device, status)) return node;
    report(status, statuses::deviceTreeNodeNotFound);
    return nullptr;
}

}
