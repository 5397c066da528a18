/*
 * Works out which backplane segments a transfer touches and keeps an adaptor record for each of
 * them. rebuild fills the records but doesn't hand them to the task, so commit has to follow it.
 * The start and stop commands and getFirstSettingsID then go by whichever adaptors rebuild left,
 * and release withdraws and drops them.
 */
#include "kvmiox/talsa/tSegmentAdaptors.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/tStreamFpgaSettingsBlock.h"

namespace nKVMEX100
{

void tSegmentAdaptors::rebuild(const tExpertContext& context, uint32_t slotMask, const tAdaptorLink& link,
                               tStatus2& status)
{
    if (status.isError()) return;
    const nKVMRX100::tChassisCaps& backplane = context.chassisCaps();
    if (backplane.segments > std::size(_ofSegment)) report(status, statuses::internalFault);

    for (uint8_t segment = 0; segment < backplane.segments && !status.isError(); ++segment)
    {
        const uint32_t slots = slotsInSegment(slotMask, segment, backplane);
        auto& adaptor = _ofSegment[segment];
        // The record leaves the task before its settings change below. Only the object stays, and
        // with it the ID.
        if (adaptor) adaptor->uncommit(status);
        if (slots != 0 && !adaptor)
            adaptor.emplace().initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                                         backplane.dmaAdaptorSupervisor, status);
        // An error drops the adaptor too, so that commit never meets one that is half made. The
        // loop then ends, and later segments stay as they were.
        if (slots == 0 || status.isError()) adaptor.reset();
        if (!adaptor) continue;

        nKVMRX100::tKMOD_DMAAdaptorSettings& record = adaptor->settings;
        record.stream = {.slotMask = slots,
                         .reserved1 = 0,
                         .transferMode = 2,
                         .isInput = link.isInput,
                         .singlePoint = link.singlePoint};
        record.resource.assign(context.chassis, nKVMRX100::resourceNames::dmaAdaptor, segment, status);
        record.transferID = link.transferID;
        record.isController = context.numbersEngines();
        record.timingControllerID = link.timingControllerID;
        record.controllerTransferValue = link.controllerTransferValue;
    }
}

void tSegmentAdaptors::commit(tStatus2& status)
{
    for (auto& adaptor : _ofSegment)
        if (adaptor) adaptor->commit(status);
}

void tSegmentAdaptors::release(tStatus2& status)
{
    for (auto& adaptor : _ofSegment)
    {
        // Each one gets its own status, so an earlier error, or one from the first adaptor,
        // doesn't keep the next from being withdrawn.
        if (adaptor) withOwnStatus(status, [&](tStatus2& own) { adaptor->uncommit(own); });
        adaptor.reset();
    }
}

uint32_t tSegmentAdaptors::getFirstSettingsID() const
{
    for (const auto& adaptor : _ofSegment)
        if (adaptor) return adaptor->getSettingsID();
    return noRuntimePrimitiveID;
}

void tSegmentAdaptors::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    for (const auto& adaptor : _ofSegment)
        if (adaptor) addOperation(list, *adaptor, outerStepOf(step), status);
}

}
