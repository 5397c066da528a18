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

    // The module's device expert calls this, and owns what it passes.
    virtual void initialize(const tExpertContext&, const tChannels&, tStatus2&);
    // Routes the clock as the task needs it. The mode is one of outputRouteMode.
    virtual void configureRoutes(uint32_t routeMode, tStatus2&);
    // Takes back what configureRoutes has handed over, when the module has lost its channels.
    virtual void withdraw(tStatus2&);
    virtual void addControlOperations(tStep, tControlList&, tStatus2&) const;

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
    bool isInTask() const override { return !_channels->empty(); }
    void joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes&, tStatus2&) override;
    void verifyTiming(tStatus2&) override {}
    void alignOutputDelay(tStatus2&) override {}

protected:
    // The sample clock of the task's engine. The engine in the name may still be a "?".
    tCaseInsensitiveWString _sampleClockTerminal(tStatus2&) const;

    const tExpertContext* _context = nullptr;
    const tChannels* _channels = nullptr;
    tLentDeferredRoutes _lentRoutes;
    tMIOAttributeMap _attributes;
    tDoubleAttribute _maximumRate{attributes::maximumSampleClockRate};
    tDoubleAttribute _rate{attributes::sampleClockRate};
    tEnumAttribute _syncRole{attributes::syncRole};
    // The routes that the family adds. They are made after those to the action bit and the interrupt.
    tRouteSet _routes;

private:
    nKVEXL200::iTimingExpert* _chassis = nullptr;
    tRoute _actionBitRoute;
    // Only modules with a high-speed interface have this one.
    tRoute _interruptRoute;
};

}
