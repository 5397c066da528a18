// Calls to objects in the kernel component or on another host. The status comes back within the reply, and joins the
// caller's with the other side's component, place and description.
#pragma once

#include "kvfwku/iRPCClient.h"

namespace nKVNWS100
{

// Makes one call of the object that the client stands for, such as a device in the kernel.
void invokeRemoteWithStatus(nKVQRPCServer100::iRPCClient&, uint32_t procedure, std::span<const uint8_t> in,
                            std::span<uint8_t> out, tStatus2&);

// Stands for an object of a class on another host. The object is made there with the proxy, and released with it.
class tStatus2NetworkProxy
{
public:
    tStatus2NetworkProxy(tNarrowView host, std::string_view className, tStatus2&);
    ~tStatus2NetworkProxy();

    void invoke(uint32_t procedure, std::span<const uint8_t> in, tStatus2&);

private:
    std::unique_ptr<nKVQRPCServer100::iRPCClient> _client;
    int32_t _handle = 0;
};

}
