// Turns the levels of an analog trigger, given in the units of its source channel, into the codes of the module's
// trigger, and tells which levels these codes really stand for.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/attributeAccess.h"

namespace nKVEXL200
{
class iChannelExpertScaler;
}

namespace nKVMEX100
{

class tKMODCartridgeAIChannelExpert;
struct tExpertContext;

struct tCoercedLevel
{
    // Whether the module watches for a rising signal. A scale that turns values round turns this round too.
    bool above = true;
    uint16_t comparatorCode = 0;
    int16_t sampleCode = 0;
    // The second threshold of a comparator. A module that compares samples has the distance from sampleCode here.
    uint16_t hysteresisCode = 0;
    // The level that the codes stand for, in the unit of the channel.
    double level = 0;
    // The hysteresis that the codes stand for, in the unit of the channel.
    double hysteresis = 0;
};

struct tCoercedWindow
{
    int32_t condition = 0;
    uint16_t upperCode = 0;
    uint16_t lowerCode = 0;
    double top = 0;
    double bottom = 0;
};

// Converts the levels of a trigger on one source.
class tTriggerThresholds
{
public:
    // What an attribute, or one element of it, asks for.
    struct tRequest
    {
        uint32_t id;
        double desired;
        double current;
        bool isSetByUser;
    };

    // The channel is null for a source that isn't a channel of the task.
    tTriggerThresholds(const tExpertContext& module, tKMODCartridgeAIChannelExpert*, tStatus2&);

    tCoercedLevel coerceLevel(bool above, const tRequest& level, const tRequest& hysteresis, tStatus2&) const;
    tCoercedWindow coerceWindow(int32_t condition, const tRequest& top, const tRequest& bottom, tStatus2&) const;

private:
    // A threshold at the module's input, and its code.
    struct tStep
    {
        uint16_t code = 0;
        double value = 0;
    };

    double toInput(double value, bool& inverted, tStatus2&) const;
    double toChannelUnits(double value, tStatus2&) const;
    double limitInChannelUnits(double value, uint32_t boundKind, tStatus2&) const;
    nKVMRX100::tLimits reachInChannelUnits(tStatus2&) const;

    double checkedLevel(const tRequest&, bool& inverted, tStatus2&) const;
    double checkedHysteresisLevel(bool above, const tRequest& level, const tRequest& hysteresis, double inputLevel,
                                  bool aboveAtInput, tStatus2&) const;
    void blameScale(const tRequest&, tStatus2&) const;
    void reportOutOfRange(const tRequest&, nKVMRX100::tLimits allowed, tStatus2&) const;

    tStep nearestComparatorStep(double value, tStatus2&) const;
    void toSampleCodes(double& level, double& hysteresisLevel, tCoercedLevel&, tStatus2&) const;

    const tExpertContext& _module;
    const nKVMRX100::tAnalogTriggerCaps& _caps;
    tKMODCartridgeAIChannelExpert* _channel;
    nKVEXL200::iChannelExpertScaler* _scaler = nullptr;
    const nKVMRX100::tKFPXScaledRange* _chosenRange = nullptr;
    tF64kRange _codes;
    tF64kRange _sourceRange;
    // The levels at the module's input that have a code.
    nKVMRX100::tLimits _reach;
};

}
