// Works out the scan of the analog-input channels that a task has on one chassis.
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

    tKMODChassisAIDigitizerSubExpert(const tExpertContext& context, tChassisChannels& channels)
        : _context(context), _channels(channels)
    {}

    // Only one that a module has made for its auto-zero.
    void moveGroundReferenceChannelFirst(tStatus2&);

    tAITransferWishes mergeTransferAttributes(tStatus2&);
    // Gives each channel its width. A buffered scan carries a sample of 8 bytes as two of 4.
    tScanSize computeScanSize(bool buffered, int32_t mechanism, tStatus2&);
    // Both 0 on a chassis with one segment.
    std::array<uint32_t, 2> computeSegmentScanSizes(uint32_t sampleBytes, tStatus2&) const;
    void layOutScan(const tAITransferWishes&, uint32_t dataID, tStatus2&);

    static tKMODChassisAIChannelExpert& asAIChannel(const std::unique_ptr<tChassisChannelExpert>& channel)
    {
        return static_cast<tKMODChassisAIChannelExpert&>(*channel);
    }

private:
    const tExpertContext& _context;
    tChassisChannels& _channels; // in the order of the scan
};

}
