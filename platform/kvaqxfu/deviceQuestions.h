// What the framework asks a device's driver client about the device itself, without a task.
#pragma once

#include "kvaqxfu/tValue.h"
#include "kvobxu/tClass.h"

#include <limits>

namespace nKVTDM100
{

class iDeviceAttributes : public virtual tObject
{
public:
    static tClassKey<iDeviceAttributes> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Only the attributes of a channel look at its name.
    virtual void getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver&, tStatus2&) = 0;
};

struct tTempSensor
{
    uint32_t kind = 0;
    // From 1.
    uint32_t index = 0;
    // NaN where the device tells none.
    double firstLimit = std::numeric_limits<double>::quiet_NaN();
    double secondLimit = std::numeric_limits<double>::quiet_NaN();
};

class iDeviceTempSensor : public virtual tObject
{
public:
    static tClassKey<iDeviceTempSensor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Null for an interface that isn't offered.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
    virtual void getSensors(tVector<tTempSensor>&, tStatus2&) = 0;
    // Degrees Celsius, in the order of the sensors.
    virtual void readTemperatures(tVector<double>&, tStatus2&) = 0;
};

}
