#include "kvdgru/digitalStreams.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmior/tModuleRuntime.h"
#include "kvmior/tScopedRuntimeTransition.h"
#include "kvmior/talsa/module/moduleStartUp.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"

using controls::primitive::finishPortCommit;
using controls::supervisor::commit;

namespace nKVMRX100
{
namespace
{

// No module has more ports than this has room for.
using tPortIDs = tShortList<uint32_t, 4>;

// Shifting by the whole width of a number is undefined, so that is left out.
uint32_t shifted(uint64_t lines, uint64_t count)
{
    return count < 32 ? static_cast<uint32_t>(lines << count) : 0;
}

uint32_t linesOf(const tPort& port)
{
    return shifted(1, port.lines) - 1;
}

// What the record of a port holds for every kind of module.
tKMODChassisImmedDigSettings portRecord(const tModuleRuntime& runtime, const tPort& port, uint32_t lines,
                                        tStatus2& status)
{
    tKMODChassisImmedDigSettings record;
    record.lines = record.claimedLines = record.directedLines = lines;
    record.hasOutputs = port.direction == tPortDirection::output;
    record.outputLines = record.hasOutputs ? lines : 0;
    record.ownerCode = ownerCode::calibration;
    record.setName(runtime.productName(), status);
    record.backplane = backplaneLayoutOf(*runtime.place().chassisProduct);
    return record;
}

// A serial module serves its lines itself, over its serial link. It needs a strobe for that, which comes from the
// software.
void directSerialLines(tModuleRuntime& runtime, tStatus2& status)
{
    const tModulePlace& place = runtime.place();
    const tNarrowString convertPulse = place.slotTerminal("ConvertPulse");
    nKVRTE220::tRouteSpecifier software, sampleClock, timer;
    runtime.addRoute(software, "Software", place.chassis, convertPulse, status);
    runtime.addRoute(sampleClock, convertPulse, place.module, "dio/SampleClock", status);
    runtime.addRoute(timer, place.slotTerminal("PicoBlaze"), place.chassis, place.slotTerminal("Timer"), status);

    tPortIDs ids;
    for (const tPort& port : place.product->dioCaps.module->ports)
    {
        tKMODChassisImmedDigSettings record = portRecord(runtime, port, linesOf(port), status);
        record.spiID = runtime.interfaceID();
        record.moduleResource.assign(place.module, resourceNames::cartridgeSerialDIO, static_cast<int32_t>(ids.size()),
                                     status);
        ids.append(runtime.add(record, place.product->channelCaps->subdevices[ids.size()].supervisor, status));
    }
    runtime.run(status);

    const auto connect = [&](const nKVRTE220::tRouteSpecifier& route) {
        return tScopedRuntimeTransition(&runtime.runtime(), route.getCommitControlOperation(status).runtimePrimitiveID,
                                        commit, status);
    };
    // The routes come down at the end of the scope, in the reverse order.
    const tScopedRuntimeTransition routes[] = {connect(software), connect(sampleClock), connect(timer)};
    runtime.commitBlocks(status);
    for (const uint32_t id : ids)
    {
        const tScopedRuntimeTransition port(&runtime.runtime(), id, commit, status);
        runtime.send({{id, finishPortCommit}}, status);
    }
    runtime.recoverIfFailed(status);
}

// A parallel module only switches its lines through, so they are driven by a port of the chassis.
void directParallelLines(tModuleRuntime& runtime, tStatus2& status)
{
    const tModulePlace& place = runtime.place();
    const tChannelCapsBlock* chassisChannels = place.chassisProduct->channelCaps;
    const tSlotCaps& slot = place.chassisProduct->chassisCaps->slotTable[place.slotIndex];
    if (!chassisChannels || slot.chassisPort >= chassisChannels->subdevices.size())
        report(status, statuses::missingObject);
    if (status.isError()) return;

    tKMODCartridgeDIODirectionSettings settings;
    auto& direction = settings.direction;
    direction.miscID = runtime.miscID();
    direction.processorID = runtime.processorID();
    direction.resource.assign(place.module, resourceNames::cartridgeDIODirection, 0, status);
    direction.ownerCode = ownerCode::calibration;
    direction.ownerName = runtime.productName();

    tPortIDs ids;
    uint32_t firstLine = 0;
    for (const tPort& port : place.product->dioCaps.module->ports)
    {
        // The ports of a module follow each other in its slot's lines.
        const uint32_t lines = shifted(linesOf(port), std::exchange(firstLine, firstLine + port.lines));
        (port.direction == tPortDirection::output ? direction.outputLines : direction.inputLines) |= lines;
        tKMODChassisImmedDigSettings record =
            portRecord(runtime, port, shifted(lines, uint64_t{8} * slot.chassisLineGroup), status);
        record.resource.assign(place.chassis, nKVDGR100::kImmedDigPrimName, static_cast<int32_t>(slot.chassisPort),
                               status);
        record.getLinesBySlot(status).append({place.slotIndex, lines});
        ids.append(runtime.add(record, chassisChannels->subdevices[slot.chassisPort].supervisor, status));
    }
    direction.drivenLines = direction.outputLines;
    direction.undrivenLines = direction.inputLines;
    const uint32_t directionID = runtime.add(settings, "nKVMRX100::tKMODCartridgeDIODirectionSupervisor", status);
    runtime.run(status);

    const tScopedRuntimeTransition directed(&runtime.runtime(), directionID, commit, status);
    runtime.commitBlocks(status);
    for (const uint32_t id : ids) runtime.send({{id, commit}, {id, finishPortCommit}}, status);
    runtime.recoverIfFailed(status);
}

}

void buildKMODCartridgeDIODirectionRuntimeSpecification(const tGUID& module, tNarrowView host, tStatus2& status)
{
    const tModulePlace place = findModulePlace(host, module, nullptr, status);
    const tModuleDIOCaps* dio = status.isError() ? nullptr : place.product->dioCaps.module;
    if (!dio) report(status, statuses::missingObject);
    if (!dio || dio->ports.empty()) return;
    tModuleRuntime runtime(place, status);
    if (status.isError()) return;

    // A parallel module has this code for its lines, whatever kind it is otherwise.
    constexpr uint32_t parallelKindCode = 18;
    const bool isSerial = dio->portKind == portKind::serialModule;
    tKMODCartridgeMiscSettings misc;
    fillBlock(misc, runtime.module(), status);
    if (!isSerial) misc.kindCode = parallelKindCode;
    runtime.addMisc(misc, status);
    runtime.addProcessor(status);
    runtime.addSPI({.code = ownerCode::calibration}, status);
    runtime.addBatch(status);
    runtime.addWatchdogManager(status);

    (isSerial ? directSerialLines : directParallelLines)(runtime, status);
    if (!status.isError())
    {
        runtime.uncommitBlocks(status);
        runtime.recoverIfFailed(status);
    }
    runtime.takeDown(status);
}

}
