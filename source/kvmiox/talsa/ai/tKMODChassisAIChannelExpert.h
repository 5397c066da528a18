// The chassis's link of an analog-input channel: how its samples are transferred, on which all channels of a task have
// to agree, and where they lie in a scan. The module's link hangs below it.
#pragma once

#include "kvaqxfu/inputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmiox/tChannelExpert.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVEXL200
{
struct tPhysicalChannelConfiguration;
}

namespace nKVMRX100
{
struct tChannelCaps;
}

namespace nKVMEX100
{

struct tExpertContext;

// The values that hold for all channels of a task.
struct tAITransferValues
{
    int32_t mechanism = 0;
    double dataRate = 0;
    uint32_t requestCount = 0;
    int32_t condition = 0;
    uint32_t usbRequestSize = 0;
    uint32_t usbRequestCount = 0;
    uint32_t requestResult = 0;
};

// And which of them some channel was told.
struct tAITransferWishes : tAITransferValues
{
    bool hasValues = false;
    bool mechanismIsSet = false;
    bool requestCountIsSet = false;
    bool usbRequestSizeIsSet = false;
    bool usbRequestCountIsSet = false;
};

// Where the next channel's sample goes.
struct tPlaceInScan
{
    uint64_t byteOffset = 0;
    uint32_t segment = 0;
};

class tKMODChassisAIChannelExpert final : public tChannelExpert, public virtual nKVEXS200::iInputProviderExpert
{
public:
    static inline tClassKey<tKMODChassisAIChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iInputProviderExpert, tChannelExpert>(this, key);
    }

    // It starts with the transfer values of its peer, an earlier channel of the task.
    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name,
               const nKVEXL200::tPhysicalChannelConfiguration&, iChannelExpert* parent,
               tKMODChassisAIChannelExpert* peer, tStatus2&);

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;

    const nKVMRX100::tChannelCaps& getChannelCaps() const { return *_caps; }

    // The steps of a compile, in their order. The first channel that takes part gives the values, the others have to
    // agree.
    void mergeTransferAttributes(tAITransferWishes&, tStatus2&);
    // The bytes that a sample needs; 0 for a format that isn't known.
    uint32_t getRawSampleBytes(tStatus2&);
    // The bytes that it gets: narrow samples are widened to the widest of the scan.
    uint32_t computeTransferWidth(bool buffered, int32_t mechanism, uint32_t commonWidth, tStatus2&);
    // Answers its offset, and moves on. Each segment's samples begin at a word.
    uint64_t takePlace(tPlaceInScan&, tStatus2&);
    void applyTransferValues(const tAITransferValues&, tStatus2&);
    void layOutInScan(uint32_t dataID, tPlaceInScan&, tStatus2&);

protected:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

private:
    bool servesItself(uint32_t id) const;
    void copyTransferValues(tKMODChassisAIChannelExpert& peer, tStatus2&);

    const tExpertContext* _context = nullptr;
    const nKVMRX100::tChannelCaps* _caps = nullptr;
    tCaseInsensitiveWString _physicalName;
    tMIOAttributeMap _attributes;

    tTextAttribute _text{6438};
    tEnumAttribute _channelType{attributes::channelType};
    tEnumAttribute _rawFormat{attributes::aiRawSampleFormat};
    tEnumAttribute _mechanism{attributes::aiTransferMechanism};
    tEnumAttribute _condition{attributes::aiTransferCondition};
    tU32Attribute _usbRequestSize{attributes::aiUsbRequestSize};
    tU32Attribute _usbRequestCount{attributes::aiUsbRequestCount};
    tDoubleAttribute _dataRate{attributes::aiDataRate};
    tU32Attribute _requestResult{attributes::aiTransferRequestResult};
    tU32Attribute _requestCount{attributes::aiTransferRequestCount};
    tDoubleAttribute _conversionOffset{attributes::aiChannelOffset};
    tEnumAttribute _justification{attributes::aiDataJustification};
    tU32Attribute _rawSampleBits{attributes::aiRawSampleSize};
    tU32Attribute _slotNumber{attributes::slotNumber};
    tU32Attribute _takesPart{attributes::takesPartInChannelChecks};
    tEnumAttribute _onSyncUnlock{attributes::syncUnlockBehavior};

    nKVEXS200::tInputDataSpecification _samples;
    bool _samplesHaveMoved = true;
    uint32_t _bytesPerSample = 0;
};

}
