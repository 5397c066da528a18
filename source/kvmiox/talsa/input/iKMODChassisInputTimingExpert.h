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

    // How many scans the transfer moves at a time. 0 leaves the choice to the transfer.
    virtual uint64_t getInputBlockSize(tStatus2&) = 0;
    // Whether the task goes on until it is stopped, as it does when it is continuous or takes single points.
    virtual bool isEndless(tStatus2&) = 0;
    // The engine that the user has asked for. While the choice is left to the driver, the index is one that no engine
    // has.
    virtual uint32_t getTimingEngineIndex(tStatus2&) = 0;
    // The backplane segment whose engine times the task.
    virtual uint8_t getSegmentIndex() const = 0;
    // Answers "none" when the status holds an error.
    virtual int32_t getReferenceTriggerType(tStatus2&) = 0;
};

}
