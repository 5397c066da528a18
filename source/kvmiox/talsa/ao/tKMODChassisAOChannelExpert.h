// The chassis's link of an analog-output channel. It tells where its samples lie in a scan, and which converter gets
// them.
#pragma once

#include "kvaqxfu/outputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmiox/talsa/tChassisChannelExpert.h"

namespace nKVMEX100
{

class tKMODChassisAOChannelExpert final : public tChassisChannelExpert, public virtual nKVEXS200::iOutputProviderExpert
{
public:
    static inline tClassKey<tKMODChassisAOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iOutputProviderExpert, tChannelExpert>(this, key);
    }

    tKMODChassisAOChannelExpert();

    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name, uint32_t channelIndex,
               iChannelExpert* parent, tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    using tChassisChannelExpert::queryChannelAttributePtr;
    const nKVEXS200::iOutputExpression* getOutputExpression(bool& changed, tStatus2&) override;

    // The physical slot of the module. It is known once the module has analysed its channels.
    uint32_t getSlotIndex() const { return getSlotNumber() - 1; }
    uint32_t getAddress() const;
    uint32_t getDACSettingsID() const { return _dacID.currentValue; }
    // The width of a sample, or 0 for a format that isn't known.
    uint32_t getRawSampleBytes() const;
    // Whether the module takes the samples of a scan in the order of its outputs.
    bool needsChannelOrder() const { return _hasIdleOutput.currentValue != 0; }

    // Tells the module how it is clocked. The mode is one of outputRouteMode.
    void setRouteMode(uint32_t mode, tStatus2& status)
    {
        _routeMode.setValueIfChanged(static_cast<int32_t>(mode), status);
    }
    // Tells where in a scan the channel's sample lies, and which stream has the scans.
    void placeInScan(uint32_t streamID, uint32_t byteOffset);

    tU32Attribute onboardOnly{attributes::aoUseOnlyOnboardMemory};
    tU32Attribute mappedIntoUser{6287};

protected:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

private:
    uint32_t _channelIndex = 0;

    tEnumAttribute _routeMode{attributes::aoRouteMode};
    // The primitive of the module's converters, which the module's link tells.
    tU32Attribute _dacID{attributes::dacSettingsID};
    // Whether the module can put something out while no task runs, which its link tells.
    tU32Attribute _hasIdleOutput{attributes::aoHasIdleOutput};

    nKVEXS200::tOutputDataSpecification _samples;
};

inline tKMODChassisAOChannelExpert& asAOChannel(const std::unique_ptr<tChassisChannelExpert>& channel)
{
    return static_cast<tKMODChassisAOChannelExpert&>(*channel);
}

}
