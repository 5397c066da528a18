// The front end of an analog input module, and its trigger circuit.
#pragma once

#include "kvmior/records/recordParts.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100
{

struct tAIScanningFrontEndSettings : tSettingsRecord<tAIScanningFrontEndSettings>
{
    struct tFrontEndChannel
    {
        tKFPXScaledRange range = plusMinus(10, rangeUnit::volts);
        int32_t terminalCode = 0;
        int32_t physicalChannel = 257;
        int32_t acCoupled = 0;
        tFilterSettingsBlock filter;
        uint32_t autoZeroCode = 0;
        int32_t bridgeConfiguration = 4; // 4: no bridge
        uint32_t bridgeSetting = 0;
        uint32_t bridgeGrounded = 0;
        uint32_t thresholdErrorsReported = 0;
        uint32_t lowerThresholdCode = 0;
        uint32_t upperThresholdCode = 0;
        uint32_t leadOffsetSwitch = 0;
        uint32_t channelOption = 0;
        uint32_t moduleOption = 0; // the same for all channels
        int32_t excitationKind = 0;
        tKFPXScaledQuantity excitation{0, 0, rangeUnit::volts};
        int32_t measurementType = 45; // a row of the table of measurements; 45 is behind its end
        int32_t resistanceConfiguration = 0;
        int32_t excitationIdleBehavior = values::idleOutputBehavior::leftOn;
        uint32_t filterEnabled = 0;
        tVector<uint32_t> calibrationWords;
        void fields(tFields& f)
        {
            f(range.low.mantissa, range.low.exponent, range.low.unit);
            f(range.high.mantissa, range.high.exponent, range.high.unit);
            f(terminalCode, physicalChannel, acCoupled, filter, autoZeroCode);
            f(bridgeConfiguration, bridgeSetting, bridgeGrounded, thresholdErrorsReported, lowerThresholdCode,
              upperThresholdCode, leadOffsetSwitch, channelOption, moduleOption);
            f(excitationKind, excitation.mantissa, excitation.exponent, excitation.unit);
            f(measurementType, resistanceConfiguration, excitationIdleBehavior, filterEnabled, calibrationWords);
        }
    };
    // Of modules that also supply power.
    struct tPowerOutput
    {
        uint32_t voltageCode = 0;
        uint32_t currentCode = 0;
        uint32_t outputSetting = 1;
        uint32_t idleBehavior = values::idleOutputBehavior::leftOn;
        uint32_t sense = 16095;
        uint32_t reset = 0;
        uint32_t isCalibrating = 0;
        uint32_t readsTemperature = 0;
        void fields(tFields& f)
        {
            f(voltageCode, currentCode, outputSetting, idleBehavior, sense, reset, isCalibrating, readsTemperature);
        }
    };
    struct tFrontEndConfiguration
    {
        tVector<tFrontEndChannel> channels; // in scan order
        int32_t timingModeCode = 0;
        uint32_t conversionNanoseconds = 0;
        uint32_t slowMode = 0;
        uint32_t idleTicks = 8;
        uint32_t conversionFlag = 0; // cleared by some steps of a calibration
        uint16_t capabilityWord = 0;
        tPowerOutput power;
        void fields(tFields& f)
        {
            f(channels, timingModeCode, conversionNanoseconds, slowMode, idleTicks, conversionFlag, capabilityWord,
              power);
        }
    };

    tFrontEndConfiguration frontEnd;
    tIdentifierWordsRecord module;
    void fields(tFields& f) { f(frontEnd, module); }
};

struct tAnalogTriggerSettings : tSettingsRecord<tAnalogTriggerSettings>
{
    int32_t enabled = 0;
    int32_t mode = 0; // 0 below a level, 1 above it, 2 window, 3 above with hysteresis, 4 below with hysteresis
    uint32_t upperCode = 0;
    uint32_t lowerCode = 0;
    int32_t acCoupled = 0;
    uint32_t reserved = 0;
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    tGeneralIdentifier resource;
    void fields(tFields& f)
    {
        f(enabled, mode, upperCode, lowerCode, acCoupled, reserved, miscID, processorID, spiID, resource);
    }
};

}
