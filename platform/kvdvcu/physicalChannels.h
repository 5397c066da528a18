// What the store asks a device's library: which channels the device has, and through which devices a channel passes.
// The device's entry names the classes.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVDVC100
{

class tDVHConfiguration;

struct tPhysicalChannelInfo
{
    tCaseInsensitiveWString name{};
    tGUID device{};
    // The registered class of the device expert that serves the channel.
    tNarrowString expert{};
    tVector<int32_t> terminalConfigurations{};
    // Each is a prefix for the type of channel, times a million, plus a value of that type's usage attribute.
    tVector<int32_t> usageTypes{};
    // For the driver's own use, such as a ground or a cold-junction sensor.
    bool isInternal = false;

    bool isDigital = false;
    bool isPort = false;
    uint32_t port = 0;
    uint32_t line = 0;
    // The lines of a port.
    tVector<tCaseInsensitiveWString> expansionList{};
    tVector<tCaseInsensitiveWString> aliases{};

    bool allocationFailed() const
    {
        return lacksMemory(name) || lacksMemory(expert) || lacksMemory(terminalConfigurations) ||
               lacksMemory(usageTypes) || lacksMemory(expansionList) || lacksMemory(aliases);
    }
};

class iPhysicalChannelSupplier : public virtual tObject
{
public:
    static tClassKey<iPhysicalChannelSupplier> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Appends. After a failure the list keeps what it has got so far.
    virtual void getPhysicalChannels(const tGUID& device, tVector<tPhysicalChannelInfo>&, const tDVHConfiguration&,
                                     tStatus2&) = 0;
};

// One device's share of a channel.
struct tComponentInfo
{
    tGUID guid{};
    tVector<tCaseInsensitiveWString> names{};
    // Empty: the one that the device lists for the first of the names.
    tNarrowString expert{};

    bool allocationFailed() const { return lacksMemory(names) || lacksMemory(expert); }
};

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
