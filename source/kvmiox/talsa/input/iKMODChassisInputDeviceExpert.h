// What the transfers ask of the device expert of a chassis, in analog and counter input alike.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"

namespace nKVMEX100
{

class iKMODChassisInputDeviceExpert : public virtual nKVEXL200::iDeviceExpert
{
public:
    static inline tClassKey<iKMODChassisInputDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iDeviceExpert>(this, key); }

    // Has a bit for each slot with channels in the task, the first slot being bit 0.
    virtual uint16_t getSlotMask(tStatus2&) = 0;
};

}
