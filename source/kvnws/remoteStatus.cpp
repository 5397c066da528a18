#include "kvnws/remoteStatus.h"

#include "kvdiagu/tReport.h"
#include "kvobxu/byteStreams.h"

#include <array>

namespace nKVNWS100
{

using namespace nKVQRPCServer100;

namespace
{

constexpr char sourceFile[] = "tstatus2networkproxy";
constexpr char proxyComponent[] = KV_COMPONENT " proxy";
// Users see these two with an error that was raised on the other side, in case its own place couldn't be read.
constexpr char proxyPath[] =
    "This is NOT an error in " KV_COMPONENT ". See kvnws/tStatus2KernelProxyWrapper for information";

using tReply = std::array<uint8_t, byteCount::remoteReply>;

// Merges the status of the other side into the caller's. It is in the reply if the other side wrote one; its bare code
// comes in any case.
void takeRemoteStatus(const tCall& call, tStatus2& status)
{
    tStatus2 reading;
    if (!status.isError() && call.reply[0] != 0)
    {
        nKVOBX100::tByteReader reader(call.reply.subspan(replyStatusOffset), std::endian::big);
        tStatus2 remote;
        remote.readExternal(reader, reading);
        status.merge(remote);
    }
    // The bare code is reported also after a status was read: if that was damaged, it mustn't hide the failure. When it
    // was whole, the status has its error already and doesn't take this one.
    report(status, call.remoteCode, proxyPath, 363, proxyComponent);
    status.merge(reading);
}

}

void invokeRemoteWithStatus(iRPCClient& client, uint32_t procedure, std::span<const uint8_t> in, std::span<uint8_t> out,
                            tStatus2& status)
{
    if (status.isError()) return;
    tReply reply{};
    tCall call{procedure, in, out, reply};
    client.invoke(call, status);
    takeRemoteStatus(call, status);
}

tStatus2NetworkProxy::tStatus2NetworkProxy(tNarrowView host, std::string_view className, tStatus2& status)
    : _client(tRPCClientFactory::createRPCClient(host, status))
{
    if (status.isError()) return;
    const int32_t result = _client->registerClient(className);
    if (result < 0)
        report(status, result, sourceFile, 155);
    else
        _handle = result;
}

tStatus2NetworkProxy::~tStatus2NetworkProxy()
{
    tStatus2 dropped;
    if (_handle != 0) _client->release(_handle, dropped);
}

void tStatus2NetworkProxy::invoke(uint32_t procedure, std::span<const uint8_t> in, tStatus2& status)
{
    if (!_client) report(status, statuses::missingObject);
    if (status.isError()) return;
    tReply reply{};
    tCall call{procedure, in, {}, reply};
    _client->call(_handle, call, status);
    if (call.remoteCode != 0) takeRemoteStatus(call, status);
}

}
