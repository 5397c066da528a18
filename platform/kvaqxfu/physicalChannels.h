// Which physical channels a task's channel stands for on each of the devices that it passes through. Experts are told
// of them when they make a channel.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

namespace nKVEXL200
{

// One device's share of a channel. It lasts only for the call of createChannel.
struct tPhysicalChannelConfiguration
{
    // The names, at least one, in the device's own terms: "_ai0" on a chassis is "ai0" on its module.
    const tVector<tCaseInsensitiveWString>& getPhysicalChannelNameVtrRef() const { return names; }
    // Whether this is the device that the user has named.
    bool isEndpoint() const { return !endpointDevice.empty(); }

    // The device that has this share.
    tGUID component{};
    tVector<tCaseInsensitiveWString> names{};
    // The name of the device, if it is the one that the user has named. Else it is empty.
    tCaseInsensitiveWString endpointDevice{};
};

// A place in the chain of a channel's devices. Each expert looks at its own share, and gives its parent the place one
// step up.
class tPhysicalChannelConfigurationItr
{
public:
    // The chain begins at the chassis, and ends with the device whose share is meant.
    explicit tPhysicalChannelConfigurationItr(std::span<const tPhysicalChannelConfiguration> chain) : _chain(chain) {}

    // The share of the device at this place.
    const tPhysicalChannelConfiguration& getPhysicalChannelConfigurationRef() const { return _chain.back(); }
    // The place one step towards the chassis. At the chassis it is the same place.
    tPhysicalChannelConfigurationItr getParentPhysicalChannelConfigurationItr() const
    {
        return tPhysicalChannelConfigurationItr(_chain.size() > 1 ? _chain.first(_chain.size() - 1) : _chain);
    }

private:
    std::span<const tPhysicalChannelConfiguration> _chain;
};

// What a channel is to be called, and on which device it is. Users and experts ask for channels with it.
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
