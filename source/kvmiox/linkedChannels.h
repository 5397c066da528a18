// How a device expert keeps its channels, each of which hangs below one that its parent, if it has one, has made under
// the same name.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

template <class Channel> using tLinkedChannels = tVector<std::unique_ptr<Channel>>;

// The first step of making a channel. Null after an error, and without a parent.
inline nKVEXL200::iChannelExpert* createParentChannel(nKVEXL200::iDeviceExpert* parent,
                                                      const tCaseInsensitiveWString& name,
                                                      const nKVEXL200::tPhysicalChannelConfigurationItr& place,
                                                      tStatus2& status)
{
    if (!checkAllocation(name, status) || !parent) return nullptr;
    return parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status);
}

// Also under an error.
inline void disableParentChannel(nKVEXL200::iDeviceExpert* parent, const tCaseInsensitiveWString& name,
                                 tStatus2& status)
{
    if (parent) withOwnStatus(status, [&](tStatus2& own) { parent->disableChannel(name, own); });
}

// The last step of making a channel. After an error neither it nor the parent's is left, and the answer is null.
template <class Channel>
Channel* keepChannel(tLinkedChannels<Channel>& channels, std::unique_ptr<Channel> channel,
                     nKVEXL200::iDeviceExpert* parent, const tCaseInsensitiveWString& name, tStatus2& status,
                     const char* path = __builtin_FILE())
{
    if (!status.isError() && !channels.tryAppend(std::move(channel))) report(status, statuses::outOfMemory, path);
    if (status.isError())
    {
        channel = nullptr;
        disableParentChannel(parent, name, status);
        return nullptr;
    }
    Channel* kept = channels.back().get();
    if (kept->getParent()) kept->getParent()->setChildChannelExpert(kept);
    return kept;
}

// Null when there is none. The name may be the channel's own, so the caller decides when the channel goes.
template <class Channel>
std::unique_ptr<Channel> takeChannel(tLinkedChannels<Channel>& channels, const tCaseInsensitiveWString& name)
{
    const auto found = std::ranges::find(channels, name, &Channel::getName);
    if (found == channels.end()) return nullptr;
    std::unique_ptr<Channel> channel = std::move(*found);
    channels.erase(found);
    if (channel->getParent()) channel->getParent()->setChildChannelExpert(nullptr);
    return channel;
}

}
