// The supervisors by which a runtime hears that its chassis was reset, or that the network has lost it.
#pragma once

#include "sim/tSimulatedPrimitive.h"

namespace nSimulation
{

// A simulated primitive that watches over one device. A runtime asks each of its guards before it hands out a
// supervisor.
class tDeviceGuard : public tSimulatedPrimitive
{
public:
    static tClassKey<tDeviceGuard> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    // Reports connectionLost50405 once the device was reset or lost.
    virtual void checkDevice(tStatus2&) const = 0;
};

}
