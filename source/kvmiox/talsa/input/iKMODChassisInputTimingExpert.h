// What the transfers ask of the timing expert of a chassis, in analog and counter input alike.
#pragma once

#include "kvaqxfu/iTimingExpert.h"

namespace nKVMEX100
{

class iKMODChassisInputTimingExpert : public virtual nKVEXL200::iTimingExpert
{
public:
    static inline tClassKey<iKMODChassisInputTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    virtual uint64_t getInputBlockSize(tStatus2&) = 0;
    // Continuous or single point.
    virtual bool isEndless(tStatus2&) = 0;
    // The engine that was asked for. While the choice is left to the driver, no valid index.
    virtual uint32_t getTimingEngineIndex(tStatus2&) = 0;
    // The backplane segment whose engine times the task.
    virtual uint8_t getSegmentIndex() const = 0;
    // "None" under an error.
    virtual int32_t getReferenceTriggerType(tStatus2&) = 0;
};

}
