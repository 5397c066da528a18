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

    // Makes the builder of a task that has a clock or waits for changes.
    virtual std::unique_ptr<nKVDGX100::iDigStreamBuilder> _createTimedStreamBuilder(uint32_t transfer, tStatus2&) = 0;

    // Uses the stream builder for a transfer, which is one of digitalTransfer. As long as the transfer stays the same,
    // so do the builder and its records.
    void _useStreamBuilderFor(uint32_t transfer, tStatus2& status)
    {
        // The builder of a task on demand serves both directions.
        const bool isOnDemand = transfer == digitalTransfer::onDemand, forOutput = !isOnDemand && this->_isOutput();
        tCDIODeviceNode& node = *_correlated.node;
        if (status.isError() || (transfer == node.kind && forOutput == _builderIsForOutput)) return;
        this->_useStreamBuilder(isOnDemand ? nKVDGX100::createOnDemandStreamBuilder(status)
                                           : _createTimedStreamBuilder(transfer, status),
                                status);
        if (status.isError()) return;
        node.kind = transfer;
        node.changeDetectionID = noRuntimePrimitiveID;
        _builderIsForOutput = forOutput;
    }

    tCDIOParts _correlated;
    tMIOAttributeMap _deviceAttributes;
    tDigitalBuffers _buffers;

private:
    bool _builderIsForOutput = false;
};

}
