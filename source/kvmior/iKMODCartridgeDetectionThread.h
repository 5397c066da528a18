// Keeps the kernel component's code for the detection of modules loaded, from load until it is destroyed.
#pragma once

#include "kvobxu/tGUID.h"
#include "kvobxu/tObject.h"

namespace nKVMRX100
{

class iKMODCartridgeDetectionThread : public virtual tObject
{
public:
    static inline tClassKey<iKMODCartridgeDetectionThread> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void load(const tGUID& chassis, tStatus2&) = 0;
};

}
