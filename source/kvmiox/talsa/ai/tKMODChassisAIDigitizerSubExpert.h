// Keeps the analog-input channels of a task on one chassis, in the order of the scan, and works out that scan's layout.
#pragma once

#include "kvmiox/talsa/ai/tKMODChassisAIChannelExpert.h"
#include "kvmiox/talsa/chassisChannels.h"

namespace nKVMEX100
{

class tKMODChassisAIDigitizerSubExpert
{
public:
    struct tScanSize
    {
        uint32_t bytes = 0;
        uint32_t widestSample = 0;
    };

    explicit tKMODChassisAIDigitizerSubExpert(const tExpertContext& context) : _context(context) {}

    tKMODChassisAIChannelExpert* createChannelExpert(const tCaseInsensitiveWString& name,
                                                     const nKVEXL200::tPhysicalChannelConfiguration&,
                                                     nKVEXL200::iChannelExpert* parent, tStatus2&);
    // Only one that a module has made for its auto-zero.
    void moveGroundReferenceChannelFirst(tStatus2&);

    tAITransferWishes mergeTransferAttributes(tStatus2&);
    // Gives each channel its width. A buffered scan carries a sample of 8 bytes as two of 4.
    tScanSize computeScanSize(bool buffered, int32_t mechanism, tStatus2&);
    // Both 0 on a chassis with one segment.
    std::array<uint32_t, 2> computeSegmentScanSizes(uint32_t sampleBytes, tStatus2&) const;
    void layOutScan(const tAITransferValues&, uint32_t dataID, tStatus2&);

    // All are made here.
    static tKMODChassisAIChannelExpert& asAIChannel(const std::unique_ptr<tChannelExpert>& channel)
    {
        return static_cast<tKMODChassisAIChannelExpert&>(*channel);
    }

    tChassisChannels channels;

private:
    const tExpertContext& _context;
};

}
