/*
 * Looks up channel records by name in the capability tables of a module or chassis, and translates
 * a digital line of the chassis into the slot and module line behind it. Both public lookups end
 * in expectFound, which turns a missing record into an error and hands back null. The mapping
 * starts from such a lookup and then works on the record's port and line numbers alone. No state
 * is kept between calls.
 */
#include "kvmiox/talsa/moduleChannels.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/format.h"
#include "kvkiwano/numberText.h"
#include "kvmiorlp/moduleCaps.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

const tChannelCaps* findIn(tChannelList channels, tWideView name)
{
    const auto found =
        std::ranges::find_if(channels, [&](const tChannelCaps& channel) { return name == channel.name; });
    return found == channels.end() ? nullptr : &*found;
}

const tChannelCaps* findDigital(const tProductDescriptor& product, tWideView name)
{
    if (!product.channelCaps) return nullptr;
    const tChannelList channels = product.channelCaps->digital;
    if (const tChannelCaps* named = findIn(channels, name)) return named;

    // The name may also count the line through all ports.
    const size_t firstDigit = name.units().find_first_of(u"0123456789");
    const tWideView stem = name.substr(0, firstDigit);
    const std::optional<uint32_t> wanted = nKVKIWANO_1_0::parseDigits(name.substr(firstDigit).units());
    if (!wanted || (stem != u"line" && stem != u"PFI")) return nullptr;
    uint32_t lines = 0;
    for (const tChannelCaps& channel : channels)
        if (!channel.isPort && lines++ == *wanted) return &channel;
    return nullptr;
}

const tChannelCaps* expectFound(const tChannelCaps* channel, tWideView name, uint32_t line, tStatus2& status)
{
    // A name that fails this check yields null without being reported as an unknown channel.
    if (!checkAllocation(name, status)) return nullptr;
    if (!channel) report(status, statuses::physicalChannelNotFound, mapperSourceFile, line);
    return channel;
}

}

tChannelList countersOf(const tProductDescriptor& module, const tProductDescriptor& chassis)
{
    constexpr uint8_t takesCounterModules = 1;
    if (!module.channelCaps || !module.counterCaps.module || !chassis.chassisCaps) return {};
    // A module without counters of its own gets its list in any chassis with caps, but one that
    // has counters gets it only under the scheme that takes counter modules.
    const bool borrows = module.counterCaps.module->counters == 0;
    return borrows || chassis.chassisCaps->counterScheme == takesCounterModules ? module.channelCaps->counter
                                                                                : tChannelList();
}

tChannelList linesOfPort(const tChannelCapsBlock& block, const tChannelCaps& port)
{
    // The port has to be an element of this very block, because the search runs on from its
    // address to the next port or the end. A port directly followed by another has an empty list.
    const tChannelCaps* end = block.digital.data() + block.digital.size();
    return {&port + 1, std::ranges::find_if(&port + 1, end, &tChannelCaps::isPort)};
}

const tChannelCaps* findChannelRecord(const tProductDescriptor& module, const tProductDescriptor& chassis,
                                      tWideView name, tStatus2& status)
{
    const tChannelCaps* found = nullptr;
    if (const tChannelCapsBlock* block = module.channelCaps)
        for (const tChannelList& channels :
             {block->analogInput, block->internalInput, block->analogOutput, countersOf(module, chassis)})
            if (!found) found = findIn(channels, name);
    // Digital names come last, so a match in the other lists wins over the count through all
    // ports.
    return expectFound(found ? found : findDigital(module, name), name, 390, status);
}

const tChannelCaps* findDigitalChannelRecord(const tProductDescriptor& product, tWideView name, tStatus2& status)
{
    return expectFound(findDigital(product, name), name, 444, status);
}

void mapChassisLineToModuleLine(const tProductDescriptor& chassis, tWideView chassisLine,
                                tCaseInsensitiveWString& moduleLine, uint32_t& slotIndex, tStatus2& status)
{
    constexpr uint32_t linesPerGroup = 8;
    const tChannelCaps* record = findDigitalChannelRecord(chassis, chassisLine, status);
    if (!record) return;
    const auto answer = [&](uint32_t slot, uint32_t port, uint32_t line) {
        char16_t name[64];
        nKVKIWANO_1_0::formatWide(name, "port%d/line%d", port, line);
        moduleLine.assign(name);
        // The slot is written only once the name is complete.
        if (checkAllocation(moduleLine, status)) slotIndex = slot;
    };

    // The chassis's own ports come first, then a parallel port for each slot, then the serial ones.
    const tChassisCaps* caps = chassis.chassisCaps;
    const uint32_t slots = caps ? caps->slotPositions : 0;
    // The test for zero slots also guards the null caps and the divisions below. With one chassis
    // port and eight slots, serial ports start at 9, so port 18 gives serial port 9, which is port
    // 1 of slot index 1.
    if (slots != 0 && record->port >= caps->digitalPorts + slots)
    {
        const uint32_t serialPort = record->port - (caps->digitalPorts + slots);
        return answer(serialPort % slots, serialPort / slots, record->line);
    }
    // Two slots can share a port of the chassis, each with a group of eight lines.
    for (uint32_t slot = 0; slot < slots; ++slot)
    {
        const tSlotCaps& wiring = caps->slotTable[slot];
        if (wiring.chassisPort == record->port && wiring.chassisLineGroup == record->line / linesPerGroup)
            return answer(slot, 0, record->line % linesPerGroup);
    }
    report(status, statuses::physicalChannelNotFound, mapperSourceFile, 549);
}

}
