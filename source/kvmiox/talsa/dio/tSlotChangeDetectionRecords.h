// The records of a task that takes its samples when lines change. Each slot watches its own lines for edges, and one
// more record makes a single event of them all.
#pragma once

#include "kvmior/records/digitalLineRecords.h"
#include "kvmiox/cdio/changeDetectionLines.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

class tSlotChangeDetectionRecords
{
public:
    // Where the stream builders that have such records differ: how samples are read, and which places their errors
    // tell.
    struct tUse
    {
        bool programmedIO;
        const char* sourceFile;
        uint32_t edgesWithoutSlotLine;
        uint32_t inputsWithoutSlotLine;
    };

    void initialize(const tCDIOParts&, const tUse&, tStatus2&);
    // Hands the records over, and tells the device node which primitive makes the event. The segment is the one that
    // takes the samples.
    void commit(tEdgeMasks, uint32_t segment, tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

    tSettingsManager<nKVMRX100::tKMODMultiCartridgeChangeDetectionSettings> event;

private:
    struct tSlot : tPlatformAllocated
    {
        tSettingsManager<nKVMRX100::tTMX5ChangeDetectionSettings> edges;
        // Makes inputs of the watched lines that aren't in the task.
        tSettingsManager<nKVMRX100::tKMODChassisImmedDigSettings> outsideLines;
    };

    // The records of a slot, which are made when they are first needed. Null after an error.
    tSlot* slotAt(uint32_t index, uint32_t refusalLine, tStatus2&);

    tCDIOParts _parts;
    const tUse* _use = nullptr;
    tVector<std::unique_ptr<tSlot>> _slots;
};

}
