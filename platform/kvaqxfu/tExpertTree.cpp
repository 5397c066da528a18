/*
 * Keeps the trees of device experts in one flat vector, where a node names its parent by index and
 * is appended after it. The other steps rely on that order: destruction goes from the back, and
 * the walks look for children only behind their parent. findOrAdd grows the trees along a chain,
 * countChannel tells which nodes are in use, and the analyses and compile begin only at roots that
 * have channels.
 */
#include "kvaqxfu/tExpertTree.h"

#include "kvdvcu/tDVHConfiguration.h"

using namespace nKVDVC100;

namespace nKVEXL200
{

tExpertTree::~tExpertTree()
{
    destroyExperts();
}

// A child's channels point to its parent's.
void tExpertTree::destroyExperts()
{
    while (!_nodes.empty())
    {
        _nodes.back().expert = nullptr;
        _nodes.erase(&_nodes.back());
    }
}

// Channels share the experts at the beginning of their chains, and part where their devices differ.
size_t tExpertTree::findOrAdd(std::span<const tComponentInfo> chain, const tDVHConfiguration& configuration,
                              tStatus2& status)
{
    size_t parent = noParent;
    for (const tComponentInfo& component : chain)
    {
        const tNode* found = std::ranges::find_if(_nodes, [&](const tNode& node) {
            return node.parent == parent && node.device == component.guid && node.className == component.expert;
        });
        const auto index = static_cast<size_t>(found - _nodes.begin());
        // A failed search gives the size of the vector, which is also the index at which add
        // appends the new node.
        if (index == _nodes.size()) add(component, parent, configuration, status);
        if (status.isError()) return noParent;
        parent = index;
    }
    return parent;
}

void tExpertTree::add(const tComponentInfo& component, size_t parent, const tDVHConfiguration& configuration,
                      tStatus2& status)
{
    if (status.isError()) return;
    IcfsObjectEZPtr entry;
    report(status, storeStatusCode(configuration.getStorage().getObject(component.guid, entry)));

    tNode node{newInstanceOf<iDeviceExpert>(component.expert, status), component.guid,
               configuration.getDeviceConfiguration().getDeviceIdentifier(component.guid, status), component.expert,
               parent};
    if (!checkAllocation(node.className, status)) return;
    // The reference outlasts the move of the node below, since that hands over the pointer and
    // leaves the expert where it is.
    iDeviceExpert& expert = *node.expert;
    expert.initialize(_task, std::move(entry), status);
    if (!status.isError() && !_nodes.tryAppend(std::move(node))) report(status, statuses::outOfMemory);
    // Only an expert that the tree has stored is linked, so no parent gets a child that ends with
    // this call.
    if (status.isError() || parent == noParent) return;

    expert.setParentExpert(*_nodes[parent].expert, status);
    _nodes[parent].expert->addChildExpert(expert, status);
}

void tExpertTree::countChannel(size_t lowest, int change)
{
    // A change of -1 becomes the largest size_t, and the addition wraps around: 3 channels become
    // 2.
    for (size_t index = lowest; index != noParent; index = _nodes[index].parent)
        _nodes[index].channels += static_cast<size_t>(change);
}

template <class Step> void tExpertTree::forEachUsedRoot(tStatus2& status, Step step)
{
    for (size_t i = 0; i < _nodes.size() && !status.isError(); ++i)
        if (_nodes[i].isRoot() && _nodes[i].channels != 0) step(i);
}

void tExpertTree::analyzeChannels(tStatus2& status)
{
    forEachUsedRoot(status, [&](size_t root) { analyzeChannelsFrom(root, status); });
}

void tExpertTree::analyzeTiming(tStatus2& status)
{
    forEachUsedRoot(status, [&](size_t root) { _nodes[root].expert->analyzeTiming(status); });
}

void tExpertTree::compile(tStatus2& status)
{
    forEachUsedRoot(status, [&](size_t root) { compileFrom(root, status); });
}

void tExpertTree::analyzeChannelsFrom(size_t index, tStatus2& status)
{
    // With a chassis at 0 and its modules at 1 and 2, the order is 1, 2, 0.
    for (size_t child = index + 1; child < _nodes.size(); ++child)
        if (_nodes[child].parent == index) analyzeChannelsFrom(child, status);
    if (!status.isError()) _nodes[index].expert->analyzeChannels(status);
}

void tExpertTree::compileFrom(size_t index, tStatus2& status)
{
    // Here the same nodes go 0, 1, 2. After an error the recursion still runs on, but calls no
    // further expert.
    if (!status.isError()) _nodes[index].expert->compile(status);
    for (size_t child = index + 1; child < _nodes.size(); ++child)
        if (_nodes[child].parent == index) compileFrom(child, status);
}

}
