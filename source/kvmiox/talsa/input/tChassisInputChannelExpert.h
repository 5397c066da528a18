// The chassis's link of an analog or counter input channel: it has the channels of a task agree on their transfer, and
// tells where its samples lie in a scan.
#pragma once

#include "kvaqxfu/inputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmiox/talsa/tChassisChannelExpert.h"

namespace nKVEXL200
{
struct tPhysicalChannelConfiguration;
}

namespace nKVMEX100
{

// The values on which the channels of a task agree, and which of them some channel was told.
struct tTransferWishes : tTransferValues
{
    bool hasValues = false;
    bool mechanismIsSet = false;
    bool usbRequestSizeIsSet = false;
    bool usbRequestCountIsSet = false;
};

class tChassisInputChannelExpert : public tChassisChannelExpert, public virtual nKVEXS200::iInputProviderExpert
{
public:
    static inline tClassKey<tChassisInputChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iInputProviderExpert, tChannelExpert>(this, key);
    }

    iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) override;
    using tChassisChannelExpert::queryChannelAttributePtr;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;
    const nKVEXS200::iInputExpression* getInputExpression(bool& changed, tStatus2&) override;

    // Tells the channel where its samples lie: in the scans of the primitive with that ID, at that offset.
    void placeSamples(uint32_t dataID, uint64_t byteOffset, tStatus2&);

protected:
    explicit tChassisInputChannelExpert(const tAttributeIDs& ids) : tChassisChannelExpert(ids) {}

    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;

    // Called before the installer, which needs the attributes that are added here.
    void _setUp(const tExpertContext&, tAttributeHash, const tCaseInsensitiveWString& name,
                const nKVEXL200::tPhysicalChannelConfiguration&, iChannelExpert* parent, tStatus2&);

    // The channels of a task share one transfer. The first channel that takes part gives the value for all, and the
    // others have to agree.
    template <class T> static void _agree(tAttribute<T>& attribute, T& common, bool isFirst, tStatus2& status)
    {
        const T value = attribute.getValue(status);
        if (status.isError()) return;
        if (isFirst)
            common = value;
        else if (value != common)
            report(status, statuses::channelsDiffer).attributeWithValue(attribute.getID(), value);
    }
    // Notes in the task's wishes which values this channel was told.
    void _noteWishes(tTransferWishes&) const;

    tCaseInsensitiveWString _physicalName;
    tU32Attribute _takesPart{attributes::takesPartInChannelChecks};

private:
    tDoubleAttribute _conversionOffset{attributes::aiChannelOffset};
    nKVEXS200::tInputDataSpecification _samples;
    bool _samplesHaveMoved = true; // true until somebody asks for the input expression
};

}
