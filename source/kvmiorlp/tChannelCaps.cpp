/*
 * Finds a channel's record by name. Each public function picks one list of the product and passes
 * it to a shared linear search, whose answer points into that list; only the general analog input
 * lookup goes on to a second list.
 */
#include "kvmiorlp/tChannelCaps.h"

namespace nKVMRX100
{
namespace
{

const tChannelCaps* findIn(tChannelList channels, tWideView name, const tStatus2& status)
{
    // The status is only read here, so a name whose allocation failed looks to the caller like an
    // unknown channel.
    if (status.isError() || name.allocationFailed()) return nullptr;
    for (const tChannelCaps& channel : channels)
        if (name == channel.name) return &channel;
    return nullptr;
}

}

const tChannelCaps* findAIChannelCaps(const tChannelCapsBlock& block, tWideView name, const tStatus2& status)
{
    const tChannelCaps* physical = findIn(block.analogInput, name, status);
    // A name that stood in both lists would give the record from `analogInput`.
    return physical ? physical : findAIChannelCapsInSecondList(block, name, status);
}

const tChannelCaps* findAIChannelCapsInSecondList(const tChannelCapsBlock& block, tWideView name,
                                                  const tStatus2& status)
{
    return findIn(block.internalInput, name, status);
}

const tChannelCaps* findAOChannelCaps(const tChannelCapsBlock& block, tWideView name, const tStatus2& status)
{
    return findIn(block.analogOutput, name, status);
}

const tChannelCaps* findOtherChannelCaps(const tChannelCapsBlock& block, tWideView name, const tStatus2& status)
{
    return findIn(block.digital, name, status);
}

const tChannelCaps* findCIChannelCaps(const tChannelCapsBlock& block, tWideView name, const tStatus2& status)
{
    return findIn(block.counter, name, status);
}

}
