/*
 * Keeps a singly linked list of entries that link themselves in when constructed and out when
 * destroyed, under one mutex. Queries take the same mutex and copy out the node pointers of one
 * kind.
 */
#include "os/deviceTree.h"

#include "kvdiagu/tReport.h"

// Constant initialization has the list and its lock ready before the first entry's constructor
// runs, whatever the order of loading.
constinit tDeviceTree tDeviceTree::_instance;

// Entries link themselves into the list, so that one can be a constant of a library that is being loaded.
tDeviceTree::tEntry::tEntry(uint32_t kind, iDeviceTreeNode* node) : _kind(kind), _node(node)
{
    const std::scoped_lock lock(_instance._lock);
    *_instance.linkTo(nullptr) = this;
}

tDeviceTree::tEntry::~tEntry()
{
    const std::scoped_lock lock(_instance._lock);
    *_instance.linkTo(this) = _next;
}

tDeviceTree::tEntry** tDeviceTree::linkTo(const tEntry* entry)
{
    // The caller holds the lock. An entry other than null must be in the list, because nothing
    // else stops the walk.
    tEntry** link = &_first;
    while (*link != entry) link = &(*link)->_next;
    return link;
}

const tDeviceTree* tDeviceTree::getDeviceTree(const tStatus2& status)
{
    const std::scoped_lock lock(_instance._lock);
    return !status.isError() && _instance._available ? &_instance : nullptr;
}

void tDeviceTree::setAvailable(bool available)
{
    const std::scoped_lock lock(_instance._lock);
    _instance._available = available;
}

tVector<iDeviceTreeNode*> tDeviceTree::getNodes(uint32_t kind, tStatus2& status) const
{
    if (status.isError()) return {};
    tVector<iDeviceTreeNode*> nodes;
    const std::scoped_lock lock(_lock);
    // Null nodes are copied too, so callers have to check each pointer.
    for (const tEntry* entry = _first; entry; entry = entry->_next)
        if (entry->_kind == kind) nodes.append(entry->_node);
    if (!checkAllocation(nodes, status)) return {};
    return nodes;
}
