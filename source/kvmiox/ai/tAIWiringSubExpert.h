// Tells the user which terminals a channel's wires go to. The names are made when the first of them is asked for, and
// don't follow later changes.
#pragma once

#include "kvmiox/ai/tAITerminalSubExpert.h"

namespace nKVMRX100
{
struct tConnectorCaps;
struct tKFPXScaledRange;
}

namespace nKVMEX100
{

struct tWiredChannel
{
    tScanlistCodes codes;
    tMeasurement measurement;
    uint32_t bridgeCode;
    const nKVMRX100::tKFPXScaledRange* range; // null before the channel is verified
    tMIOAttributeMap& attributes;
};

class tAIWiringSubExpert final : public tPlatformAllocated
{
public:
    static bool serves(uint32_t id);

    void initialize(const tExpertContext&, tStatus2&);
    bool isBuilt() const { return _isBuilt; }
    void buildTerminalNames(const tWiredChannel&, tStatus2&);
    // Null for a terminal that this connector can't have.
    iAttribute* getWiringAttribute(uint32_t id, tStatus2&);

private:
    // Of the connector's terminals.
    struct tKeys;

    bool _isAvailable(uint32_t id) const;
    void buildForQ177(const tWiredChannel&, tStatus2&);
    void buildForAccessory(const tWiredChannel&, tStatus2&);
    void buildForRingLugs(const tWiredChannel&, tStatus2&);
    void buildForPins(const tWiredChannel&, tStatus2&);
    tKeys keysOf(const tWiredChannel&, tStatus2&);
    void nameInputPins(const tKeys&, const tWiredChannel&, tStatus2&);

    const tExpertContext* _context = nullptr;
    const nKVMRX100::tConnectorCaps* _connector = nullptr;
    tMIOAttributeMap _map;
    bool _isBuilt = false;

    tTextAttribute _bridgeAccessory{attributes::bridgeAccessoryName};
    tTextAttribute _positiveInput{attributes::wiringPositiveInput};
    tTextAttribute _negativeInput{attributes::wiringNegativeInput};
    tTextAttribute _label{attributes::wiringLabel};
    tTextAttribute _accessory{attributes::wiringConnectorName};
    tTextAttribute _positiveVoltage{attributes::wiringPositiveVoltageExcitation};
    tTextAttribute _negativeVoltage{attributes::wiringNegativeVoltageExcitation};
    tTextAttribute _positiveCurrent{attributes::wiringPositiveCurrentExcitation};
    tTextAttribute _negativeCurrent{attributes::wiringNegativeCurrentExcitation};
    tTextAttribute _positiveExternal{attributes::wiringPositiveExternalExcitation};
    tTextAttribute _negativeExternal{attributes::wiringNegativeExternalExcitation};
    tTextAttribute _fifth{attributes::wiringBridgeCompletionOrSense};
};

}
