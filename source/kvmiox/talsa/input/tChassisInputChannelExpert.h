// The chassis's link of an analog or counter input channel: how its samples are transferred, on which all channels of a
// task have to agree, and where they lie in a scan. The module's link hangs below it.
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

namespace nKVMEX100
{

struct tExpertContext;

// The values that hold for all channels of a task.
struct tInputTransferValues
{
    int32_t mechanism = 0;
    int32_t condition = 0;
    uint32_t usbRequestSize = 0;
    uint32_t usbRequestCount = 0;
};

// Which of them some channel was told.
struct tTransferWishes
{
    bool hasValues = false;
    bool mechanismIsSet = false;
    bool usbRequestSizeIsSet = false;
    bool usbRequestCountIsSet = false;
};

class tChassisInputChannelExpert : public tChannelExpert, public virtual nKVEXS200::iInputProviderExpert
{
public:
    static inline tClassKey<tChassisInputChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iInputProviderExpert, tChannelExpert>(this, key);
    }

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;

    void applyTransferValues(const tInputTransferValues&, tStatus2&);
    // In the scans of the primitive.
    void placeSamples(uint32_t dataID, uint64_t byteOffset, tStatus2&);

protected:
    struct tAttributeIDs
    {
        uint32_t rawFormat, mechanism, condition, usbRequestSize, usbRequestCount;
    };

    explicit tChassisInputChannelExpert(const tAttributeIDs& ids)
        : _rawFormat(ids.rawFormat), _mechanism(ids.mechanism), _condition(ids.condition),
          _usbRequestSize(ids.usbRequestSize), _usbRequestCount(ids.usbRequestCount)
    {}

    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

    // Before and after the installer. A channel starts with the transfer values of its peer, an earlier one of the
    // task.
    void _setUp(const tExpertContext&, tAttributeHash, const tCaseInsensitiveWString& name,
                const nKVEXL200::tPhysicalChannelConfiguration&, iChannelExpert* parent, tStatus2&);
    void _takeOverFrom(tChassisInputChannelExpert* peer, tStatus2&);

    // The first channel that takes part gives the value, the others have to agree.
    template <class T> static void _agree(tAttribute<T>& attribute, T& common, bool isFirst, tStatus2& status)
    {
        const T value = attribute.getValue(status);
        if (status.isError()) return;
        if (isFirst)
            common = value;
        else if (value != common)
            report(status, statuses::channelsDiffer).attributeWithValue(attribute.getID(), value);
    }
    void _noteWishes(tTransferWishes&) const;
    void _ignoreSyncLoss(tStatus2&);

    const tExpertContext* _context = nullptr;
    tCaseInsensitiveWString _physicalName;
    tMIOAttributeMap _attributes;

    tEnumAttribute _rawFormat;
    tEnumAttribute _mechanism;
    tEnumAttribute _condition;
    tU32Attribute _usbRequestSize;
    tU32Attribute _usbRequestCount;
    tU32Attribute _slotNumber{attributes::slotNumber};
    tU32Attribute _takesPart{attributes::takesPartInChannelChecks};

private:
    bool servesItself(uint32_t id) const;

    tTextAttribute _text{6438};
    tEnumAttribute _channelType{attributes::channelType};
    tDoubleAttribute _conversionOffset{attributes::aiChannelOffset};
    tEnumAttribute _onSyncUnlock{attributes::syncUnlockBehavior};

    nKVEXS200::tInputDataSpecification _samples;
    bool _samplesHaveMoved = true;
};

}
