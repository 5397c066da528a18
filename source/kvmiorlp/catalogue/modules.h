// What all modules have in common, and what all analog-input modules do.
#pragma once

#include "kvmiorlp/catalogue/placeholderRanges.h"
#include "kvmiorlp/inputTypes.h"

namespace nKVMRX100::catalogue
{

inline constexpr tBusCaps moduleBus{.kind = busKind::module};
// These clocks pace the converters of modules. Delta-sigma modules can also run on a clock from outside, of up to 13.15
// MHz.
inline constexpr tTimebaseCaps timebase80MHz{.baseRate = clockRate::timebase80MHz,
                                             .secondRate = clockRate::timebase80MHz};
inline constexpr tTimebaseCaps timebase12M8Hz{
    .baseRate = clockRate::timebase12M8Hz, .secondRate = 13.15e6, .deltaSigma = true};
inline constexpr tTimebaseCaps timebase13M1072Hz{
    .baseRate = clockRate::timebase13M1072Hz, .secondRate = 13.15e6, .deltaSigma = true};

constexpr tEEPROMCaps eepromOf(uint32_t size)
{
    return {.supervisor = "nKVMRX100::tKMODCartridgeEEPROMSupervisor",
            .format = 1,
            .runtimeManager = "nKVMRX100::tKMODCartridgeEEPROMRuntimeManager",
            .size = size};
}

inline constexpr tEEPROMCaps usualEEPROM = eepromOf(1024);
inline constexpr tEEPROMCaps largeEEPROM = eepromOf(placeholder::largeEEPROMSize);

inline constexpr tDriverCaps moduleDriver{.initializer = "nKVMRX100::tKMODCartridgeDriverInitializer",
                                          .client = "nKVMRX100::tKMODCartridgeDriverClient"};

inline constexpr tModuleSupervisors moduleSupervisors{.actionBit = "nKVMRX100::tKMODCartridgeActionBitSupervisor",
                                                      .dataMemory = "nKVMRX100::tKMODCartridgeDataMemorySupervisor",
                                                      .fifo = "nKVMRX100::tKMODCartridgeFIFOSupervisor",
                                                      .lineFilter = "nKVMRX100::tKMODCartridgeLineFilterSupervisor",
                                                      .misc = "nKVMRX100::tKMODCartridgeMiscSupervisor",
                                                      .processor = "nKVMRX100::tKMODCartridgeProcessorSupervisor",
                                                      .spi = "nKVMRX100::tKMODCartridgeSPISupervisor",
                                                      .hsi = "nKVMRX100::tKMODCartridgeHSISupervisor",
                                                      .batch = "nKVMRX100::tTandemBatchSupervisor"};

// "kMOD-Q142" is shown as "KV Q142".
constexpr tProductName displayNameOf(const tProductName& moduleName)
{
    return tProductName("KV ") + moduleName.view().substr(moduleName.view().find('-') + 1);
}

// What all modules have, whatever their function. A family begins with this or one of the functions below, and changes
// what is different.
constexpr tModuleDraft bareModule(const char* name, uint32_t productID)
{
    tModuleDraft m = placeholder::module();
    m.product = {.productName = name,
                 .displayName = displayNameOf(name),
                 .productID = productID,
                 .busCaps = &moduleBus,
                 .eepromCaps = &usualEEPROM};
    m.module.modelDesignation = static_cast<uint16_t>(*numberIn(m.product.productName.view()));
    m.module.kindEnumeration = placeholder::kindEnumeration::input;
    m.module.functionType = placeholder::functionType::none;
    m.module.driver = &moduleDriver;
    m.module.supervisors = &moduleSupervisors;
    addVariant(m, placeholder::moduleID(m));
    return m;
}

// A module with converters, which has a clock for them and can be calibrated.
constexpr tModuleDraft analogModule(const char* name, uint32_t productID, const tTimebaseCaps& timebase = timebase80MHz)
{
    tModuleDraft m = bareModule(name, productID);
    m.product.timebaseCaps = &timebase;
    m.calibration = placeholder::calibration;
    m.calibration->storageKind = 1;
    return m;
}

// The same module under another name, without the variants of the first.
constexpr tModuleDraft sisterOf(tModuleDraft m, const char* name, uint32_t productID)
{
    const tModuleDraft sister = bareModule(name, productID);
    m.product.productName = sister.product.productName;
    m.product.displayName = sister.product.displayName;
    m.product.productID = productID;
    m.module.modelDesignation = sister.module.modelDesignation;
    m.module.variants = sister.module.variants;
    return m;
}

// For a product that is served only when a driver parameter allows it.
constexpr tModuleDraft disabled(tModuleDraft m)
{
    m.product.enabled = false;
    return m;
}

// The terminals "PFIn" with these numbers.
template <uint32_t... lines> constexpr std::array pfi{tTerminalName(u"PFI") + lines...};

// Analog input

namespace in = inputTypes;
using rangeUnit::volts;

// The inputs with which a module measures itself, such as its ground or its cold junction.
template <tRun... runs>
constexpr tChannelList internalInputs = channelTable<runDrafts<true, placeholder::internalInputIndex, runs...>>;

inline constexpr tInputSource externalSourceOnly[] = {placeholder::externalChannel};

constexpr tModuleDraft inputModule(const char* name, uint32_t productID, const tTimebaseCaps& timebase = timebase80MHz)
{
    tModuleDraft m = analogModule(name, productID, timebase);
    m.ai = placeholder::analogInput;
    m.ai->isSlow = false;
    m.ai->convertDivisors = {2, noLimit};
    m.ai->inputSources = externalSourceOnly;
    m.ai->frontEndSupervisor = "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor";
    m.ai->subsystemSupervisor = "nKVMRX100::tBaseAISubsystemSupervisor";
    m.ai->timingControllerSupervisor = "nKVMRX100::tKMODCartridgeAITimingControllerSupervisor";
    m.ai->timingExpert = "nKVMEX100::tKMODCartridgeAITimingExpert";
    return m;
}

// Gives the module these ADC timing modes. The fastest of them takes so many ticks of the module's timebase.
constexpr void setTimingModes(tModuleDraft& m, int32_t defaultMode, std::initializer_list<int32_t> modes,
                              uint32_t fastestTicks)
{
    m.ai->timingModes = {defaultMode, placeholder::modeTimes(modes, fastestTicks, m.product.timebaseCaps->baseRate)};
}

// Lets the module measure currents by the voltage on a resistor. Call this after the input limits are set, since those
// of the current follow from them.
constexpr void setShunt(tModuleAICaps& ai, double ohms)
{
    ai.currentMeasurement = {ohms, placeholder::currentLimits(ai.inputLimits, ohms)};
}

}
