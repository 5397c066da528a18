// The device experts of a task: one for each device and class, a chassis at each root, and the order in which they
// are asked.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvdvcu/physicalChannels.h"

namespace nKVEXL200
{

class tExpertTree
{
public:
    static constexpr size_t noParent = SIZE_MAX;

    struct tNode
    {
        bool isRoot() const { return parent == noParent; }

        std::unique_ptr<iDeviceExpert> expert;
        tGUID device;
        tCaseInsensitiveWString name;
        tNarrowString className;
        size_t parent = noParent;
        // Of the task's channels, those that pass through it.
        size_t channels = 0;
    };

    explicit tExpertTree(iTaskFacade& task) : _task(task) {}
    ~tExpertTree();

    // Creates and links the experts that the chain lacks. Answers the index of its lowest.
    size_t findOrAdd(std::span<const nKVDVC100::tComponentInfo> chain, const nKVDVC100::tDVHConfiguration&, tStatus2&);
    void countChannel(size_t lowest, int change);
    void destroyExperts();
    // A parent stands before its children.
    std::span<const tNode> nodes() const { return _nodes; }

    // From the leaves up, at the roots, and from the roots down.
    void analyzeChannels(tStatus2&);
    void analyzeTiming(tStatus2&);
    void compile(tStatus2&);

    // Visits each chassis that has channels and offers the interface. It speaks for its modules.
    template <class Interface, class Visit> void forEachRoot(tStatus2& status, Visit visit) const
    {
        for (const tNode& node : _nodes)
            if (node.isRoot() && node.channels != 0)
                if (Interface* offered = interfaceOf<Interface>(node, status)) visit(*offered);
    }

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
