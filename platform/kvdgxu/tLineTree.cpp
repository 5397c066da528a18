/*
 * Keeps the ports and lines that a task uses on one device as an ascending list of port nodes,
 * each with a bit mask and an array of its lines. initialize() comes first, because findOrInsert()
 * reads the capabilities and layOutStream() writes to the device node. Removal takes two steps:
 * the line, then the ports left empty. Stream offsets hold for the ports present when
 * layOutStream() ran.
 */
#include "kvdgxu/tLineTree.h"

#include <bit>

namespace nKVDGX100
{

PLATFORM_CLASS_KEY(tDigDeviceCapabilities);
PLATFORM_CLASS_KEY(tLineNode);
PLATFORM_CLASS_KEY(tDeviceNode);

// "/Dev1/port0/line3" gives "Dev1" and "port0/line3", while "port0" has no slash left to split at
// and leaves the first part empty.
tQualifiedPhysicalChannel parseFullyQualifiedPhysicalChannel(tWideView name)
{
    if (name.startsWith(u"/")) name = name.substr(1);
    const size_t slash = name.find(u"/");
    if (slash == tWideView::npos) return {{}, name};
    return {name.substr(0, slash), name.substr(slash + 1)};
}

const tLineNode* tSubdeviceNode::firstLine() const
{
    return lineMask == 0 ? nullptr : lines[static_cast<size_t>(std::countr_zero(lineMask))].get();
}

void tLineTree::initialize(const tDigDeviceCapabilities& capabilities, tStatus2& status)
{
    if (status.isError()) return;
    _capabilities = &capabilities;
    // This virtual call can't move to the constructor, where it wouldn't reach a derived class's
    // override.
    _device = _createDeviceNode(status);
}

tSubdeviceNode* tLineTree::subdeviceFrom(uint32_t number) const
{
    // The list is ascending, so the first match is the lowest: with ports 0 and 2, asking for 1
    // answers port 2, which find() then rejects.
    const auto* found = std::ranges::find_if(_subdevices, [&](const auto& node) { return node->number >= number; });
    return found == _subdevices.end() ? nullptr : found->get();
}

tSubdeviceNode* tLineTree::find(uint32_t subdevice) const
{
    tSubdeviceNode* found = subdeviceFrom(subdevice);
    return found && found->number == subdevice ? found : nullptr;
}

tLineNode* tLineTree::find(uint32_t subdevice, uint32_t line) const
{
    const tSubdeviceNode* port = find(subdevice);
    return port && line < port->lines.size() ? port->lines[line].get() : nullptr;
}

tLineNode* tLineTree::findOrInsert(uint32_t subdevice, uint32_t line, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const tDigSubdeviceCaps* caps = _capabilities->findSubdeviceCapsByNumber(subdevice);
    if (!caps || line >= std::min(caps->lineCount, mostLinesOfPort))
    {
        report(status, statuses::physicalChannelNotFound);
        return nullptr;
    }
    if (!find(subdevice))
    {
        std::unique_ptr<tSubdeviceNode> made = takeNew(new tSubdeviceNode, status);
        if (made) static_cast<tDigSubdeviceCaps&>(*made) = *caps;
        if (made && !_subdevices.tryAppend(std::move(made))) report(status, statuses::outOfMemory);
        if (status.isError()) return nullptr;
        // Sorting moves the pointers, not the nodes, so the references that line nodes hold to
        // their port stay valid.
        std::ranges::sort(_subdevices, {}, [](const auto& node) { return node->number; });
    }

    tSubdeviceNode& port = *find(subdevice);
    std::unique_ptr<tLineNode>& node = port.lines[line];
    if (!node) node = _createLineNode(line, port, status);
    if (node) port.lineMask |= node->bit();
    return node.get();
}

void tLineTree::removeLine(const tLineNode& line)
{
    // The mask goes first, since the assignment below destroys the line that bit() reads.
    line.subdevice.lineMask &= ~line.bit();
    line.subdevice.lines[line.number] = nullptr;
}

void tLineTree::removeUnusedSubdevices()
{
    for (auto* node = _subdevices.begin(); node != _subdevices.end();)
        node = (*node)->lineMask == 0 ? _subdevices.erase(node) : node + 1;
}

void tLineTree::layOutStream()
{
    _device->sampleBytes = 0;
    for (const std::unique_ptr<tSubdeviceNode>& subdevice : _subdevices)
    {
        // Ports of 8, 4 and 16 lines begin at bytes 0, 1 and 2, and sampleBytes ends at 4.
        subdevice->streamByteOffset = _device->sampleBytes;
        _device->sampleBytes += subdevice->byteCount();
    }
}

std::unique_ptr<tDeviceNode> tLineTree::_createDeviceNode(tStatus2& status)
{
    return takeNew(new tDeviceNode, status);
}

std::unique_ptr<tLineNode> tLineTree::_createLineNode(uint32_t number, tSubdeviceNode& subdevice, tStatus2& status)
{
    return takeNew(new tLineNode(number, subdevice), status);
}

}
