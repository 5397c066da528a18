// What the experts of modules in a counter task share, whether they have counters or borrow those of the chassis.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/tExpertContext.h"

namespace nKVMEX100
{

class tModuleCounterDeviceExpert : public nKVEXL200::iDeviceExpert
{
public:
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) final;
    void addChildExpert(iDeviceExpert&, tStatus2&) final;
    void analyzeTiming(tStatus2&) override;
    using iDeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) final { return nullptr; }

protected:
    // Once the context is open, on a product with counter caps.
    virtual void _setUp(tStatus2&) {}
    // False, with an error, unless initialize has succeeded.
    bool _isReady(tStatus2&) const;
    // Null after an error.
    nKVEXL200::iChannelExpert* _createParentChannel(const tCaseInsensitiveWString& name,
                                                    const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&);
    // Also under an error.
    void _disableParentChannel(const tCaseInsensitiveWString& name, tStatus2&);

    tExpertContext _context;
    iDeviceExpert* _parent = nullptr;

private:
    bool _isInitialized = false;
    tVector<iDeviceExpert*> _children;
};

}
