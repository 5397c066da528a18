// What the driver client of a network chassis offers beyond that of any chassis.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVCNR100
{

struct tReservationInfo;

// The framework uses this when the user works with a chassis outside tasks.
class iEthernetKMODStateController : public virtual tObject
{
public:
    static tClassKey<iEthernetKMODStateController> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void connect(tStatus2&) = 0;
    virtual void disconnect(tStatus2&) = 0;
    // What this host brings along when it reserves the chassis.
    virtual void getReservationInfo(tReservationInfo&, tStatus2&) = 0;
    // Resets a chassis that asks for it. The option picks among the addresses of the chassis; 0 is the usual one.
    virtual void resetIfNeeded(uint32_t addressOption, tStatus2&) = 0;
    // Whether the chassis asks for a reset. The option is that of resetIfNeeded.
    virtual bool isResetNeeded(uint32_t addressOption, tStatus2&) = 0;
    // Whether the chassis serves any host without being reserved.
    virtual bool isExemptFromReservation(tStatus2&) = 0;
    // Resets the chassis, and waits for the modules to come back.
    virtual void resetDevice(tStatus2&) = 0;
};

}
