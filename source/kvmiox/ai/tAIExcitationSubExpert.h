// The voltage or current that feeds a channel's sensor: picks it from what the module offers, and tells by how much it
// scales the signal.
#pragma once

#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/ai/tAITerminalSubExpert.h"

namespace nKVMEX100
{

// A front end that measures a ratio, ohms or amperes gives the channel's volts when multiplied by this.
struct tExcitationScale
{
    bool scalesRange = false;
    double requested = 0;
    double coerced = 0;
};

class tAIExcitationSubExpert
{
public:
    using tEntry = nKVMRX100::tExcitationCapsEntry;

    void initialize(const nKVMRX100::tModuleAICaps&, tMIOAttributeMap&, tStatus2&);

    void coerceExcitation(const tMeasurement&, tStatus2&);
    const tEntry* chosenEntry() const { return _chosen; }
    const tExcitationScale& scale() const { return _scale; }

    void verifyModuleExcitation(bool isFirst, const tEntry*& common, tStatus2&) const;

    tDoubleAttribute valueForScaling{attributes::excitationValueForScaling};
    tEnumAttribute dcOrAC{attributes::excitationDCorAC};
    tEnumAttribute source{attributes::excitationSource};
    tDoubleAttribute value{attributes::excitationValue};
    tEnumAttribute voltageOrCurrent{attributes::excitationVoltageOrCurrent};
    tEnumAttribute idleBehavior{attributes::excitationIdleOutputBehavior};
    tU32Attribute setting{attributes::excitationSetting};

private:
    using tCandidates = decltype(nKVMRX100::tExcitationCaps::supported);

    auto attributeList()
    {
        return listOf(&valueForScaling, &dcOrAC, &source, &value, &voltageOrCurrent, &idleBehavior, &setting);
    }

    void chooseNone(tExcitationScale, tStatus2&);
    void chooseOffered(const tMeasurement&, tStatus2&);
    const tEntry* chooseInternal(const tCandidates&, double requested, int16_t unit, tStatus2&) const;
    void refuseSource(const tCandidates&, tStatus2&) const;
    void refuseUnit(const tCandidates&, tStatus2&) const;
    void refuseValue(const tCandidates&, int16_t unit, tStatus2&) const;
    void checkIdleBehavior(tStatus2&) const;

    const nKVMRX100::tModuleAICaps* _ai = nullptr;
    const tEntry* _chosen = nKVMRX100::excitations::empty;
    tExcitationScale _scale;
};

}
