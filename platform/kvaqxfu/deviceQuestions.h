// What the framework asks a device's driver client about the device itself, without a task. Clients offer these by
// getInterface.
#pragma once

#include "kvaqxfu/tValue.h"
#include "kvobxu/tClass.h"

#include <limits>

namespace nKVTDM100
{

// Answers the attributes whose names begin with "device", and others that need no task.
class iDeviceAttributes : public virtual tObject
{
public:
    static tClassKey<iDeviceAttributes> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The receiver gets the value. Only the attributes of a channel look at its name.
    virtual void getAttribute(uint32_t id, tWideView channel, nKVVLU100::iValueReceiver&, tStatus2&) = 0;
};

// A temperature sensor of the device.
struct tTempSensor
{
    uint32_t kind = 0;
    // The number of the sensor, from 1.
    uint32_t index = 0;
    // A limit that the device may tell for the sensor. NaN where it tells none.
    double firstLimit = std::numeric_limits<double>::quiet_NaN();
    // Another limit that the device may tell for the sensor. NaN where it tells none.
    double secondLimit = std::numeric_limits<double>::quiet_NaN();
};

// Tells which sensors a device has, and what they show.
class iDeviceTempSensor : public virtual tObject
{
public:
    static tClassKey<iDeviceTempSensor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Null for an interface that isn't offered.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
    virtual void getSensors(tVector<tTempSensor>&, tStatus2&) = 0;
    // Reads degrees Celsius, in the order of the sensors.
    virtual void readTemperatures(tVector<double>&, tStatus2&) = 0;
};

}
