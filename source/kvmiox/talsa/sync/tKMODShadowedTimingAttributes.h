// Which attributes of which chassis stand behind one of a task over several: those of all, that of the master alone, or
// a result of the strategy that no chassis has. The task asks it whenever the user reads or sets an attribute on the
// task as a whole.
#pragma once

#include "kvaqxfu/synchronization.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tKMODShadowedTimingAttributes final : public nKVSYN100::iMultiDeviceAttributeAccessor
{
public:
    static inline tClassKey<tKMODShadowedTimingAttributes> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iMultiDeviceAttributeAccessor>(this, key); }

    void initialize(nKVSYN100::tSyncDevices devices) { _devices = devices; }
    // From now on, this result stands for the task in place of what the chassis say.
    void publish(uint32_t id, double value, tStatus2& status)
    {
        auto* result = castTo<tDoubleAttribute>(findResult(id), status);
        if (!result) return;
        result->setValueIfChanged(value, status);
        result->verified = !status.isError();
    }
    // The chassis answer again for all that was published.
    void clear();

    nKVSYN100::tAttributeVector queryTimingAttributes(uint32_t id, tWideView channel, tStatus2&) override;
    nKVSYN100::tAttributeVector queryDeviceAttributes(uint32_t id, tWideView channel, tStatus2&) override;

private:
    // The attributes that a strategy can publish.
    auto results() { return listOf(&_syncPulseMinimumDelay, &_moduleDelay); }
    iAttribute* findResult(uint32_t id);

    nKVSYN100::tSyncDevices _devices;
    tDoubleAttribute _syncPulseMinimumDelay{attributes::syncPulseMinimumDelay};
    tDoubleAttribute _moduleDelay{attributes::moduleDelay};
};

}
