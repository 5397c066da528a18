/*
 * Moves the lines of modules between the ports of their slots and the chassis's own ports, and
 * computes where each port's bytes lie in a raw scan. placeLines picks the target for each line,
 * and moveLine makes the node there and asks the channels in turn until the owner takes it over.
 * The way home is found by the line's name, which moves along with the line from node to node.
 */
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
    // Two lines can't share a place, so an occupied target is an error that names the line to be
    // moved.
    if (parts.lineTree->find(place.port, place.line))
        report(status, statuses::lineCreationRefused).item(reportItem::physicalChannelName, line.name);
    tLineNode* moved = parts.lineTree->findOrInsert(place.port, place.line, status);
    if (!moved) return;
    for (const auto& channel : parts.channelGroup->channels())
    {
        auto* owner = castTo<tVardoChassisDIOChannelExpert>(channel.get(), status);
        // Once a channel has answered true, the node behind line is gone, so the loop has to end
        // here.
        if (owner && owner->replaceLineNode(line, *moved, status)) return;
    }
}

tPlace homeOf(const tCDIOParts& parts, const tLineNode& line)
{
    // The node's numbers tell only where the line stands now, so the name decides. A name that the
    // capabilities don't know counts as being at home.
    const std::optional<tDigPhysicalChannel> home = parts.capabilities->findPhysicalChannelByName(line.name);
    return home ? tPlace{home->subdevice, home->firstLine} : tPlace{line.subdevice.number, line.number};
}

// Answers the place of a slot's line on the chassis's own ports.
tPlace ownPlaceOf(const tCDIOParts& parts, const tLineNode& line)
{
    const nKVMRX100::tChassisCaps& chassis = parts.context().chassisCaps();
    const uint32_t ownLines = parts.capabilities->getSubdevices()[1].lineCount;
    const uint32_t slot = line.subdevice.number - chassis.digitalPorts;
    const uint32_t first = slot % chassis.slotStride * line.subdevice.lineCount;
    return {2 * (slot / chassis.slotStride) + (first < ownLines ? 1 : 0), first % ownLines + line.number};
}

uint32_t roundedUp(uint32_t bytes, uint32_t unit)
{
    // 5 bytes in units of 4 give 8; 0 stays 0.
    return (bytes + unit - 1) / unit * unit;
}

}

const tDigSubdeviceCaps& homePortOf(const tCDIOParts& parts, const tLineNode& line)
{
    const bool canBeAway = line.subdevice.kind == portKind::ownPort;
    return canBeAway ? parts.capabilities->getSubdevices()[homeOf(parts, line).port] : line.subdevice;
}

void placeLines(const tCDIOParts& parts, bool onOwnPorts, tStatus2& status)
{
    const uint32_t emptied = onOwnPorts ? portKind::slotPort : portKind::ownPort;
    // Ports come into the tree during this loop, but none of the kind that is being emptied.
    for (tSubdeviceNode* port = parts.lineTree->subdeviceFrom(0); port && !status.isError();
         port = parts.lineTree->subdeviceFrom(port->number + 1))
        for (const std::unique_ptr<tLineNode>& line : port->lines)
        {
            // Places in a port's list can be empty.
            if (!line || port->kind != emptied) continue;
            const tPlace place = onOwnPorts ? ownPlaceOf(parts, *line) : homeOf(parts, *line);
            if (place.port != port->number) moveLine(parts, *line, place, status);
        }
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
        // Closes the segment before this port. If it started at byte 0 and ended with its first
        // own port of 4 bytes, the next starts at 8, which leaves room for the second; after 3
        // bytes of slot ports, it starts at 4.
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
