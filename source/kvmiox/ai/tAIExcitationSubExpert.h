// The voltage or current that feeds a channel's sensor. This picks it from what the module offers, and tells by how
// much it scales the signal.
#pragma once

#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/ai/tAITerminalSubExpert.h"

namespace nKVMEX100
{

// The factor between what the front end measures and the channel's volts. For a bridge or a resistance it is the
// excitation, and for a current the resistance of the shunt.
struct tExcitationScale
{
    bool scalesRange = false; // Otherwise the front end measures volts itself, and there is no factor.
    double requested = 0;     // The factor by what the user asked for.
    double coerced = 0;       // The factor by what the module really feeds.
};

class tAIExcitationSubExpert
{
public:
    using tEntry = nKVMRX100::tExcitationCapsEntry;

    void initialize(const nKVMRX100::tModuleAICaps&, tMIOAttributeMap&, tStatus2&);

    // Chooses the excitation for a measurement, or refuses what the user asked for and tells what would be allowed. The
    // next two functions answer the outcome.
    void coerceExcitation(const tMeasurement&, tStatus2&);
    const tEntry* chosenEntry() const { return _chosen; }
    const tExcitationScale& scale() const { return _scale; }

    // Some modules can only feed all their sensors alike. There this refuses an excitation that differs from the one of
    // the channels before, which `common` hands on from channel to channel.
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

    // Serves a measurement that the module never feeds.
    void chooseNone(tExcitationScale, tStatus2&);
    // Serves one that it can feed, by what the user asked for.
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
