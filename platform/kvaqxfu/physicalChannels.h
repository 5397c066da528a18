// Which physical channels a task's channel stands for on each of the devices that it passes through.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

namespace nKVEXL200
{

// One device's share of a channel. It lasts only for the call of createChannel.
struct tPhysicalChannelConfiguration
{
    // At least one, in the device's own terms: "_ai0" on a chassis, "ai0" on its module.
    const tVector<tCaseInsensitiveWString>& getPhysicalChannelNameVtrRef() const { return names; }
    // Whether this is the device that the user has named.
    bool isEndpoint() const { return !endpointDevice.empty(); }

    tGUID component{};
    tVector<tCaseInsensitiveWString> names{};
    tCaseInsensitiveWString endpointDevice{};
};

// A place in the chain of a channel's devices.
class tPhysicalChannelConfigurationItr
{
public:
    // From the chassis down to the device that is meant.
    explicit tPhysicalChannelConfigurationItr(std::span<const tPhysicalChannelConfiguration> chain) : _chain(chain) {}

    const tPhysicalChannelConfiguration& getPhysicalChannelConfigurationRef() const { return _chain.back(); }
    // One step towards the chassis, and no further than that.
    tPhysicalChannelConfigurationItr getParentPhysicalChannelConfigurationItr() const
    {
        return tPhysicalChannelConfigurationItr(_chain.size() > 1 ? _chain.first(_chain.size() - 1) : _chain);
    }

private:
    std::span<const tPhysicalChannelConfiguration> _chain;
};

// A channel that an expert wants beside its own, such as one that measures the ground. The user doesn't read it.
struct tLocalChannelSpecification
{
    tCaseInsensitiveWString name{};
    tCaseInsensitiveWString endpointDevice{};
    tVector<tCaseInsensitiveWString> physicalChannelNames{};
    tCaseInsensitiveWString scaleName{};

    bool allocationFailed() const
    {
        return lacksMemory(name) || lacksMemory(endpointDevice) || lacksMemory(physicalChannelNames) ||
               lacksMemory(scaleName);
    }
};

}
