// Tells the user which pins of the module's connector a counter's input is on, by read-only attributes. The names are
// made when the first of them is asked for, and don't follow later changes.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tExpertContext;

class tCIWiringSubExpert final : public tPlatformAllocated
{
public:
    // Whether the ID is that of a wiring attribute. This includes those that only an analog input has: for them
    // getAttributePtr answers null.
    static bool isOfWiring(uint32_t id);

    // Finds the pins of the input terminal.
    void configure(const tExpertContext&, tWideView terminal, tStatus2&);
    iAttribute* getAttributePtr(uint32_t id, tStatus2& status) { return _map.getAttributePtr(id, status); }

private:
    tMIOAttributeMap _map;
    tTextAttribute _accessory{attributes::bridgeAccessoryName};
    tTextAttribute _input{attributes::wiringPositiveInput};
    tTextAttribute _pairedInput{attributes::wiringNegativeInput};
    tTextAttribute _label{attributes::wiringLabel};
    tTextAttribute _connector{attributes::wiringConnectorName};
};

}
