#include "kvmiox/talsa/dio/linePlacement.h"

#include "kvmiox/talsa/dio/chassisDIOChannels.h"

using namespace nKVDGX100;

namespace nKVMEX100
{
namespace
{

// A line's place in the chassis: a port, and a number within it.
struct tPlace
{
    uint32_t port;
    uint32_t line;
};

void moveLine(const tCDIOParts& parts, const tLineNode& line, tPlace place, tStatus2& status)
{
    if (parts.lineTree->find(place.port, place.line))
        report(status, statuses::lineCreationRefused).item(reportItem::physicalChannelName, line.name);
    tLineNode* moved = parts.lineTree->findOrInsert(place.port, place.line, status);
    if (!moved) return;
    for (const auto& channel : parts.channelGroup->channels())
    {
        auto* owner = castTo<tVardoChassisDIOChannelExpert>(channel.get(), status);
        if (owner && owner->replaceLineNode(line, *moved, status)) return;
    }
}

uint32_t roundedUp(uint32_t bytes, uint32_t unit)
{
    return (bytes + unit - 1) / unit * unit;
}

}

void moveLinesToOwnPorts(const tCDIOParts& parts, tStatus2& status)
{
    const nKVMRX100::tChassisCaps& chassis = parts.context().chassisCaps();
    const uint32_t ownLines = parts.capabilities->getSubdevices()[1].lineCount;
    // The own ports stand before those of the slots. They come into the tree during this loop, so it begins behind
    // them.
    for (tSubdeviceNode* port = parts.lineTree->subdeviceFrom(chassis.digitalPorts); port && !status.isError();
         port = parts.lineTree->subdeviceFrom(port->number + 1))
    {
        const uint32_t slot = port->number - chassis.digitalPorts;
        const uint32_t first = slot % chassis.slotStride * port->lineCount;
        const uint32_t ownPort = 2 * (slot / chassis.slotStride) + (first < ownLines ? 1 : 0);
        for (const std::unique_ptr<tLineNode>& line : port->lines)
            if (line && port->kind == portKind::slotPort)
                moveLine(parts, *line, {ownPort, first % ownLines + line->number}, status);
    }
    parts.lineTree->removeUnusedSubdevices();
}

// The ports of serial modules fill whole words by themselves.
void layOutSegments(const tCDIOParts& parts)
{
    constexpr uint32_t wordBytes = 4;
    if (parts.node->serial) return;
    const nKVMRX100::tChassisCaps& chassis = parts.context().chassisCaps();
    uint32_t bytes = 0, segment = 0, segmentStart = 0;
    // The first of a segment's own ports never comes without room for the second.
    bool awaitsSecond = false;
    for (const auto& port : parts.lineTree->subdevices())
    {
        const bool isOwn = port->kind == portKind::ownPort;
        const uint32_t itsSegment =
            isOwn ? port->number / 2 : (port->number - chassis.digitalPorts) / chassis.slotStride;
        if (std::exchange(segment, itsSegment) != itsSegment)
            segmentStart = bytes =
                segmentStart + roundedUp(bytes - segmentStart, awaitsSecond ? 2 * wordBytes : wordBytes);
        awaitsSecond = isOwn && port->number == 2 * segment;
        port->streamByteOffset = bytes;
        bytes += port->byteCount();
    }
    parts.node->sampleBytes = bytes;
}

}
