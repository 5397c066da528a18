/*
 * Turns the user's two lists of edge lines into bit masks, one word for each port.
 * setUpChangeDetection comes first: it expands the names, translates them into the chassis's
 * names, and marks each line in its task node or, if the task lacks it, in the masks of the device
 * node. collectEdgeMasks then joins both stores. The marks stay in the nodes between the two
 * calls, so a new setup has to clear them before it sets its own.
 */
#include "kvmiox/cdio/changeDetectionLines.h"

#include "kvaqxfu/channelNames.h"
#include "kvdvcu/channelDirectory.h"
#include "kvmiox/settingReports.h"
#include "numbers/attributes.h"

using namespace nKVDGX100;

namespace nKVMEX100
{
namespace
{

using tNames = tVector<tCaseInsensitiveWString>;

// An entry of the list may stand for several lines, as "mod1/port0/line0:3" does.
tNames namesInList(tAttributeHolder timing, uint32_t id, tStatus2& status)
{
    // The entry in the example above yields four names, line0 to line3.
    tNames names;
    for (const tCaseInsensitiveWString& entry : valueOfAttribute<tNames>(timing, id, status))
        names.appendAll(nKVTAI100::parseColonSyntaxStringToVectorW(entry, status));
    checkAllocation(names, status);
    return names;
}

// Answers what the chassis calls the lines of a module that the user calls "mod1/port0".
tNames chassisNamesOf(const tExpertContext& context, tWideView name, const tEdgeListRules& rules, tStatus2& status)
{
    if (status.isError()) return {};
    const tQualifiedPhysicalChannel parsed = parseFullyQualifiedPhysicalChannel(name);
    // A status of its own lets the code of a failed lookup be examined before the caller's status
    // gets it.
    tStatus2 lookUp;
    const tGUID device =
        context.hardware->getDeviceConfiguration().getDeviceGuidByDeviceIdentifier(parsed.device, lookUp);
    // This must come before the merge, so that the caller's status already has the substitute
    // error when deviceNotFound arrives.
    if (rules.hidesUnknownDevice && lookUp.code() == statuses::deviceNotFound)
        report(status, statuses::noChangeDetectionLines, rules.sourceFile, rules.lineOfForeignChannel);
    status.merge(lookUp);

    // The name may lead to several components. The one on the device of this context counts, and
    // if there is none, the name belongs to another device and is refused below.
    for (nKVDVC100::tComponentInfo& component :
         nKVDVC100::findComponents(*context.hardware, device, {tCaseInsensitiveWString(parsed.channel)}, status))
        if (component.guid == context.device) return std::move(component.names);
    report(status, statuses::channelNotOnDevice, rules.sourceFile, rules.lineOfForeignChannel)
        .item(reportItem::deviceGUID, context.device)
        .item(reportItem::physicalChannelInUse, name);
    return {};
}

// Keeps one edge of one line. The node of a line in the task takes a flag, and a line outside it
// takes a bit in a mask, so no line is kept in both places.
void markLine(const tCDIOParts& parts, uint32_t port, uint32_t line, bool rising, tStatus2& status)
{
    if (tLineNode* inTask = parts.lineTree->find(port, line))
    {
        if (auto* node = castTo<tCDIOLineNode>(inTask, status))
            (rising ? node->detectsRising : node->detectsFalling) = true;
        return;
    }
    tVector<uint32_t>& masks = rising ? parts.node->risingEdgeMasks : parts.node->fallingEdgeMasks;
    if (masks.size() <= port) masks.resize(port + 1);
    if (checkAllocation(masks, status)) masks[port] |= 1u << line;
}

void markLines(const tCDIOParts& parts, const tNames& names, bool rising, const tEdgeListRules& rules, tStatus2& status)
{
    for (const tCaseInsensitiveWString& name : names)
        for (const tCaseInsensitiveWString& own : chassisNamesOf(parts.context(), name, rules, status))
        {
            const std::optional<tDigPhysicalChannel> found = parts.capabilities->findPhysicalChannelByName(own);
            if (!found)
                report(status, statuses::lineWithoutChangeDetection, rules.sourceFile, rules.lineOfUnknownLine)
                    .item(reportItem::deviceGUID, parts.context().device)
                    .item(reportItem::physicalChannelInUse, own);
            // Guards the use of found below, which is empty for an unknown line.
            if (status.isError()) return;
            if (rules.checkLine) rules.checkLine(parts, own, found->subdevice, status);
            for (uint32_t i = 0; i < found->lineCount; ++i)
                markLine(parts, found->subdevice, found->firstLine + i, rising, status);
        }
}

}

void setUpChangeDetection(const tCDIOParts& parts, tAttributeHolder timing, const tEdgeListRules& rules,
                          tStatus2& status)
{
    // The nodes outlive a setup, so a line that the user has since taken off a list would
    // otherwise still be watched.
    parts.lineTree->forEachLine(status, [&](tLineNode& line) {
        if (auto* node = castTo<tCDIOLineNode>(&line, status)) node->detectsRising = node->detectsFalling = false;
    });
    const tNames rising = namesInList(timing, attributes::risingEdgeLines, status);
    const tNames falling = namesInList(timing, attributes::fallingEdgeLines, status);
    if (status.isError()) return;
    // One empty list is fine, as the user may want a single kind of edge. Without any line, no
    // sample would ever be taken.
    if (rising.empty() && falling.empty())
    {
        const auto type = desiredValueOfAttribute<int32_t>(timing, attributes::sampleTimingType, status);
        withSetting(report(status, statuses::noChangeDetectionLines, rules.sourceFile, rules.lineOfEmptyLists)
                        .item(reportItem::deviceGUID, parts.context().device),
                    attributes::sampleTimingType, type)
            .attribute(reportItem::listAttributeID, attributes::risingEdgeLines)
            .attribute(reportItem::listAttributeID, attributes::fallingEdgeLines);
        return;
    }
    parts.node->risingEdgeMasks.clear();
    parts.node->fallingEdgeMasks.clear();
    markLines(parts, rising, true, rules, status);
    markLines(parts, falling, false, rules, status);
}

tEdgeMasks collectEdgeMasks(const tCDIOParts& parts, tStatus2& status)
{
    if (status.isError()) return {};
    const std::span<const tDigSubdeviceCaps> ports = parts.capabilities->getSubdevices();
    tEdgeMasks masks{parts.node->risingEdgeMasks, parts.node->fallingEdgeMasks, {}};
    for (tVector<uint32_t>* list : {&masks.rising, &masks.falling, &masks.outside})
    {
        // The masks reach just to the highest listed port, so they are brought to one word for
        // each port before port numbers index them.
        list->resize(ports.size());
        if (!checkAllocation(*list, status)) return {};
    }

    for (const tDigSubdeviceCaps& port : ports)
    {
        if (port.kind == portKind::ownPort) masks.rising[port.number] = masks.falling[port.number] = 0;
        masks.outside[port.number] = masks.rising[port.number] | masks.falling[port.number];
    }
    parts.lineTree->forEachLine(status, [&](const tLineNode& line) {
        const auto* node = castTo<tCDIOLineNode>(&line, status);
        if (!node || line.subdevice.kind == portKind::ownPort) return;
        if (node->detectsRising) masks.rising[line.subdevice.number] |= line.bit();
        if (node->detectsFalling) masks.falling[line.subdevice.number] |= line.bit();
    });
    return masks;
}

}
