// The front end of an analog input module, and its trigger circuit.
#pragma once

#include "kvmior/records/recordParts.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100
{

// Tells a module which channels to convert, in which order, and how to condition the signal of each.
struct tAIScanningFrontEndSettings : tSettingsRecord<tAIScanningFrontEndSettings>
{
    struct tFrontEndChannel
    {
        tKFPXScaledRange range = plusMinus(10, rangeUnit::volts);
        int32_t terminalCode = 0;      // The negative input is switched to this terminal.
        int32_t physicalChannel = 257; // The positive input is switched to this terminal.
        int32_t acCoupled = 0;
        tFilterSettingsBlock filter;
        uint32_t autoZeroCode = 0;       // 0 is never, 1 once before the task, 2 before every scan.
        int32_t bridgeConfiguration = 4; // 4 is no bridge.
        uint32_t bridgeSetting = 0;
        uint32_t bridgeGrounded = 0;
        uint32_t thresholdErrorsReported = 0; // With 1, a signal beyond a threshold counts as a fault.
        uint32_t lowerThresholdCode = 0;      // A comparator has its own codes, with fewer bits than the converter.
        uint32_t upperThresholdCode = 0;
        uint32_t leadOffsetSwitch = 0;
        uint32_t channelOption = 0;
        uint32_t moduleOption = 0; // It is the same for all channels of a module.
        int32_t excitationKind = 0;
        tKFPXScaledQuantity excitation{0, 0, rangeUnit::volts};
        int32_t measurementType = 45;        // It is a position in the table of measurements, and 45 is behind its end.
        int32_t resistanceConfiguration = 0; // This is the number of wires.
        int32_t excitationIdleBehavior = values::idleOutputBehavior::leftOn;
        uint32_t filterEnabled = 0;
        tVector<uint32_t> calibrationWords; // Some modules correct their samples themselves, by these.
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
    // Only modules with a power supply have this.
    struct tPowerOutput
    {
        uint32_t voltageCode = 0;
        uint32_t currentCode = 0;
        uint32_t outputSetting = 1; // 0 leaves the supply off.
        uint32_t idleBehavior = values::idleOutputBehavior::leftOn;
        uint32_t sense = 16095;
        uint32_t reset = 0;
        uint32_t isCalibrating = 0; // It is 1 in the steps of a calibration that are about the supply.
        uint32_t readsTemperature = 0;
        void fields(tFields& f)
        {
            f(voltageCode, currentCode, outputSetting, idleBehavior, sense, reset, isCalibrating, readsTemperature);
        }
    };
    // What the channels of a module share, after the list of the channels themselves.
    struct tFrontEndConfiguration
    {
        tVector<tFrontEndChannel> channels; // They stand in scan order.
        int32_t timingModeCode = 0;         // Some converters have several modes, each with a rate of its own.
        uint32_t conversionNanoseconds = 0; // This is the time of a conversion, with several channels.
        uint32_t slowMode = 0;              // The module converts once for each clock or read, not at its own pace.
        uint32_t idleTicks = 8;             // Some modules keep their pace by idling between two scans.
        uint32_t conversionFlag = 0;        // Some steps of a calibration clear it.
        uint16_t moduleID = 0;              // It comes from the module's EEPROM.
        tPowerOutput power;
        void fields(tFields& f)
        {
            f(channels, timingModeCode, conversionNanoseconds, slowMode, idleTicks, conversionFlag, moduleID, power);
        }
    };

    tFrontEndConfiguration frontEnd;
    tModulePartAddress module;
    void fields(tFields& f) { f(frontEnd, module); }
};

// The comparator of a module, which makes a digital trigger of an analog signal.
struct tAnalogTriggerSettings : tSettingsRecord<tAnalogTriggerSettings>
{
    int32_t enabled = 0;
    int32_t mode = 0; // 0 below a level, 1 above it, 2 window, 3 above with hysteresis, 4 below with hysteresis.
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
