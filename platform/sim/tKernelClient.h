// The RPC client that the platform hands out: it reaches a simulated kernel component within this process.
#pragma once

#include "kvfwku/iRPCClient.h"
#include "sim/tKernelComponent.h"

namespace nSimulation
{

// A connection to a component, or a client of a single object in it.
class tKernelClient final : public nKVQRPCServer100::iRPCClient
{
public:
    // The hold is that of the connection, or of the loaded component. It lasts as long as the client.
    tKernelClient(tKernelAddress address, tKernelHold hold) : _address(std::move(address)), _hold(std::move(hold)) {}

    int32_t registerClient(std::string_view className) override;
    void call(int32_t handle, nKVQRPCServer100::tCall&, tStatus2&) override;
    void release(int32_t handle, tStatus2&) override;
    void invoke(nKVQRPCServer100::tCall& block, tStatus2& status) override { call(_lastHandle, block, status); }

private:
    struct tObject
    {
        tKernelHold hold;
        // What a call of the object does. Any other object takes a call for a message to the dispatcher.
        std::optional<tSinglePointObject> singlePoint;
    };

    tKernelAddress _address;
    tKernelHold _hold;
    std::map<int32_t, tObject> _objects;
    int32_t _lastHandle = 0;
};

}
