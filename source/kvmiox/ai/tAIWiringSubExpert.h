// Tells the user to which terminals of the module's connector a channel's wires go, by a read-only attribute for each
// wire. The names are made when the first of them is asked for, and don't follow later changes. Most tasks never ask,
// so the channel makes this object only then.
#pragma once

#include "kvmiox/ai/tAITerminalSubExpert.h"

namespace nKVMRX100
{
struct tConnectorCaps;
struct tKFPXScaledRange;
}

namespace nKVMEX100
{

// All that decides how a channel is wired.
struct tWiredChannel
{
    tScanlistCodes codes;
    tMeasurement measurement;
    uint32_t bridgeCode;
    const nKVMRX100::tKFPXScaledRange* range; // This is null before the channel is verified.
    tMIOAttributeMap& attributes;
};

class tAIWiringSubExpert final : public tPlatformAllocated
{
public:
    // Whether the ID is that of a wiring attribute.
    static bool serves(uint32_t id);

    void initialize(const tExpertContext&, tStatus2&);
    bool isBuilt() const { return _isBuilt; }
    void buildTerminalNames(const tWiredChannel&, tStatus2&);
    // Answers null for a terminal that this connector can't have.
    iAttribute* getWiringAttribute(uint32_t id, tStatus2&);

private:
    // The connector's terminals are found by key, and these are the keys of one channel's.
    struct tKeys;

    bool _isAvailable(uint32_t id) const;
    // Each of these makes the names for one kind of connector.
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
    // The fifth wire completes a bridge, or senses its excitation.
    tTextAttribute _fifth{attributes::wiringBridgeCompletionOrSense};
};

}
