// The small parts of an analog-input channel that fit its front end to a sensor: coupling, shunt, wires and bridge.
#pragma once

#include "kvmior/records/analogInputRecords.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

struct tAICouplingSubExpert
{
    // Answers whether the channel is AC coupled.
    bool verifyCoupling(const nKVMRX100::tModuleAICaps&, const nKVMRX100::tExcitationCapsEntry&, tStatus2&);

    tEnumAttribute coupling{attributes::aiCoupling};
};

struct tAICurrentSubExpert
{
    // One of tKFPXQ158Enums::shuntCode, or 0.
    uint32_t getShuntCode() const;

    tDoubleAttribute shuntValue{attributes::currentShuntValue};
    tEnumAttribute shuntLocation{attributes::currentShuntLocation};
};

struct tAIResistanceSubExpert
{
    // Answers the number of wires.
    int32_t coerceResistanceConfiguration(const nKVMRX100::tResistanceCaps&, uint32_t typeIndex, tStatus2&) const;

    tEnumAttribute wires{attributes::resistanceConfiguration};
};

struct tAIBridgeSubExpert
{
    auto attributeList() { return listOf(&type, &configuration, &setting, &shuntCalibration, &completionResistance); }

    // A bridgeCode.
    uint32_t getBridgeConfigurationCode() const;
    // Such a module measures the resistance of the gage, and the rest of the bridge is calculated.
    bool isCompletedInSoftware(const nKVMRX100::tModuleAICaps&, uint32_t measurementKind) const;
    // Coupling and input source both say whether the input is grounded: the one that wasn't set follows the other.
    void coordinateBridgeInput(const nKVMRX100::tModuleAICaps&, tTextAttribute& inputSource, tEnumAttribute& coupling,
                               nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel&, tStatus2&);

    tEnumAttribute type{attributes::strainGageBridgeType};
    tEnumAttribute configuration{attributes::bridgeConfiguration};
    tU32Attribute setting{attributes::bridgeSetting};
    tEnumAttribute shuntCalibration{attributes::shuntCalibrationSelect};
    tDoubleAttribute completionResistance{attributes::quarterBridgeResistance};
};

}
