/*
 * Gives the output lines of a task their first values, with one of two records: a dynamic one for
 * streamed outputs and a static one for the others. configure fills and commits the record that
 * the plan asks for and withdraws the other, while withdraw takes back both. The lines are
 * gathered from the records of the ports, so these have to be compiled before configure runs. At
 * the commit step, addControlOperations reads from the dynamic record whether to prime directly or
 * through the modules.
 */
#include "kvmiox/talsa/dio/tVardoChassisDOPrimingSubExpert.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/cdio/correlatedParts.h"
#include "numbers/attributes.h"

using namespace nKVMRX100;
using namespace controls::supervisor;
using nKVDGX100::tNesting;

namespace nKVMEX100
{
namespace
{

const tRegistration<tVardoChassisDOPrimingSubExpert> registration{"nKVMEX100::tVardoChassisDOPrimingSubExpert"};

}

void tVardoChassisDOPrimingSubExpert::initialize(const tCDIOParts& parts, const tModuleExperts& modules,
                                                 tStatus2& status)
{
    if (status.isError()) return;
    // Only pointers are kept, so the parts and the list of modules have to outlive this object.
    _parts = &parts;
    _modules = &modules;
    const auto bind = [&](tSettingsManager<tRecord>& manager, const char* supervisor, std::string_view resource) {
        manager.initialize(*parts.task, nKVRTL100::tEnvironmentID::kernelMode(), supervisor, status);
        manager.settings.priming.resource.assign(parts.context().chassis, resource, 0, status);
    };
    bind(_dynamic, "nKVMRX100::tVardoChassisDOPrimingSupervisor", resourceNames::doPriming);
    bind(_static, "nKVMRX100::tVardoChassisStaticDOPrimingSupervisor", resourceNames::staticDOPriming);
}

void tVardoChassisDOPrimingSubExpert::configure(const tPrimingPlan& plan, tStatus2& status)
{
    if (status.isError()) return;
    _parts->collector->registerProvider(*this, tNesting::outer, tNesting::inner, status);
    (plan.isDynamic ? _static : _dynamic).uncommit(status);
    // The other record has just been withdrawn, so a task that changes between streamed and static
    // output doesn't keep both.
    tSettingsManager<tRecord>& manager = plan.isDynamic ? _dynamic : _static;
    tRecord& record = manager.settings;
    record.priming.dynamic = plan.isDynamic;
    record.priming.mode = _parts->node->serial ? tRecord::serialPorts : tRecord::parallelPorts;
    listLines(record.priming, status);
    if (plan.isDynamic)
    {
        // primeThroughModules takes the adaptor from this record, so the ID has to be current
        // before the commit list is built.
        record.adaptorID = plan.adaptorID;
        record.timingControllerID = plan.timingControllerID;
        record.priming.direct = plan.isDirect;
    }
    manager.commit(status);
}

void tVardoChassisDOPrimingSubExpert::withdraw(tStatus2& status)
{
    _dynamic.uncommit(status);
    _static.uncommit(status);
}

// The driver pairs the sets of lines with the bits of the mask, from the lowest on.
void tVardoChassisDOPrimingSubExpert::listLines(tRecord::tPrimingRecord& priming, tStatus2& status) const
{
    // There is one place for each bit of the slot mask. The check below lets in slots under
    // slotPositions, which therefore must not exceed 32.
    std::array<uint32_t, 32> linesOfSlots{};
    for (const auto& port : _parts->lineTree->subdevices())
    {
        const auto* record = castTo<tKMODChassisImmedDigSettings>(port->immediateSettings.get(), status);
        if (!record) continue;
        // Several ports can hold lines of the same slot, so their masks are joined and not
        // replaced.
        for (const auto& [slot, lines] : record->linesBySlot)
            if (slot < _parts->context().chassisCaps().slotPositions) linesOfSlots[slot] |= lines;
    }

    priming.slotMask = 0;
    priming.slotLines.clear();
    for (uint32_t slot = 0; slot < linesOfSlots.size(); ++slot)
    {
        if (linesOfSlots[slot] == 0) continue;
        priming.slotMask |= 1u << slot;
        priming.slotLines.append(linesOfSlots[slot]);
    }
    checkAllocation(priming.slotLines, status);
}

// All this happens at commit, before the engine can tick. Only serial modules get their first values later, by a
// command that the device expert adds to the start list.
void tVardoChassisDOPrimingSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (step != tStep::commit) return;
    addOperation(list, _static, controls::primitive::primeOutputs, status);
    if (!_dynamic.isAdded()) return;
    if (_dynamic.settings.priming.direct)
        addOperation(list, _dynamic, controls::primitive::primeOutputsDirectly, status);
    else if (_dynamic.settings.priming.mode != tRecord::serialPorts)
        primeThroughModules(list, status);
}

// The whole way to the lines is brought up for one sample, and taken down again.
void tVardoChassisDOPrimingSubExpert::primeThroughModules(tControlList& list, tStatus2& status) const
{
    const auto toFIFOs = [&](std::initializer_list<uint32_t> codes) {
        for (nKVEXL200::iDeviceExpert* module : *_modules)
        {
            const auto slot = valueOfAttribute<uint32_t>(*module, attributes::slotNumber, status);
            const auto fifo = valueOfAttribute<uint32_t>(*module, attributes::dioFifoSettingsID, status);
            // Leaves out modules in slots where the task has no channels. A slotMask of 0x12 lets
            // slots 1 and 4 through.
            if ((_parts->capabilities->slotMask >> slot % 32 & 1) == 0) continue;
            for (const uint32_t code : codes) list.add({fifo, code}, status);
        }
    };
    const auto toPorts = [&](uint32_t code) {
        for (const auto& port : _parts->lineTree->subdevices()) list.add({port->immediateID, code}, status);
    };
    const uint32_t adaptor = _dynamic.settings.adaptorID;

    // FIFOs, ports and adaptor are all set up before the priming command, which needs the whole
    // way to be there.
    toFIFOs({commit, prepareStart});
    toPorts(commit);
    for (const uint32_t code : {commit, prepareStart}) list.add({adaptor, code}, status);
    addOperation(list, _dynamic, controls::primitive::primeOutputs, status);
    // The ports are released first, then the adaptor is stopped and released, and the FIFOs stop
    // last.
    toPorts(uncommit);
    for (const uint32_t code : {finishStop, uncommit}) list.add({adaptor, code}, status);
    toFIFOs({finishStop});
}

}
