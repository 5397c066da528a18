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

    // Puts the ground reference first that a module has added for its auto-zeroing. One that the user has asked for
    // stays where it is.
    void moveGroundReferenceChannelFirst(tStatus2&);

    // Answers what the channels ask of their transfer, on which they have to agree.
    tAITransferWishes mergeTransferAttributes(tStatus2&);
    // Gives each channel its width, and answers what that makes for a scan. A buffered scan carries a sample of 8 bytes
    // as two of 4.
    tScanSize computeScanSize(bool buffered, int32_t mechanism, tStatus2&);
    // Answers the bytes that a scan takes from each segment. They are both 0 on a chassis with a single one.
    std::array<uint32_t, 2> computeSegmentScanSizes(uint32_t sampleBytes, tStatus2&) const;
    // Tells each channel what the transfer has settled on, and where in the stream its samples are.
    void layOutScan(const tAITransferWishes&, uint32_t dataID, tStatus2&);

    static tKMODChassisAIChannelExpert& asAIChannel(const std::unique_ptr<tChassisChannelExpert>& channel)
    {
        return static_cast<tKMODChassisAIChannelExpert&>(*channel);
    }

private:
    const tExpertContext& _context;
    // The channels in the order of the scan.
    tChassisChannels& _channels;
};

}
