// What the store asks a device's library: which channels the device has, and through which devices a channel passes.
// The device's entry names the classes.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVDVC100
{

class tDVHConfiguration;

// What the store keeps of a channel.
struct tPhysicalChannelInfo
{
    tCaseInsensitiveWString name{};
    tGUID device{};
    // The registered class of the device expert that serves the channel.
    tNarrowString expert{};
    tVector<int32_t> terminalConfigurations{};
    // Each is a prefix for the type of channel, times a million, plus a value of that type's usage attribute.
    tVector<int32_t> usageTypes{};
    // Whether the channel is for the driver's own use, such as a ground or a cold-junction sensor.
    bool isInternal = false;

    bool isDigital = false;
    bool isPort = false;
    // The port and the line are only those of a digital channel.
    uint32_t port = 0;
    uint32_t line = 0;
    // The lines, if this is a port.
    tVector<tCaseInsensitiveWString> expansionList{};
    tVector<tCaseInsensitiveWString> aliases{};

    bool allocationFailed() const
    {
        return lacksMemory(name) || lacksMemory(expert) || lacksMemory(terminalConfigurations) ||
               lacksMemory(usageTypes) || lacksMemory(expansionList) || lacksMemory(aliases);
    }
};

// Lists the channels of a device.
class iPhysicalChannelSupplier : public virtual tObject
{
public:
    static tClassKey<iPhysicalChannelSupplier> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Appends the channels. After a failure the list keeps what it has got so far.
    virtual void getPhysicalChannels(const tGUID& device, tVector<tPhysicalChannelInfo>&, const tDVHConfiguration&,
                                     tStatus2&) = 0;
};

// One device's share of a channel.
struct tComponentInfo
{
    tGUID guid{};
    // What the channel is called on this device. A channel of several lines has several names.
    tVector<tCaseInsensitiveWString> names{};
    // The class of the device's expert. Empty for the one that the device lists for the first of the names.
    tNarrowString expert{};

    bool allocationFailed() const { return lacksMemory(names) || lacksMemory(expert); }
};

// Finds out through which other devices a channel passes.
class iParentPhysicalChannelMapper : public virtual tObject
{
public:
    static tClassKey<iParentPhysicalChannelMapper> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Appends the whole chain: the chassis, the child itself, and the accessories on it.
    virtual void mapToParentComponents(const tDVHConfiguration&, const tComponentInfo& child,
                                       tVector<tComponentInfo>& parents, tStatus2&) = 0;
};

}
