// The base of the experts of what is plugged onto a module. They hang a link of their own below each channel of the
// expert above them, and leave everything else to that expert.
#pragma once

#include "kvaqxfu/physicalChannels.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/linkedChannels.h"
#include "kvmiox/tChannelExpert.h"

namespace nKVMEX100
{

// An accessory's link of a channel. It answers the attributes that it has itself, and passes on all other questions.
class tAccessoryChannelExpert : public tChannelExpert
{
public:
    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    virtual void compile(tStatus2&) {}

protected:
    // Answers null for an attribute that the link above has.
    virtual iAttribute* _queryOwnAttribute(uint32_t id, tStatus2&) = 0;
};

class tAccessoryDeviceExpert : public virtual nKVEXL200::iDeviceExpert
{
public:
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    // There is nothing to pass on to experts below this one, which the task calls itself.
    void addChildExpert(iDeviceExpert&, tStatus2&) override {}
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override;
    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override {}
    void compile(tStatus2&) override;

    iAttribute* queryDeviceAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

protected:
    // Makes the link for a channel. The caller initializes it and puts it into the chain.
    virtual std::unique_ptr<tAccessoryChannelExpert> _newChannel(const nKVEXL200::tPhysicalChannelConfiguration&,
                                                                 tStatus2&) = 0;

    nKVEXL200::iTaskFacade* _task = nullptr;
    nKVDVC100::IcfsObjectEZPtr _configuration;
    iDeviceExpert* _parent = nullptr;
    // The parent expert tells which module this is plugged onto, and which connector that has.
    const nKVMRX100::tProductDescriptor* _module = nullptr;
    const nKVMRX100::tConnectorCaps* _connector = nullptr;

private:
    tLinkedChannels<tAccessoryChannelExpert> _channels;
};

}
