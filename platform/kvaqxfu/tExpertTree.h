// The device experts of a task: one for each device and class, a chassis at each root, and the order in which they
// are asked.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvdvcu/physicalChannels.h"

namespace nKVEXL200
{

// The tree belongs to a task, which has new experts made for each verification.
class tExpertTree
{
public:
    // Stands in place of the parent's index for a chassis.
    static constexpr size_t noParent = SIZE_MAX;

    // One device expert. A device can have several experts, of different classes.
    struct tNode
    {
        bool isRoot() const { return parent == noParent; }

        std::unique_ptr<iDeviceExpert> expert;
        tGUID device;
        tCaseInsensitiveWString name;
        tNarrowString className;
        // The index of the parent among the nodes.
        size_t parent = noParent;
        // How many of the task's channels pass through the device. An expert without any takes no part in a
        // verification.
        size_t channels = 0;
    };

    explicit tExpertTree(iTaskFacade& task) : _task(task) {}
    ~tExpertTree();

    // Creates and links the experts that the chain lacks. Answers the index of its lowest.
    size_t findOrAdd(std::span<const nKVDVC100::tComponentInfo> chain, const nKVDVC100::tDVHConfiguration&, tStatus2&);
    // Counts a channel in, or out, at its lowest expert and all above it.
    void countChannel(size_t lowest, int change);
    // Destroys the children before their parents, since the links of their channels point up.
    void destroyExperts();
    // All experts. A parent stands before its children.
    std::span<const tNode> nodes() const { return _nodes; }

    // Has the experts check their channels, from the leaves up: a chassis needs to know what its modules found.
    void analyzeChannels(tStatus2&);
    // Has the chassis check their timing. Each calls its modules itself.
    void analyzeTiming(tStatus2&);
    // Has the experts make their settings records, from the roots down: modules refer to the records of their chassis.
    void compile(tStatus2&);

    // Visits each chassis that has channels and offers the interface. It speaks for its modules.
    template <class Interface, class Visit> void forEachRoot(tStatus2& status, Visit visit) const
    {
        for (const tNode& node : _nodes)
            if (node.isRoot() && node.channels != 0)
                if (Interface* offered = interfaceOf<Interface>(node, status)) visit(*offered);
    }

    // The interface of one expert. Null when it doesn't offer that.
    template <class Interface> static Interface* interfaceOf(const tNode& node, tStatus2& status)
    {
        if (status.isError()) return nullptr;
        tObject* object = node.expert->queryExpertInterface(staticGetClass<Interface>(), status);
        return object ? castTo<Interface>(object, status) : nullptr;
    }

private:
    void add(const nKVDVC100::tComponentInfo&, size_t parent, const nKVDVC100::tDVHConfiguration&, tStatus2&);
    template <class Step> void forEachUsedRoot(tStatus2&, Step);
    void analyzeChannelsFrom(size_t index, tStatus2&);
    void compileFrom(size_t index, tStatus2&);

    iTaskFacade& _task;
    tVector<tNode> _nodes;
};

}
