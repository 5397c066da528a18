/*
 * Owns the channels of a digital task and passes requests on to them in the order in which they
 * were added. The channels compile first, then the line tree lays out the stream; the stream IDs
 * come after that, since the channels read the ports' byte offsets on getting them.
 */
#include "kvdgxu/tDigChannelExpert.h"

namespace nKVDGX100
{

tChannelGroup::tChannelGroup() = default;
tChannelGroup::~tChannelGroup() = default;

void tChannelGroup::initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    if (!status.isError()) _parts = &parts;
}

void tChannelGroup::compile(tStatus2& status)
{
    for (const auto& channel : _channels) channel->compile(status);
    if (!status.isError()) _parts->lineTree->layOutStream();
}

void tChannelGroup::setCoercedAndMarkVerified(tStatus2& status)
{
    for (const auto& channel : _channels) channel->setCoercedAndMarkVerified(status);
}

void tChannelGroup::add(std::unique_ptr<tDigChannelExpert> channel, tStatus2& status)
{
    if (!status.isError() && !_channels.tryAppend(std::move(channel))) report(status, statuses::outOfMemory);
}

void tChannelGroup::remove(tWideView name)
{
    auto* found = std::ranges::find_if(_channels, [&](const auto& channel) { return channel->getName() == name; });
    // Erasing destroys the channel, which takes its lines out of the line tree. An unknown name
    // changes nothing.
    if (found != _channels.end()) _channels.erase(found);
}

tDigChannelType tChannelGroup::getDirection() const
{
    // The first channel speaks for all, and an empty group counts as input.
    return _channels.empty() ? tDigChannelType::input : _channels.front()->getChannelType();
}

void tChannelGroup::setInputStreamID(uint32_t id, tStatus2& status)
{
    for (const auto& channel : _channels) channel->setInputPrimitiveID(id, status);
}

void tChannelGroup::setOutputStreamID(uint32_t id, tStatus2& status)
{
    for (const auto& channel : _channels) channel->setOutputPrimitiveID(id, status);
}

}
