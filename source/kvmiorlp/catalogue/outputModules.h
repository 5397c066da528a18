// Analog-output modules.
#pragma once

#include "kvmiorlp/catalogue/modules.h"
#include "kvmiorlp/catalogue/placeholderOutputs.h"

namespace nKVMRX100::catalogue
{

constexpr tChannelCaps outputType(const tTerminalConfigList& terminalConfigs,
                                  const tUsageTypeList& usageTypes = usageTypeLists::voltageOutput)
{
    return channelType(channelCapsKind::analogOutput, "nKVMEX100::tKMODCartridgeAODeviceExpert", usageTypes,
                       terminalConfigs);
}

inline constexpr auto referencedOutput = outputType(terminalConfigLists::referenced);
inline constexpr auto differentialOutput = outputType(terminalConfigLists::differential);
inline constexpr auto differential2Output = outputType(terminalConfigLists::differential2);
inline constexpr auto currentOutput = outputType(terminalConfigLists::referenced, usageTypeLists::currentOutput);

// An update takes at least so many ticks of the module's timebase.
constexpr tModuleDraft voltageOutputModule(const char* name, uint32_t productID, uint32_t updateTicks,
                                           const tFirmware& firmware)
{
    tModuleDraft m = analogModule(name, productID);
    m.channels.analogOutput = placeholder::fourOutputs<referencedOutput>;
    m.ao = placeholder::analogOutput;
    m.ao->resolution = 16;
    m.ao->voltageOutput = true;
    m.ao->outputLimits = m.ao->offsetLimits = {-10, 10};
    m.ao->references = {10};
    m.ao->offsets = {0};
    m.ao->updateTicks = updateTicks;
    m.ao->runtimeManager = "nKVMRX100::tKMODCartridgeAORuntimeManager";
    m.module.firmware = firmware;
    m.module.kindEnumeration = placeholder::kindEnumeration::output;
    m.module.functionType = placeholder::functionType::output;
    m.calibration->retrieverClass = "nKVMEX100::tBaseKFPX_AO_DSACalibrationDataRetriever";
    return m;
}

// A module whose outputs drive currents from 0 to 20 mA.
constexpr tModuleDraft currentOutputModule(const char* name, uint32_t productID, uint32_t updateTicks,
                                           const tFirmware& firmware)
{
    tModuleDraft m = voltageOutputModule(name, productID, updateTicks, firmware);
    m.channels.analogOutput = placeholder::fourOutputs<currentOutput>;
    m.ao->voltageOutput = false;
    m.ao->currentOutput = {0, 0.02};
    m.ao->outputLimits = {0, 0.02};
    placeholder::makeCurrentOutput(*m.ao);
    return m;
}

// A module for sound and vibration, which puts out up to 3 V RMS.
constexpr tModuleDraft deltaSigmaOutputModule(const char* name, uint32_t productID, tChannelList outputs)
{
    constexpr double peakOfThreeVoltsRMS = 4.24264068712;
    tModuleDraft m = voltageOutputModule(name, productID, 256, {"kvQ188talsa2firmware", "kvQ188talsa3firmware"});
    m.product.timebaseCaps = &timebase13M1072Hz;
    m.channels.analogOutput = outputs;
    m.ao->format = 3;
    m.ao->resolution = 24;
    m.ao->outputLimits = {-peakOfThreeVoltsRMS, peakOfThreeVoltsRMS};
    m.ao->references = {peakOfThreeVoltsRMS};
    m.ao->idleOutput = true;
    m.ao->actionBit = {3, 0};
    m.ao->soundAndVibration = &placeholder::soundAndVibration;
    m.ao->runtimeManager = "nKVMRX100::tKMODCartridgeDSA_AORuntimeManager";
    m.ao->timingExpert = "nKVMEX100::tKMODCartridgeAO_DSATimingExpert";
    m.ao->watchdogSupervisor = "nKVMRX100::tKMODCartridgeAO_DSAWatchdogSupervisor";
    m.module.functionType = placeholder::functionType::deltaSigmaOutput;
    return m;
}

constexpr auto q188 = [] {
    auto m = deltaSigmaOutputModule("kMOD-Q188", specialValue::variantProductID,
                                    placeholder::twoOutputs<differential2Output>);
    sellVariant(m, "BNC", 0x77CF);
    return m;
}();

constexpr auto q188MiniXLR =
    deltaSigmaOutputModule("kMOD-Q188 (Mini XLR)", 0x77D0, placeholder::twoOutputs<differentialOutput>);

constexpr auto q189 = voltageOutputModule(
    "kMOD-Q189", 0x7998, 80,
    {"kvQ189talsa2firmware", "kvQ189talsa3firmware", "kvQ189stattalsa2firmware", "kvQ189stattalsa3firmware"});
constexpr auto q190 =
    voltageOutputModule("kMOD-Q190", 0x71B4, 800, sameInControllers("kvQAOxtalsa2firmware", "kvQ190stattalsafirmware"));
constexpr auto q191 = voltageOutputModule("kMOD-Q191", 0x72C3, 3200,
                                          sameInControllers("kvQAOxtalsa2firmware", "kvQ191stattalsafirmware"));
constexpr auto q192 =
    currentOutputModule("kMOD-Q192", 0x72C4, 800, sameInControllers("kvQAOxtalsa2firmware", "kvQ192stattalsafirmware"));
constexpr auto q193 = currentOutputModule("kMOD-Q193", 0x78B5, 3332,
                                          sameInControllers("kvQ193talsa2firmware", "kvQ193stattalsafirmware"));

constexpr auto q194 = [] {
    auto m = voltageOutputModule("kMOD-Q194", 0x74E6, 800,
                                 sameInControllers("kvQ194talsa2firmware", "kvQ194stattalsafirmware"));
    m.channels.analogOutput = placeholder::fourOutputs<differentialOutput>;
    return m;
}();

constexpr auto q103 = voltageOutputModule("bdFPX-Q103", 0x7A48, 800, placeholder::firmwareOfQ190);
constexpr auto q238 = voltageOutputModule("KTS-Q238", 0x7AD6, 800, placeholder::firmwareOfQ190);
constexpr auto q242 = disabled(voltageOutputModule("KTS-Q242", 0x7ADD, 800, placeholder::firmwareOfQ190));

}
