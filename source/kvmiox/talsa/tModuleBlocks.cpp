#include "kvmiox/talsa/tModuleBlocks.h"

#include "kvmior/records/moduleBlocks.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/tExpertContext.h"

using namespace nKVMRX100;

namespace nKVMEX100
{

void tModuleBlocks::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    const tModuleSupervisors& names = *context.product->moduleCaps->supervisors;
    const auto bind = [&](auto& manager, const char* supervisor) {
        manager.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(), supervisor, status);
    };
    bind(fifo, names.fifo);
    bind(misc, names.misc);
    bind(processor, names.processor);
    if (usesSPI())
        bind(spi, names.spi);
    else
        bind(hsi, names.hsi);
    bind(batch, names.batch);
    fill(status);
}

void tModuleBlocks::fill(tStatus2& status)
{
    auto* task = castTo<nKVRTE220::iDescriptivePrimitiveSettingsManager>(_context->task, status);
    if (status.isError()) return;
    tCaseInsensitiveWString taskName;
    task->getDescriptionText(taskName, status);
    const tInterfaceOwner owner{task->getDescriptionCode(status), taskName};
    const tSlottedModule module{*_context->product, *_context->chassisProduct, _context->chassis, _context->slotIndex,
                                batch.getSettingsID()};

    fillBlock(batch.settings, module);
    fillBlock(fifo.settings, module, status);
    fillBlock(misc.settings, module, status);
    fillBlock(processor.settings, module, status);
    processor.settings.runtimeData.hasWatchdog = _context->chassisCaps().watchdog != nullptr;
    if (usesSPI())
        fillBlock(spi.settings, module, owner, status);
    else
        fillBlock(hsi.settings, module, owner, status);
}

bool tModuleBlocks::usesSPI() const
{
    return !_context->product->moduleCaps->hsi;
}

void tModuleBlocks::loadFirmware(bool timed, tStatus2& status)
{
    const tKMODCartridgeCaps& caps = *_context->product->moduleCaps;
    const tModuleFirmware* image = caps.getFirmwareRecord(_context->chassisCaps().engineScheme, timed, status);
    nKVMRX100::loadFirmware(processor.settings, image, status);
}

void tModuleBlocks::setUpInput()
{
    const tProductDescriptor& product = *_context->product;
    fifo.settings.isOutput = 0;
    fifo.settings.interfaceKind = usesSPI() ? fifoInterface::parallel : 0;
    if (usesSPI())
    {
        spi.settings.bus.parameter2 = static_cast<int32_t>(product.moduleCaps->spi[2]);
        return;
    }
    const auto& words = *product.moduleCaps->hsi;
    hsi.settings.link.isInput = 1;
    hsi.settings.link.input = {.parameter0 = words[0],
                               .mode = 2,
                               .parameter1 = static_cast<int32_t>(words[1]),
                               .parameter2 = words[2],
                               .lacksOwnTimebase = !(product.timebaseCaps && product.timebaseCaps->deltaSigma),
                               .parameter3 = static_cast<int32_t>(words[3])};
}

void tModuleBlocks::commit(tStatus2& status)
{
    misc.commit(status);
    processor.commit(status);
    link().commit(status);
    batch.commit(status);
}

void tModuleBlocks::uncommit(tStatus2& status)
{
    fifo.uncommit(status);
    misc.uncommit(status);
    processor.uncommit(status);
    link().uncommit(status);
    batch.uncommit(status);
}

void tModuleBlocks::addControlOperations(tStep step, tCommands how, tControlList& list, tStatus2& status) const
{
    using controls::primitive::beginBatch, controls::primitive::endBatch;
    if (status.isError()) return;
    const tControlRow begin{batch, beginBatch, how.inBatch}, end{batch, endBatch, how.inBatch};
    if (step == tStep::commit)
        addOperations(
            list,
            {begin, {misc, step}, {link(), step, how.withLink}, {processor, step}, {fifo, step, how.withFIFO}, end},
            status);
    // The FIFO has no uncommit: its settings stay until the next commit replaces them.
    else if (step == tStep::uncommit)
        addOperations(list, {begin, {processor, step}, {link(), step, how.withLink}, {misc, step}, end}, status);
    else
        addOperation(list, fifo, outerStepOf(step), status);
}

}
