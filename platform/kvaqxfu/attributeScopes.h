// Where in a task an attribute is looked for, and how one is set and read without knowing its type. Users name a scope
// with onChannels(), onTiming() or onDevice().
#pragma once

#include "kvaqxfu/tAttribute.h"
#include "kvaqxfu/tValue.h"

#include <functional>

namespace nKVSYN100
{
class iMultiDeviceAttributeAccessor;
}

namespace nKVEXL200
{

class tExpertTree;
class tTaskChannels;

// A kind of place, and the names of channels or devices in it. No name means all of them.
struct tAttributeScope
{
    enum tKind
    {
        channels,
        // A single channel or line, whose name isn't read as a list.
        oneChannel,
        timing,
        device,
        anywhere
    };

    bool operator==(const tAttributeScope&) const = default;

    tKind kind;
    tWideView names;
};

// The channels of a list such as "mod1/ai0:3", or all of the user's. Lines of a digital channel can be named too.
inline tAttributeScope onChannels(tWideView names = {})
{
    return {tAttributeScope::channels, names};
}

// The timing of one device, or of every chassis.
inline tAttributeScope onTiming(tWideView device = {})
{
    return {tAttributeScope::timing, device};
}

// A device as a whole, or every chassis.
inline tAttributeScope onDevice(tWideView device = {})
{
    return {tAttributeScope::device, device};
}

// The first of these places that has the attribute: channels, timing of chassis, timing of modules, chassis, modules.
inline constexpr tAttributeScope anywhere{tAttributeScope::anywhere, {}};

// Gets each attribute, and the narrowest scope that leads to it. What belongs to the task as a whole keeps a scope
// without a name. The search goes on until the visitor answers false.
using tAttributeVisitor = std::function<bool(iAttribute&, const tAttributeScope& holder)>;

// Visits all attributes that a scope leads to. One that the scope lacks is attributeNotSupported. In a task over
// several chassis the accessor tells which of them are meant.
void forEachAttribute(const tAttributeScope&, uint32_t id, const tExpertTree&, const tTaskChannels&,
                      nKVSYN100::iMultiDeviceAttributeAccessor*, tStatus2&, const tAttributeVisitor&);

// Sets an attribute of any type. Answers whether anything was changed. A fraction, or a number that the type can't
// hold, is valueOutOfRange.
bool setAttributeByUser(iAttribute&, const nKVVLU100::iValue&, tStatus2&);
// Forgets what was asked of an attribute of any type. Answers whether that went well.
bool resetAttributeToDefault(iAttribute&, tStatus2&);
// Reads an attribute of any type.
nKVVLU100::iValue getAttributeValue(iAttribute&, tStatus2&);

// What was asked of an attribute before a change, and what had been made of it.
class tFormerWish
{
public:
    tFormerWish(iAttribute&, tStatus2&);
    // Asks for the same again, of which the attribute may make something else now.
    void askAgain(tStatus2&);
    // Takes the change back, if there was one.
    void restore(tStatus2&);
    bool allocationFailed() const { return lacksMemory(_desired) || lacksMemory(_current); }

private:
    iAttribute* _attribute;
    uint32_t _state;
    bool _verified;
    nKVVLU100::iValue _desired = 0, _current = 0;
};

}
