// What all experts of correlated digital tasks have in common: the parts that they are made of, and their device
// attributes. The generic expert and that of the timing chip have different bases, so the base is a parameter.
#pragma once

#include "kvmiox/cdio/correlatedParts.h"
#include "kvmiox/cdio/tDigitalBuffers.h"

namespace nKVMEX100
{

template <class Expert> class tWithCorrelatedParts : public Expert
{
public:
    using Expert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2& status) override
    {
        return this->_hasChannels() ? _buffers.find(id, this->_isOutput(), status) : nullptr;
    }

    void exportDeviceAttributes(iObjectWriter& out, tStatus2& status) override
    {
        _deviceAttributes.exportUserDesiredValues(out, status);
        Expert::exportDeviceAttributes(out, status);
    }

protected:
    void _initialize(nKVEXL200::iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2& status) override
    {
        Expert::_initialize(task, std::move(configuration), status);
        _correlated.open(this->_parts, status);
    }
    std::unique_ptr<nKVDGX100::tDigDeviceCapabilities> _createDeviceCapabilities(tStatus2& status) override
    {
        return takeNew(new tCDIODeviceCapabilities, status);
    }
    std::unique_ptr<nKVDGX100::tImmedDigSettingsBuilder> _createImmedSettingsBuilder(tStatus2& status) override
    {
        return takeNew(new tCDIOImmedDigSettingsBuilder, status);
    }
    std::unique_ptr<nKVDGX100::tLineTree> _createLineTree(tStatus2& status) override
    {
        return takeNew(new tCDIOLineTree, status);
    }
    std::unique_ptr<nKVDGX100::tChannelGroup> _createChannelGroup(tStatus2& status) override
    {
        return takeNew(new tCDIOChannelGroup, status);
    }

    // Answers the buffer of the direction in which the channels go.
    tDigitalBuffer& _buffer() { return this->_isOutput() ? _buffers.output : _buffers.input; }

    tCDIOParts _correlated;
    tMIOAttributeMap _deviceAttributes;
    tDigitalBuffers _buffers;
};

}
