// The machine's own list of attached devices, which knows nothing of the configuration store.
#pragma once

#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <mutex>
#include <optional>

class iDeviceTreeNode
{
public:
    virtual ~iDeviceTreeNode() = default;
    virtual uint32_t getTypeCode() const = 0;
    // Nothing when the node has no such property.
    virtual std::optional<tGUID> getGUIDProperty(uint32_t id) const = 0;
    virtual void setNodeValue(uint32_t which, uint32_t value, int32_t& code) = 0;
};

class tDeviceTree
{
public:
    // Keeps a node in the tree as long as it exists. A null node is a device that offers no interface.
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
        // Mutable, because an entry may be a constant that its neighbour links to.
        mutable tEntry* _next = nullptr;
    };

    // Null, without an error, on a machine that has none.
    static const tDeviceTree* getDeviceTree(const tStatus2&);
    static void setAvailable(bool available);

    // In the order in which they came.
    tVector<iDeviceTreeNode*> getNodes(uint32_t kind, tStatus2&) const;

private:
    // The link that points to this entry; for null, the end of the list.
    tEntry** linkTo(const tEntry*);

    static tDeviceTree _instance;
    mutable std::mutex _lock;
    tEntry* _first = nullptr;
    bool _available = true;
};

using iDeviceTree = tDeviceTree;
