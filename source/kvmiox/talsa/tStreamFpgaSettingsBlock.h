// A chassis with two backplane segments has a stream for each, and merges them into one. This tells it which of them a
// transfer uses, and how many units to take from each in turn. On other chassis it does nothing.
#pragma once

#include "kvmior/records/transferRecords.h"
#include "kvmiox/controlLists.h"

namespace nKVMRX100
{
struct tBackplaneCaps;
}

namespace nKVMEX100
{

struct tExpertContext;

// Those slots of the mask that lie in the segment, as a mask that begins with the segment's first slot.
uint32_t slotsInSegment(uint32_t slotMask, uint32_t segment, const nKVMRX100::tBackplaneCaps&);

class tStreamFpgaSettingsBlock
{
public:
    void initialize(const tExpertContext&, bool isInput, tStatus2&);
    // Fills the record and hands it to the task. `bytesBySegment` is what a scan takes from each segment, in units of
    // one size.
    void configure(uint16_t slotMask, uint32_t unitBytes, std::array<uint32_t, 2> bytesBySegment, tStatus2&);
    // Withdraws the record.
    void release(tStatus2&);

    // There is no ID on a chassis with one segment.
    uint32_t getSettingsID() const { return _record.getSettingsID(); }
    // Adds the command for the merger. For start and stop that is prepareStart and finishStop, because it only passes
    // on what others send.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    const nKVMRX100::tBackplaneCaps* _backplane = nullptr;
    tSettingsManager<nKVMRX100::tStreamFpgaSettings> _record;
};

}
