// The timing of one analog-output module. The user sets nothing here: the timing expert of the chassis hands it the
// task's clock, and it routes that clock to its slot. Each family of modules adds the routes that its converters need.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/ao/moduleInterfaces.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tKMODCartridgeAOChannelExpert;

class tKMODCartridgeAOTimingExpert : public iKMODCartridgeAOTimingExpert
{
public:
    using tChannels = tVector<std::unique_ptr<tKMODCartridgeAOChannelExpert>>;

    static inline tClassKey<tKMODCartridgeAOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iKMODCartridgeAOTimingExpert>(this, key); }

    // For the module's device expert, which owns what it passes.
    virtual void initialize(const tExpertContext&, const tChannels&, tStatus2&);
    // By the task's outputRouteMode.
    virtual void configureRoutes(uint32_t routeMode, tStatus2&);
    virtual void addControlOperations(tPhase, tControlList&, tStatus2&) const;

    using iTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2& status) override
    {
        return _attributes.getAttributePtr(id, status);
    }
    void exportTimingAttributes(iObjectWriter& out, tStatus2& status) override
    {
        _attributes.exportUserDesiredValues(out, status);
    }

    const tExpertContext& getContext() const override { return *_context; }
    void joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes&, tStatus2&) override;
    void verifyTiming(tStatus2&) override {}
    void alignOutputDelay(tStatus2&) override {}

protected:
    // Of the task's engine, which may still be a "?".
    tCaseInsensitiveWString _sampleClockTerminal(tStatus2&) const;

    const tExpertContext* _context = nullptr;
    const tChannels* _channels = nullptr;
    tLentDeferredRoutes _lentRoutes;
    tMIOAttributeMap _attributes;
    tDoubleAttribute _maximumRate{attributes::maximumSampleClockRate};
    tDoubleAttribute _rate{attributes::sampleClockRate};
    tEnumAttribute _syncRole{attributes::syncRole};
    // Those of the family. They are made after the two below.
    tRouteSet _routes;

private:
    nKVEXL200::iTimingExpert* _chassis = nullptr;
    tRoute _actionBitRoute;
    tRoute _interruptRoute; // only for a high-speed interface
};

}
