// What the driver client of a network chassis offers beyond that of any chassis.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVCNR100
{

struct tReservationInfo;

class iEthernetKMODStateController : public virtual tObject
{
public:
    static tClassKey<iEthernetKMODStateController> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void connect(tStatus2&) = 0;
    virtual void disconnect(tStatus2&) = 0;
    virtual void getReservationInfo(tReservationInfo&, tStatus2&) = 0;
    // The option picks among the addresses of the chassis; 0 is the usual one.
    virtual void resetIfNeeded(uint32_t addressOption, tStatus2&) = 0;
    virtual bool isResetNeeded(uint32_t addressOption, tStatus2&) = 0;
    virtual bool isExemptFromReservation(tStatus2&) = 0;
    // Waits for the modules to come back.
    virtual void resetDevice(tStatus2&) = 0;
};

}
