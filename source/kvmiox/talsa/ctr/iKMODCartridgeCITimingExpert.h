// What the counter experts of a chassis ask of the timing expert of a counter module. The rest goes by attributes: the
// chassis sets the module's sample clock and arm-start trigger, and reads its channel count, highest rate and record
// ID.
#pragma once

#include "kvmiox/talsa/tModuleList.h"

namespace nKVMEX100
{

class iKMODCartridgeCITimingExpert : public iModuleTimingExpert
{
public:
    static inline tClassKey<iKMODCartridgeCITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    // Coerces the attributes of the clock. The chassis calls it several times in each verification, after each change
    // that it has made to them.
    virtual void refreshTiming(tStatus2&) = 0;

    // Takes back all that the chassis has told of the arm-start trigger. A module that still knew a source on its own
    // lines would go on listening there.
    virtual void forgetArmStart(tStatus2&) = 0;
    // Names the module that has the source of the arm-start trigger, which may be this one. It is null when the chassis
    // supplies the trigger.
    virtual void setArmStartMaster(const iKMODCartridgeCITimingExpert*) = 0;
};

using tCounterModuleList = tModuleList<iKMODCartridgeCITimingExpert>;

}
