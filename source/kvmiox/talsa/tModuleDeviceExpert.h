// The base of the expert of a module in any kind of task. The expert of the chassis is its parent, and has a channel
// above each of the module's; its children are the experts of what is plugged onto the module.
#pragma once

#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tMIOAttributeMap.h"

namespace nKVMEX100
{

class tModuleDeviceExpert : public virtual nKVEXL200::iDeviceExpert, public iCapsProvider
{
public:
    // The interfaces that an expert can be cast to differ, so each has its own.
    void* ___CPPKRLDynamicCast(const void* key) override = 0;

    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) final;
    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) final;
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) final;
    void analyzeChannels(tStatus2& status) final { _run(&tModuleDeviceExpert::_analyzeChannels, status); }
    void analyzeTiming(tStatus2& status) final { _run(&tModuleDeviceExpert::_analyzeTiming, status); }
    void compile(tStatus2& status) final { _run(&tModuleDeviceExpert::_compile, status); }

    // Answers only itself, as a device expert.
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) final { return nullptr; }
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) final;

    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) final { return _context.product; }
    const nKVMRX100::tConnectorCaps* getCapabilityRecord(tStatus2&) final;

protected:
    // The code by which it refuses to work uninitialized.
    explicit tModuleDeviceExpert(int32_t refusal) : _refusal(refusal) {}

    // A module's work has four steps: set-up, channels, timing and compile. Each is called without an error and with
    // the context open, and its errors get the module's name.
    virtual void _setUp(tStatus2&) = 0;
    virtual void _analyzeChannels(tStatus2&) = 0;
    virtual void _analyzeTiming(tStatus2& status) { _analyzeTimingOfChildren(status); }
    virtual void _compile(tStatus2&) = 0;
    // Called only once the expert is initialized.
    virtual iAttribute* _queryAttribute(uint32_t id, tStatus2& status)
    {
        return _attributes.getAttributePtr(id, status);
    }

    // Answers false, with an error, unless initialize has succeeded.
    bool _isReady(tStatus2&) const;
    void _analyzeTimingOfChildren(tStatus2&);
    nKVEXL200::iTimingExpert* _timingOfParent(tStatus2&) const;

    tExpertContext _context;
    iDeviceExpert* _parent = nullptr;
    tMIOAttributeMap _attributes;

private:
    // Does a step if it may be done, and adds the module's name to its errors.
    void _run(void (tModuleDeviceExpert::*step)(tStatus2&), tStatus2&);

    const int32_t _refusal;
    bool _isInitialized = false;
    tVector<iDeviceExpert*> _children;
};

}
