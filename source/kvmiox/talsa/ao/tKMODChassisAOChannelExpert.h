// The chassis's link of an analog-output channel: how its samples are transferred, on which all channels of a task have
// to agree, and where they lie in a scan. The module's link hangs below it, and tells it slot and format.
#pragma once

#include "kvaqxfu/outputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tExpertContext;

class tKMODChassisAOChannelExpert final : public tChannelExpert, public virtual nKVEXS200::iOutputProviderExpert
{
public:
    static inline tClassKey<tKMODChassisAOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iOutputProviderExpert, tChannelExpert>(this, key);
    }

    // It starts with the transfer values of its peer, an earlier channel of the task.
    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name, uint32_t channelIndex,
               iChannelExpert* parent, const tKMODChassisAOChannelExpert* peer, tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    const nKVEXS200::iOutputExpression* getOutputExpression(bool& changed, tStatus2&) override;

    // These hold once the module has analysed its channels.
    uint32_t getSlotIndex() const { return _slotNumber.currentValue - 1; }
    uint32_t getAddress() const;
    uint32_t getDACSettingsID() const { return _dacID.currentValue; }
    // 0 for a format that isn't known.
    uint32_t getRawSampleBytes() const;
    // Its module takes the samples of a scan in the order of its outputs.
    bool needsChannelOrder() const { return _hasIdleOutput.currentValue != 0; }

    // One of outputRouteMode.
    void setRouteMode(uint32_t mode, tStatus2& status)
    {
        _routeMode.setValueIfChanged(static_cast<int32_t>(mode), status);
    }
    void placeInScan(uint32_t streamID, uint32_t byteOffset);

    tU32Attribute onboardOnly{attributes::aoUseOnlyOnboardMemory};
    tEnumAttribute mechanism{attributes::aoTransferMechanism};
    tEnumAttribute condition{attributes::aoTransferCondition};
    tU32Attribute usbRequestSize{attributes::aoUsbRequestSize};
    tU32Attribute usbRequestCount{attributes::aoUsbRequestCount};
    tU32Attribute mappedIntoUser{6287};

protected:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

private:
    const tExpertContext* _context = nullptr;
    uint32_t _channelIndex = 0;

    tMIOAttributeMap _attributes;
    tTextAttribute _text{6438};
    tEnumAttribute _channelType{attributes::channelType};
    tEnumAttribute _onSyncUnlock{attributes::syncUnlockBehavior};
    tEnumAttribute _routeMode{attributes::aoRouteMode};
    // The module's link writes these.
    tU32Attribute _dacID{attributes::dacSettingsID};
    tEnumAttribute _rawFormat{attributes::aoRawSampleFormat};
    tU32Attribute _hasIdleOutput{attributes::aoHasIdleOutput};
    tU32Attribute _slotNumber{attributes::slotNumber};

    nKVEXS200::tOutputDataSpecification _samples;
};

inline tKMODChassisAOChannelExpert& asAOChannel(const std::unique_ptr<tChannelExpert>& channel)
{
    return static_cast<tKMODChassisAOChannelExpert&>(*channel);
}

}
