// A stream reaches the slots of a backplane segment through an adaptor. A buffered transfer has one for each segment
// that it uses.
#pragma once

#include "kvmior/records/tSettingsManager.h"
#include "kvmior/records/transferRecords.h"
#include "kvmiox/controlLists.h"

#include <optional>

namespace nKVMEX100
{

struct tExpertContext;

// What all adaptors of a transfer are told, so that they work for the same stream.
struct tAdaptorLink
{
    bool isInput = false;
    bool singlePoint = false;
    uint32_t transferID = noRuntimePrimitiveID;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    uint32_t controllerTransferValue = specialValue::none;
};

class tSegmentAdaptors
{
public:
    // Makes an adaptor for each segment that has one of these slots, and has those of the last compile leave the task.
    // One that is needed again keeps its ID. Bit 0 of the mask is the first physical slot.
    void rebuild(const tExpertContext&, uint32_t slotMask, const tAdaptorLink&, tStatus2&);
    void commit(tStatus2&);
    // Also under an error.
    void release(tStatus2&);

    // The primitive of the first adaptor, or noRuntimePrimitiveID if there is none.
    uint32_t getFirstSettingsID() const;
    // Adds a command for each adaptor. For start and stop those are prepareStart and finishStop, because an adaptor
    // only passes on what others send.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    std::optional<tSettingsManager<nKVMRX100::tKMOD_DMAAdaptorSettings>> _ofSegment[2];
};

}
