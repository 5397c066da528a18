/*
 * Keeps the record that tells which lines of a parallel module drive, and builds the scalers that
 * find a channel's lines in the bytes of a raw scan. The record is filled once by initialize, gets
 * its line masks from configure, and is changed for single lines by updateTristate. The scale
 * expressions are filled line by line with addLine; each wraps the chassis's expression in
 * ofChassis, which has to be set before createScaler is called.
 */
#include "kvmiox/talsa/dio/parallelLines.h"

#include "kvaqxfu/digitalExpressions.h"
#include "kvdgxu/iDigControlProviderExpert.h"
#include "kvfwku/parameterBlocks.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/tModuleBlocks.h"

using namespace nKVMRX100;
using namespace nKVSCL100;
using nKVDGX100::tPlacement;

namespace nKVMEX100
{

void tKMODCartridgeParallelDIODirectionSubExpert::initialize(const tExpertContext& context, const tModuleBlocks& blocks,
                                                             tStatus2& status)
{
    auto* task = castTo<nKVRTE220::iDescriptivePrimitiveSettingsManager>(context.task, status);
    if (status.isError()) return;
    _task = context.task;
    // Borrowed, not copied: the blocks have to outlive this object, as collectOperations uses them
    // later.
    _blocks = &blocks;
    _manager.initialize(*_task, nKVRTL100::tEnvironmentID::kernelMode(),
                        "nKVMRX100::tKMODCartridgeDIODirectionSupervisor", status);

    auto& record = _manager.settings.direction;
    record.miscID = blocks.misc.getSettingsID();
    record.processorID = blocks.processor.getSettingsID();
    record.resource.assign(context.device, resourceNames::cartridgeDIODirection, 0, status);
    record.ownerCode = static_cast<int32_t>(task->getDescriptionCode(status));
    task->getDescriptionText(record.ownerName, status);
    record.chassis = context.chassis;
    const tPort& port = context.product->dioCaps.module->ports[0];
    // Holds only for a first port with exactly 8 lines that go both ways but can't be tristated.
    record.isEightLinePort = port.lines == 8 && port.direction == tPortDirection::bothWithoutTristate;
}

void tKMODCartridgeParallelDIODirectionSubExpert::configure(const tLineDirections& lines, tStatus2& status)
{
    if (status.isError()) return;
    // The masks in the record stay as they were; only the commitment is withdrawn.
    if (lines.inputs == 0 && lines.outputs == 0) return _manager.uncommit(status);
    auto& record = _manager.settings.direction;
    const auto directions = [&] { return std::tuple(record.inputLines, record.outputLines, record.channelFlag); };
    // Taken before the masks are overwritten, to tell below whether anything but the tristated
    // lines has changed.
    const auto before = directions();
    record.inputLines = lines.inputs;
    record.outputLines = lines.outputs;
    record.channelFlag = lines.channelFlag;
    // Has to follow the new input and output masks, from which it derives the driven and undriven
    // lines.
    setTristated(lines.tristated);
    // A running module gets its tristated lines by a command, so they alone make no new set-up.
    _manager.commit(directions() == before ? tUpdateMode::plain : tUpdateMode::usual, status);
}

void tKMODCartridgeParallelDIODirectionSubExpert::collectOperations(nKVDGX100::iDigControlProviderExpert& collector,
                                                                    tStatus2& status) const
{
    auto up = collector.commitBlock(tPlacement::front);
    addOperation(up, _manager, controls::supervisor::commit, status);
    _blocks->addControlOperations(tStep::commit, {.withLink = false}, up, status);

    auto down = collector.uncommitBlock(tPlacement::end);
    _blocks->addControlOperations(tStep::uncommit, {.withLink = false}, down, status);
    addOperation(down, _manager, controls::supervisor::uncommit, status);
}

void tKMODCartridgeParallelDIODirectionSubExpert::updateTristate(uint32_t toTristate, uint32_t toDrive,
                                                                 tStatus2& status)
{
    // The command takes two pairs of masks: which lines it concerns, and which of these drive.
    uint8_t words[4 * sizeof(uint32_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock request(words, sizeof words, status);
    for (const uint32_t word : {toTristate | toDrive, toDrive, toTristate | toDrive, toDrive})
        request.writeU32(word, status);
    _task->queryControlOperation({_manager.getSettingsID(), controls::primitive::setTristate}, &request, nullptr,
                                 status);
    if (!status.isError()) setTristated((getTristatedLines() & ~toDrive) | toTristate);
}

void tKMODCartridgeParallelDIODirectionSubExpert::setTristated(uint32_t lines)
{
    auto& record = _manager.settings.direction;
    record.tristatedLines = lines;
    record.undrivenLines = record.inputLines | lines;
    record.drivenLines = record.outputLines & ~lines;
}

void tKMODCartridgeParallelDIOScaleExpression::addLine(uint32_t byteOfChassisPort, uint8_t lineMask,
                                                       uint8_t firstLineOfPort, tStatus2& status)
{
    if (status.isError()) return;
    const auto index = static_cast<size_t>(std::ranges::find(byteOffsets, byteOfChassisPort) - byteOffsets.begin());
    if (index < byteOffsets.size())
        lineMasks[index] |= lineMask;
    else if (!byteOffsets.append(byteOfChassisPort) || !lineMasks.append(lineMask) || !shifts.append(firstLineOfPort))
        report(status, statuses::outOfMemory);
}

std::unique_ptr<iInputScaler> tKMODCartridgeParallelDIScaleExpression::createScaler(const iScalerContext& context,
                                                                                    tStatus2& status) const
{
    if (status.isError()) return nullptr;
    // The chassis's scaler is made first and handed over as the inner one. Inputs make no use of
    // the shifts.
    return tScalerFactory::createPortSplittingDIScaler(byteOffsets, lineMasks, waveformBitOffsets,
                                                       ofChassis->createScaler(context, status), status);
}

std::unique_ptr<iOutputScaler> tKMODCartridgeParallelDOScaleExpression::createScaler(const iScalerContext& context,
                                                                                     tStatus2& status) const
{
    if (status.isError()) return nullptr;
    std::unique_ptr<iOutputScaler> inner = ofChassis->createScaler(context, status);
    if (std::ranges::any_of(shifts, [](uint8_t shift) { return shift != 0; }))
        return tScalerFactory::createPortSplittingShiftingDOScaler(byteOffsets, lineMasks, waveformBitOffsets, shifts,
                                                                   std::move(inner), status);
    return tScalerFactory::createPortSplittingDOScaler(byteOffsets, lineMasks, waveformBitOffsets, std::move(inner),
                                                       status);
}

}
