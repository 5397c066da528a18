// Calls to objects that live in the kernel component, on this computer or on another host.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/memory.h"
#include "os/tBasicString.h"

#include <span>
#include <string_view>

namespace nKVQRPCServer100
{

// A reply starts with a byte that is not 0 when the other side wrote its status. That follows from this place on,
// big-endian.
inline constexpr size_t replyStatusOffset = 4;

// One call: which procedure, what goes in, and where the answers go.
struct tCall
{
    uint32_t procedure = 0;
    std::span<const uint8_t> in{};
    // Gets the result.
    std::span<uint8_t> out{};
    // Gets the status of the other side.
    std::span<uint8_t> reply{};
    // The code of the other side's status, whether or not the reply had room for it.
    int32_t remoteCode = 0;
};

// A connection to a kernel component. The status of these operations tells only whether the other side was reached.
class iRPCClient : public tPlatformAllocated
{
public:
    virtual ~iRPCClient() = default;

    // Makes an object of that class on the other side. Answers its handle, or a negative code.
    virtual int32_t registerClient(std::string_view className) = 0;
    // Calls an object by its handle.
    virtual void call(int32_t handle, tCall&, tStatus2&) = 0;
    // Destroys an object.
    virtual void release(int32_t handle, tStatus2&) = 0;

    // Calls the only object of a client that stands for one, as those of iLib::createObject do.
    virtual void invoke(tCall&, tStatus2&) = 0;
};

// Makes connections.
struct tRPCClientFactory
{
    // Connects to the kernel component of a host. One that can't be reached gives connectionLost50405.
    static std::unique_ptr<iRPCClient> createRPCClient(tNarrowView host, tStatus2&);
};

}
