// The machine's own list of attached devices, which knows nothing of the configuration store.
#pragma once

#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <mutex>
#include <optional>

// What the machine knows of one device.
class iDeviceTreeNode
{
public:
    virtual ~iDeviceTreeNode() = default;
    // One of the types of deviceTreeNode.
    virtual uint32_t getTypeCode() const = 0;
    // Nothing when the node has no such property.
    virtual std::optional<tGUID> getGUIDProperty(uint32_t id) const = 0;
    // Passes a value on to whoever drives the device.
    virtual void setNodeValue(uint32_t which, uint32_t value, int32_t& code) = 0;
};

// The list, of which a machine has one. It may be used from any thread.
class tDeviceTree
{
public:
    // Keeps a node in the tree as long as this exists. A null node is a device that offers no interface.
    class tEntry
    {
    public:
        tEntry(uint32_t kind, iDeviceTreeNode*);
        ~tEntry();
        tEntry(const tEntry&) = delete;
        tEntry& operator=(const tEntry&) = delete;

    private:
        friend class tDeviceTree;
        uint32_t _kind;
        iDeviceTreeNode* _node;
        // The entry that came next. It is mutable, because an entry may be a constant that its neighbour links to.
        mutable tEntry* _next = nullptr;
    };

    // The tree of this machine. Null, without an error, on a machine that has none.
    static const tDeviceTree* getDeviceTree(const tStatus2&);
    // Lets a test play a machine without a device tree.
    static void setAvailable(bool available);

    // The nodes of one kind, in the order in which they came.
    tVector<iDeviceTreeNode*> getNodes(uint32_t kind, tStatus2&) const;

private:
    // The link that points to this entry. For null it is the end of the list.
    tEntry** linkTo(const tEntry*);

    static tDeviceTree _instance;
    mutable std::mutex _lock;
    tEntry* _first = nullptr;
    bool _available = true;
};

using iDeviceTree = tDeviceTree;
