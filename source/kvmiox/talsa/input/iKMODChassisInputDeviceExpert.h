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

    // The slots that have channels in the task.
    virtual uint16_t getSlotMask(tStatus2&) = 0;
};

}
