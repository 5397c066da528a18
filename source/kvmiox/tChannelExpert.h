// The bases of all channel experts. The experts of one channel form a chain, with a link for each device that the
// signal passes: the chassis is on top, the module below it, and perhaps an accessory below that. A link's parent is
// the one towards the chassis.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

// One link of the chain. Others find an interface anywhere in it by asking any link.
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
    // Answers the part of this link that offers the interface, or null when another link has to.
    virtual tObject* _queryOwnInterface(const tClass&, tStatus2&) = 0;

    tCaseInsensitiveWString _name;
    nKVEXL200::iTaskFacade* _task = nullptr;
    iChannelExpert* _child = nullptr;
    iChannelExpert* _parent = nullptr;
};

// Takes a value up or down the chain, through the conversion of each link that has one. So an expert can tell what the
// range of the hardware is in the units of the user, who may have put a scale of their own on the channel.
class tChannelExpertScaler : public virtual nKVEXL200::iChannelExpertScaler
{
public:
    static inline tClassKey<tChannelExpertScaler> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iChannelExpertScaler>(this, key); }

    // Takes a value from this link to the lowest one (scaleToChild) or to the top one (unscaleToParent), or from either
    // of these to this link (scaleFromTop, unscaleFromChild). The link's own conversion is part of each way.
    double computeScaling(double value, uint32_t boundKind, uint32_t direction, uint32_t option, bool& inverted,
                          tStatus2&) override;

    // The conversion of this link alone, forward being towards the child. Both toggle `inverted` when they reverse the
    // order of values.
    virtual double scaleForward(double value, uint32_t boundKind, uint32_t option, bool& inverted, tStatus2&) = 0;
    virtual double scaleInverse(double value, uint32_t boundKind, uint32_t option, bool& inverted, tStatus2&) = 0;

protected:
    void _bindParentScaler(nKVEXL200::iChannelExpert* parent, tStatus2&);
    virtual iChannelExpertScaler* _findChildScaler(tStatus2&) = 0;
    // Looks for the next scaler below at its first use, because the chain isn't whole when the link is made. It never
    // looks again, so a link must not be asked to scale before all channels are made.
    iChannelExpertScaler* _childScaler(tStatus2&);

    iChannelExpertScaler* _parentScaler = nullptr;

private:
    std::optional<iChannelExpertScaler*> _boundChild; // Empty until it was looked for, and null when there is none.
};

// Tells computeScaling which end of a range the value is.
namespace boundKind
{
inline constexpr uint32_t low = 0;
inline constexpr uint32_t high = 2;
}

// The range of the hardware, in its own units and in those of the user.
struct tScaledRange
{
    double low = 0;
    double high = 0;
    double scaledLow = 0;
    double scaledHigh = 0;
    bool inverted = false; // The scale turns the lower end into the higher one.
};

// Blames the channel's scale for a value that the hardware can't do, if the value does lie in the scaled range. The
// user would otherwise be told that a number is out of a range which holds it. The scale is named if it has a name.
void checkScaledRange(uint32_t id, double current, double desired, const tScaledRange&, nKVEXL200::iChannelExpert&,
                      uint32_t scaleNameID, tStatus2&);

// A link that converts values, such as those of the analog modules.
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

    // Refuses a minimum or maximum that lies outside the hardware's range. The report uses the units of the user, so
    // the scales of the links below are applied first. When they reverse the order, the hardware's lower end is the
    // user's upper one, and the attribute `otherEndID` is blamed.
    void validateScaling(tDoubleAttribute& limit, const tF64kRange& hardware, double tolerance, uint32_t otherEndID,
                         tDirection, tStatus2&);

protected:
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override;
    iChannelExpertScaler* _findChildScaler(tStatus2&) override;

private:
    // Answers the link that the task keeps for the channel. Asked for an attribute, it finds the one that the user set.
    iChannelExpert* lowestLink(tStatus2&);
};

}
