// A chassis's link of a digital channel that can be clocked. Its transfer attributes hold the wishes of the user. The
// channel group settles what comes of them for the whole device, and writes it back.
#pragma once

#include "kvdgxu/tDigChannelExpert.h"
#include "kvmiox/cdio/correlatedParts.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

// The attributes that each line of the channel has for itself.
struct tCDIOLineAttributes
{
    auto all() { return listOf(&filterEnable, &minimumPulseWidth, &firstWord, &text, &number, &secondWord); }

    tU32Attribute filterEnable{attributes::diFilterEnable};
    tDoubleAttribute minimumPulseWidth{attributes::diFilterMinimumPulseWidth};
    // The next four are only kept for the user. Nobody knows what they mean.
    tU32Attribute firstWord{11990};
    tTextAttribute text{11988};
    tDoubleAttribute number{11989};
    tU32Attribute secondWord{12030};
};

class tCDIOChannelExpert : public nKVDGX100::tDigChannelExpert
{
public:
    struct tCDIOLineInfo final : tDigLineInfo
    {
        static inline tClassKey<tCDIOLineInfo> ___classID;
        void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDigLineInfo>(this, key); }

        tCDIOLineAttributes attributes;
    };

    static inline tClassKey<tCDIOChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tDigChannelExpert>(this, key); }

    void initialize(const nKVDGX100::tDigDeviceParts&, const tCaseInsensitiveWString& name, tLineNames,
                    tStatus2&) override;
    void compile(tStatus2&) override;
    void setCoercedAndMarkVerified(tStatus2&) override;

    using tDigChannelExpert::getAttributePtr;
    using tDigChannelExpert::queryChannelAttributePtr;
    iAttribute* getAttributePtr(uint32_t id, tStatus2&) override;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;
    tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) override;
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override;

protected:
    std::unique_ptr<tDigLineInfo> _createLineInfo(tStatus2&) override;

    tCDIOParts _correlated;

private:
    // The wishes for one direction. `take` writes what was settled into the current values.
    struct tTransferAttributes
    {
        tEnumAttribute mechanism;
        tEnumAttribute condition;
        tU32Attribute usbRequestCount;
        tU32Attribute usbRequestSize;

        void take(const tDigitalTransferSettings&, tStatus2&);
    };

    std::array<iAttribute*, 9> attributeList();
    tCDIOLineAttributes& attributesOf(size_t line) const;
    void checkLinesCanBeMapped(tStatus2&);
    template <class T> void exportOfAllLines(tAttribute<T> tCDIOLineAttributes::*, iObjectWriter&, tStatus2&);

    tTransferAttributes _input{
        tEnumAttribute(attributes::diTransferMechanism), tEnumAttribute(attributes::diTransferCondition),
        tU32Attribute(attributes::diUsbRequestCount), tU32Attribute(attributes::diUsbRequestSize)};
    tTransferAttributes _output{
        tEnumAttribute(attributes::doTransferMechanism), tEnumAttribute(attributes::doTransferCondition),
        tU32Attribute(attributes::doUsbRequestCount), tU32Attribute(attributes::doUsbRequestSize)};
    tU32Attribute _usesOnlyOnboardMemory{attributes::doUseOnlyOnboardMemory};
};

}
