// What the counter experts of a chassis ask of the timing expert of a counter module. The rest goes by attributes: the
// chassis sets the module's sample clock and arm-start trigger, and reads its channel count, highest rate and record
// ID.
#pragma once

#include "kvaqxfu/iTimingExpert.h"

namespace nKVMRX100
{
template <class Record> class tSettingsManager;
struct tDeferredRoutingSettings;
}

namespace nKVMEX100
{
struct tExpertContext;

class iKMODCartridgeCITimingExpert : public virtual nKVEXL200::iTimingExpert
{
public:
    static inline tClassKey<iKMODCartridgeCITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    // The context has the module's GUID, name, product and slot.
    virtual const tExpertContext& getContext() const = 0;

    // Coerces the attributes of the clock. The chassis calls it several times in each verification, after each change
    // that it has made to them.
    virtual void refreshTiming(tStatus2&) = 0;

    // Names the module that has the source of the arm-start trigger, which may be this one. It is null when the chassis
    // supplies the trigger.
    virtual void setArmStartMaster(const iKMODCartridgeCITimingExpert*) = 0;

    // Called before the compile. The module adds its own routes from the timing engine to this record. Then it hands
    // the record over, unless that is still empty.
    virtual void lendDeferredRoutes(nKVMRX100::tSettingsManager<nKVMRX100::tDeferredRoutingSettings>&, tStatus2&) = 0;
};
}
