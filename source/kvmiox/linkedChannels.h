// How a device expert keeps its links of the task's channels. Each hangs below the link that the parent expert has made
// for the same channel; a chassis has no parent, so its links are the top ones. An expert's createChannel calls
// createParentChannel, makes its own link, and ends with keepChannel. Its disableChannel calls takeChannel.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

template <class Channel> using tLinkedChannels = tVector<std::unique_ptr<Channel>>;

// Has the parent expert make its link first. The answer is null after an error, and when there is no parent.
inline nKVEXL200::iChannelExpert* createParentChannel(nKVEXL200::iDeviceExpert* parent,
                                                      const tCaseInsensitiveWString& name,
                                                      const nKVEXL200::tPhysicalChannelConfigurationItr& place,
                                                      tStatus2& status)
{
    if (!checkAllocation(name, status) || !parent) return nullptr;
    return parent->createChannel(name, place.getParentPhysicalChannelConfigurationItr(), status);
}

// Takes the parent's link back, also when the status holds an error already.
inline void disableParentChannel(nKVEXL200::iDeviceExpert* parent, const tCaseInsensitiveWString& name,
                                 tStatus2& status)
{
    if (parent) withOwnStatus(status, [&](tStatus2& own) { parent->disableChannel(name, own); });
}

// Puts the new link into the expert's list and hangs it below its parent's. After an error, also of the steps before,
// neither of the two links is left, and the answer is null.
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

// Takes the link of that name out of the list and off its parent, and answers null when there is none. The name may be
// the link's own text, so the caller keeps the link until it needs the name no more.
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
