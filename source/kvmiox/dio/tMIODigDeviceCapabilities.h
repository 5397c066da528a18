// Tells the framework's digital library which ports and lines a product has. That library calls a port a *subdevice*.
// The object also holds the context of the device expert for all of its parts.
#pragma once

#include "kvdgxu/tDigDeviceCapabilities.h"
#include "kvmiox/tExpertContext.h"

namespace nKVEXL200
{
class iAttributeProvider;
}

namespace nKVMEX100
{

class tMIODigDeviceCapabilities : public nKVDGX100::tDigDeviceCapabilities
{
public:
    static inline tClassKey<tMIODigDeviceCapabilities> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDigDeviceCapabilities>(this, key); }

    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;

    const tGUID& getDeviceGUID() const override { return _context.device; }
    tWideView getDeviceName() const override { return _context.name; }
    std::optional<nKVDGX100::tDigPhysicalChannel> findPhysicalChannelByName(tWideView) const override;
    tWideView getLineName(uint32_t subdevice, uint32_t line) const override;

    const tExpertContext& context() const { return _context; }
    // Before it is initialized, this and the next two functions report missingObject.
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) const;
    // Answers the class of the supervisor that reads and writes the port on demand.
    std::string_view getSubdeviceName(uint32_t subdevice, tStatus2&) const;
    // Writes the product's defaults and ranges for one kind of expert, a tableColumn, into its attributes.
    virtual void installAttributes(uint32_t column, nKVEXL200::iAttributeProvider&, tStatus2&) const;

    // Answers null for a line that the product lacks.
    const nKVMRX100::tChannelCaps* findLineRecord(uint32_t subdevice, uint32_t line) const;
    // Answers the facts about a port. The port has to exist, as all in the line tree do.
    const nKVMRX100::tSubdeviceCaps& getSubdeviceRecord(uint32_t subdevice) const
    {
        return _context.product->channelCaps->subdevices[subdevice];
    }

protected:
    // Makes the list of ports anew from the product in the context.
    void _listSubdevices(tStatus2&);

    tExpertContext _context;

private:
    nKVMRX100::tChannelList digitalChannels() const;
};

}
