/*
 * Watches the lines of each slot for edges with a record of its own, and joins these detectors in
 * one event record. After initialize, commit goes through the edge masks port by port, has slotAt
 * make a slot's records on demand, and gathers the IDs of the detectors for the event.
 * addControlOperations then puts the same records into the control lists, in an order that depends
 * on the step. The slots keep their records between commits, so a later commit reuses or withdraws
 * them.
 */
#include "kvmiox/talsa/dio/tSlotChangeDetectionRecords.h"

#include "kvdgru/digitalStreams.h"
#include "kvmior/records/moduleBlocks.h"
#include "kvmior/records/resourceNames.h"

using namespace nKVMRX100;
using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{

void tSlotChangeDetectionRecords::initialize(const tCDIOParts& parts, const tUse& use, tStatus2& status)
{
    if (status.isError()) return;
    _parts = parts;
    // Only the address is kept, so the caller's tUse has to outlive this object.
    _use = &use;
    const tExpertContext& context = parts.context();
    if (!_slots.resize(context.chassisCaps().slotPositions)) report(status, statuses::outOfMemory);
    event.initialize(*parts.task, tEnvironmentID::kernelMode(),
                     "nKVMRX100::tKMODMultiCartridgeChangeDetectionSupervisor", status);
    event.settings.modules.resource.assign(context.device, resourceNames::multiChangeDetection, 0, status);
    event.settings.programmedIO = use.programmedIO;
    event.settings.severalSegments = context.chassisCaps().segments > 1;
}

auto tSlotChangeDetectionRecords::slotAt(uint32_t index, uint32_t refusalLine, tStatus2& status) -> tSlot*
{
    // Behind the slots come the ports of serial modules, which can't watch their lines.
    if (index >= _slots.size()) report(status, statuses::lineWithoutChangeDetection, _use->sourceFile, refusalLine);
    if (status.isError()) return nullptr;
    if (_slots[index]) return _slots[index].get();

    std::unique_ptr<tSlot> slot = takeNew(new tSlot, status);
    if (!slot) return nullptr;
    const tExpertContext& context = _parts.context();
    const uint32_t port = context.chassisCaps().immediateBase + index;
    slot->edges.initialize(*_parts.task, tEnvironmentID::kernelMode(), context.chassisCaps().changeDetectionSupervisor,
                           status);
    // This resource is numbered by slot, the one of the inputs below by port. With an
    // immediateBase of 2, index 3 gives 3 here and 5 there.
    slot->edges.settings.resource.assign(context.device, resourceNames::changeDetection, static_cast<int32_t>(index),
                                         status);
    slot->outsideLines.initialize(*_parts.task, tEnvironmentID::kernelMode(),
                                  tNarrowString(_parts.capabilities->getSubdeviceName(port, status)), status);
    tKMODChassisImmedDigSettings& inputs = slot->outsideLines.settings;
    inputs.resource.assign(context.device, nKVDGR100::kImmedDigPrimName, static_cast<int32_t>(port), status);
    inputs.backplane = backplaneLayoutOf(*context.product);
    // A slot enters the table only when all its records are set up. After an error the half-made
    // one is freed, and a later call starts afresh.
    if (status.isError()) return nullptr;
    return (_slots[index] = std::move(slot)).get();
}

void tSlotChangeDetectionRecords::commit(tEdgeMasks masks, uint32_t segment, tStatus2& status)
{
    if (status.isError()) return;
    const tChassisCaps& chassis = _parts.context().chassisCaps();
    // The changes of the other segment arrive on the first line of the last slot position, which takes no module.
    if (const uint32_t port = chassis.immediateBase + (segment + 1) * chassis.slotStride - 1;
        chassis.segments > 1 && port < masks.rising.size())
    {
        // With an immediateBase of 2 and a slotStride of 9, segment 0 gives port 10 and segment 1
        // gives port 19. The bit joins those already set for the port.
        masks.rising[port] |= 1;
        masks.outside[port] |= 1;
    }

    tVector<uint32_t>& watching = event.settings.modules.changeDetectionIDs;
    // The settings still hold the IDs of an earlier commit, which would otherwise be listed again.
    watching.clear();
    // Only the length of the rising mask is checked, so the falling and outside masks need at
    // least as many entries.
    for (uint32_t port = chassis.immediateBase; port < masks.rising.size(); ++port)
    {
        const uint32_t index = port - chassis.immediateBase;
        const bool hasEdges = (masks.rising[port] | masks.falling[port]) != 0;
        const bool hasInputs = _parts.node->claimsOutsideLines != 0 && masks.outside[port] != 0;
        if (index < _slots.size() && _slots[index])
        {
            // Withdraws what an earlier commit left for lines that are no longer watched. A slot
            // without records doesn't get any for this.
            if (!hasEdges) _slots[index]->edges.uncommit(status);
            if (!hasInputs) _slots[index]->outsideLines.uncommit(status);
        }
        if (tSlot* slot = hasEdges ? slotAt(index, _use->edgesWithoutSlotLine, status) : nullptr)
        {
            slot->edges.settings.detection.risingEdgeLines = masks.rising[port];
            slot->edges.settings.detection.fallingEdgeLines = masks.falling[port];
            slot->edges.commit(status);
            watching.append(slot->edges.getSettingsID());
        }
        if (tSlot* slot = hasInputs ? slotAt(index, _use->inputsWithoutSlotLine, status) : nullptr)
        {
            slot->outsideLines.settings.lines = masks.outside[port];
            slot->outsideLines.commit(tUpdateMode::plain, status);
        }
    }
    if (!checkAllocation(watching, status)) return;

    event.settings.modules.exportedSignalLine = _parts.node->exportedSignalLine;
    // The event names the detectors by their IDs, so it is committed after them, and its own ID is
    // read last.
    event.commit(status);
    _parts.node->changeDetectionID = event.getSettingsID();
}

// The event is made of what the slots detect. So it is there before their detectors, and stops after them.
void tSlotChangeDetectionRecords::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    // With three slots, a step down visits 2, 1, 0. With programmed I/O it visits 0, 1, 2, as on
    // the way up.
    const bool goesBackwards = !goesUp(step) && !_use->programmedIO;
    if (step == tStep::commit)
        for (const auto& slot : _slots)
            if (slot) addOperation(list, slot->outsideLines, step, status);
    if (goesUp(step)) addOperation(list, event, step, status);
    for (size_t i = 0; i < _slots.size(); ++i)
        if (const auto& slot = _slots[goesBackwards ? _slots.size() - 1 - i : i])
            addOperation(list, slot->edges, step, status);
    if (!goesUp(step)) addOperation(list, event, step, status);
}

}
