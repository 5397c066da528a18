// The base of the device experts of digital tasks. By itself it reads and writes lines on demand. A device's library
// derives from it, and has the hooks make its own kinds of parts.
#pragma once

#include "kvdgxu/settingsBuilders.h"

namespace nKVDGX100
{

// The expert of a chassis in a digital task. The operations that the task calls check that the expert is ready, and
// leave the work to the hooks.
class tDigDeviceExpert : public nKVEXL200::iDeviceExpert, public nKVEXL200::iAttributeProvider
{
public:
    using iAttribute = nKVEXL200::iAttribute;

    static tClassKey<tDigDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceExpert>(this, key); }

    // Makes all parts. Unless this has succeeded, all that needs it gives missingObject.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) final;
    void setParentExpert(iDeviceExpert&, tStatus2&) override {}
    void addChildExpert(iDeviceExpert&, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) final;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) final;
    void analyzeChannels(tStatus2&) final;
    // Has the children do that. The base has no clock.
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) final;

    // Finds the collector, also as the control provider; the stream builder as the terminal provider; and the expert
    // itself.
    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    // Does nothing, because the base has no attributes of the device.
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override {}
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t, tStatus2&) override { return nullptr; }
    using iAttributeProvider::getAttributePtr;
    iAttribute* getAttributePtr(uint32_t, tStatus2&) override { return nullptr; }

protected:
    // Does the work of initialize(). It isn't called under an error.
    virtual void _initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&);
    // Does the work of analyzeChannels(). It isn't called under an error, nor before initialize() has succeeded.
    virtual void _analyzeChannels(tStatus2&) {}
    // Does the work of compile(). It isn't called under an error, nor before initialize() has succeeded.
    virtual void _compile(tStatus2&);

    // Makes the class that knows the device's ports. Like all that make a part, it isn't called under an error.
    virtual std::unique_ptr<tDigDeviceCapabilities> _createDeviceCapabilities(tStatus2&) = 0;
    // Makes the builder of the ports' records.
    virtual std::unique_ptr<tImmedDigSettingsBuilder> _createImmedSettingsBuilder(tStatus2&) = 0;
    virtual std::unique_ptr<tDigChannelExpert> _createChannelExpert(tStatus2&);
    virtual std::unique_ptr<tLineTree> _createLineTree(tStatus2&);
    virtual std::unique_ptr<tChannelGroup> _createChannelGroup(tStatus2&);

    // Drops the ports that have lost all their lines, with their records. Each compile begins with this.
    void _removeUnusedSubdevices(tStatus2&);
    // Does the first steps of a compile: the collector gets this provider alone, and the channel group compiles.
    void _compileChannels(nKVEXL200::iControlProviderExpert* provider, tStatus2&);
    // Initializes a stream builder and uses it from now on. After an error the one before stays.
    void _useStreamBuilder(std::unique_ptr<iDigStreamBuilder>, tStatus2&);

    // False, with an error, unless initialize() has succeeded.
    bool _isReady(tStatus2&) const;
    bool _hasChannels() const { return _parts.channelGroup && !_parts.channelGroup->channels().empty(); }
    bool _isOutput() const { return _parts.channelGroup->isOutput(); }

    tDigDeviceParts _parts;
    std::unique_ptr<tImmedDigSettingsBuilder> _immediateBuilder;
    // At first this is the one of createOnDemandStreamBuilder().
    std::unique_ptr<iDigStreamBuilder> _streamBuilder;
    tVector<iDeviceExpert*> _children;

private:
    bool _isInitialized = false;
};

}
