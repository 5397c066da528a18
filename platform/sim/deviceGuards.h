// The supervisors by which a runtime hears that its chassis was reset, or that the network has lost it.
#pragma once

#include "sim/tSimulatedPrimitive.h"

namespace nSimulation
{

class tDeviceGuard : public tSimulatedPrimitive
{
public:
    static tClassKey<tDeviceGuard> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    // connectionLost50405 from then on.
    virtual void checkDevice(tStatus2&) const = 0;
};

}
