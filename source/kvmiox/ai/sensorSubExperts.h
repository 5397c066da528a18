// The small parts of an analog-input channel that fit its front end to a sensor: coupling, shunt, wires and bridge.
#pragma once

#include "kvmior/records/analogInputRecords.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

// Whether the module passes the constant part of a signal (DC) or only its changes (AC).
struct tAICouplingSubExpert
{
    // Refuses a coupling that doesn't go with the excitation, and answers whether the channel is AC coupled.
    bool verifyCoupling(const nKVMRX100::tModuleAICaps&, const nKVMRX100::tExcitationCapsEntry&, tStatus2&);

    tEnumAttribute coupling{attributes::aiCoupling};
};

// The shunt over which a current is measured.
struct tAICurrentSubExpert
{
    // Answers one of tKFPXQ158Enums::shuntCode, or 0 for any other location.
    uint32_t getShuntCode() const;

    tDoubleAttribute shuntValue{attributes::currentShuntValue};
    tEnumAttribute shuntLocation{attributes::currentShuntLocation};
};

// The wires by which a resistance is connected.
struct tAIResistanceSubExpert
{
    // Answers their number, and refuses one that the module doesn't offer for this type of measurement.
    int32_t coerceResistanceConfiguration(const nKVMRX100::tResistanceCaps&, uint32_t typeIndex, tStatus2&) const;

    tEnumAttribute wires{attributes::resistanceConfiguration};
};

// The bridge of a strain gage or a similar sensor.
struct tAIBridgeSubExpert
{
    auto attributeList() { return listOf(&type, &configuration, &setting, &shuntCalibration, &completionResistance); }

    // Answers the bridgeCode by which records and ranges know the configuration.
    uint32_t getBridgeConfigurationCode() const;
    // Whether the module measures only the resistance of the gage, so that the driver has to calculate what the whole
    // bridge would give (softwareQuarterBridge.h).
    bool isCompletedInSoftware(const nKVMRX100::tModuleAICaps&, uint32_t measurementKind) const;
    // Writes the bridge's share of the front end's record. Coupling and input source both say whether the input is
    // grounded, so the one that wasn't set follows the other, and two that contradict each other are refused.
    void coordinateBridgeInput(const nKVMRX100::tModuleAICaps&, tTextAttribute& inputSource, tEnumAttribute& coupling,
                               nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel&, tStatus2&);

    tEnumAttribute type{attributes::strainGageBridgeType};
    tEnumAttribute configuration{attributes::bridgeConfiguration};
    tU32Attribute setting{attributes::bridgeSetting};
    tEnumAttribute shuntCalibration{attributes::shuntCalibrationSelect};
    tDoubleAttribute completionResistance{attributes::quarterBridgeResistance};
};

}
