// The bases of all channel experts: one link in the chain from the chassis over the module to an accessory.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

class tChannelExpert : public virtual nKVEXL200::iChannelExpert
{
public:
    static inline tClassKey<tChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iChannelExpert>(this, key); }

    void initialize(const tCaseInsensitiveWString& name, nKVEXL200::iTaskFacade&, iChannelExpert* parent,
                    tStatus2&) override;
    void setChildChannelExpert(iChannelExpert* child) override { _child = child; }
    tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) override;
    tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) override;

    const tCaseInsensitiveWString& getName() const { return _name; }
    iChannelExpert* getParent() const { return _parent; }
    iChannelExpert* getChild() const { return _child; }

protected:
    // This link alone: the part of it that is of the class, or null.
    virtual tObject* _queryOwnInterface(const tClass&, tStatus2&) = 0;

    tCaseInsensitiveWString _name;
    nKVEXL200::iTaskFacade* _task = nullptr;
    iChannelExpert* _child = nullptr;
    iChannelExpert* _parent = nullptr;
};

// Takes a value up or down the chain, through the conversion of each link that has one.
class tChannelExpertScaler : public virtual nKVEXL200::iChannelExpertScaler
{
public:
    static inline tClassKey<tChannelExpertScaler> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iChannelExpertScaler>(this, key); }

    double computeScaling(double value, uint32_t boundKind, uint32_t direction, uint32_t option, bool& inverted,
                          tStatus2&) override;

    // Forward is towards the child. Both toggle `inverted` when they reverse the order of values.
    virtual double scaleForward(double value, uint32_t boundKind, uint32_t option, bool& inverted, tStatus2&) = 0;
    virtual double scaleInverse(double value, uint32_t boundKind, uint32_t option, bool& inverted, tStatus2&) = 0;

protected:
    void _bindParentScaler(nKVEXL200::iChannelExpert* parent, tStatus2&);
    virtual iChannelExpertScaler* _findChildScaler(tStatus2&) = 0;
    // Looked up at its first use, when the chain is whole, and never again.
    iChannelExpertScaler* _childScaler(tStatus2&);

    iChannelExpertScaler* _parentScaler = nullptr;

private:
    std::optional<iChannelExpertScaler*> _boundChild;
};

// Which end of a range a value is, for computeScaling.
namespace boundKind
{
inline constexpr uint32_t low = 0;
inline constexpr uint32_t high = 2;
}

// What the hardware takes, before and after the scales below an expert.
struct tScaledRange
{
    double low = 0;
    double high = 0;
    double scaledLow = 0;
    double scaledHigh = 0;
    bool inverted = false;
};

// For a value that the hardware's range doesn't hold: when the scaled range seems to, the scale is to blame.
void checkScaledRange(uint32_t id, double current, double desired, const tScaledRange&, nKVEXL200::iChannelExpert&,
                      uint32_t scaleNameID, tStatus2&);

class tScalingChannelExpert : public tChannelExpert, public tChannelExpertScaler
{
public:
    enum class tDirection
    {
        input,
        output
    };

    static inline tClassKey<tScalingChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tChannelExpertScaler, tChannelExpert>(this, key);
    }

    void initialize(const tCaseInsensitiveWString& name, nKVEXL200::iTaskFacade&, iChannelExpert* parent,
                    tStatus2&) override;

    // Refuses a minimum or maximum that lies outside the hardware's range, in the user's terms: with the scales of the
    // links below applied. When those reverse the order, the fault is that of the other end, `otherEndID`.
    void validateScaling(tDoubleAttribute& limit, const tF64kRange& hardware, double tolerance, uint32_t otherEndID,
                         tDirection, tStatus2&);

protected:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;
    iChannelExpertScaler* _findChildScaler(tStatus2&) override;

private:
    iChannelExpert* lowestLink(tStatus2&);
};

}
