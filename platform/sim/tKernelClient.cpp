/*
 * Gives out handles to objects in a simulated kernel component and carries calls to them.
 * Registering takes a hold on an object and files it under a new handle. A call looks the handle
 * up, goes through the address and copies the answer into the caller's block. Releasing erases the
 * entry and drops its hold.
 */
#include "sim/tKernelClient.h"

#include "kvdiagu/tReport.h"
#include "kvobxu/byteStreams.h"

namespace nSimulation
{
namespace
{

// Writes the status of the component into a reply. One without room for the status goes without it.
void writeStatus(int32_t code, std::span<uint8_t> reply)
{
    if (reply.size() < nKVQRPCServer100::replyStatusOffset) return;
    tStatus2 remote, writing;
    remote.set(code, tKernelComponent::name, __FILE__, __LINE__);
    nKVOBX100::tByteWriter writer(reply.subspan(nKVQRPCServer100::replyStatusOffset), std::endian::big);
    remote.writeExternal(writer, writing);
    reply[0] = code != 0 && writing.code() == 0;
}

}

int32_t tKernelClient::registerClient(std::string_view className)
{
    tStatus2 status;
    tKernelHold object = _address.take("create", className, status);
    if (!object) return status.code();
    // Handles count up from 1 and aren't used again after a release.
    _objects[++_lastHandle] = {std::move(object), tSinglePointObject::named(className)};
    return _lastHandle;
}

void tKernelClient::call(int32_t handle, nKVQRPCServer100::tCall& block, tStatus2& status)
{
    if (!_objects.contains(handle)) report(status, statuses::missingObject);
    if (status.isError()) return;
    auto& singlePoint = _objects[handle].singlePoint;
    const std::optional<tAnswer> answer =
        singlePoint ? _address.call(*singlePoint, block.procedure, block.in) : _address.send(block.procedure, block.in);
    if (!answer)
    {
        report(status, statuses::connectionLost50405);
        return;
    }
    std::copy_n(answer->bytes.begin(), std::min(answer->bytes.size(), block.out.size()), block.out.begin());
    // The component's own error travels in the block and the reply. The status gets one here only
    // for an unknown handle or a lost connection.
    block.remoteCode = answer->status;
    writeStatus(answer->status, block.reply);
}

void tKernelClient::release(int32_t handle, tStatus2& status)
{
    if (!status.isError() && _objects.erase(handle) == 0) report(status, statuses::missingObject);
}

}
