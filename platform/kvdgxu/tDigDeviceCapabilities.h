// Which digital ports and lines a device has. A port is called a subdevice here; they count from 0 without gaps. The
// device's own library knows them, so it derives from this.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvdvcu/storeObjects.h"

#include <optional>

namespace nKVDGX100
{

inline constexpr uint32_t mostLinesOfPort = 32;

// What a port can do.
struct tDigSubdeviceCaps
{
    uint32_t number = 0;
    // One of portKind.
    uint32_t kind = 0;
    uint32_t lineCount = 0;
    bool canInput = false;
};

// One line, or all of a port.
struct tDigPhysicalChannel
{
    uint32_t subdevice = 0;
    uint32_t firstLine = 0;
    uint32_t lineCount = 0;
};

// The base of such a class. The device expert makes one and keeps it.
class tDigDeviceCapabilities : public tObject
{
public:
    static tClassKey<tDigDeviceCapabilities> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) = 0;

    virtual const tGUID& getDeviceGUID() const = 0;
    virtual tWideView getDeviceName() const = 0;
    // Finds a line or port. Names are the device's own, such as "port0/line3".
    virtual std::optional<tDigPhysicalChannel> findPhysicalChannelByName(tWideView) const = 0;
    virtual tWideView getLineName(uint32_t subdevice, uint32_t line) const = 0;

    std::span<const tDigSubdeviceCaps> getSubdevices() const { return _subdevices; }
    const tDigSubdeviceCaps* findSubdeviceCapsByNumber(uint32_t number) const
    {
        return number < _subdevices.size() ? &_subdevices[number] : nullptr;
    }

protected:
    tVector<tDigSubdeviceCaps> _subdevices;
};

// A full name in its two parts.
struct tQualifiedPhysicalChannel
{
    // Empty for a name without a slash.
    tWideView device;
    tWideView channel;
};

// Takes a name such as "mod1/port0/line3" apart, with or without a slash in front. The answer points into the name.
tQualifiedPhysicalChannel parseFullyQualifiedPhysicalChannel(tWideView name);

}
