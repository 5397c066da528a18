// A record claims the hardware that it sets up by a tGeneralIdentifier: the GUID of a device, one of these names, and
// an index. As long as its runtime is committed, another one that claims the same is refused, unless the device lets
// them share it. The driver's side knows its hardware by the names, so their spelling is fixed.
#pragma once

#include <string_view>

namespace nKVMRX100::resourceNames
{

// Blocks of a module's digital engine, and the filter of its lines. They belong to the chassis, under the physical slot
// index.
inline constexpr std::string_view cartridgeSPI = "kMODCartridgeSPI";
inline constexpr std::string_view cartridgeHSI = "kMODCartridgeHSI";
inline constexpr std::string_view cartridgeMiscellaneous = "kMODCartridgeMiscellaneous";
inline constexpr std::string_view cartridgeProcessor = "kMODCartridgeProcessor";
inline constexpr std::string_view cartridgeDataMemory = "kMODCartridgeDataMemory";
inline constexpr std::string_view cartridgeActionBit = "kMODCartridgeActionBit";
inline constexpr std::string_view cartridgeTimer = "kMODCartridgeTimer";
inline constexpr std::string_view cartridgeLineFilter = "kMODCartridgeLineFilterPrimitive";

// What a module has only once. It belongs to the module, under index 0.
inline constexpr std::string_view aiScanningFrontEnd = "AIScanningFrontEnd";
inline constexpr std::string_view aiTimingController = "AITimingController";
inline constexpr std::string_view analogTrigger = "AnalogTrigger";
inline constexpr std::string_view aoScanlist = "AOScanlist";
inline constexpr std::string_view aoWatchdog = "AOWatchdog";
inline constexpr std::string_view ciCounter = "CICounter";
inline constexpr std::string_view cartridgeDIODirection = "kMODCartridgeDIODirection";
inline constexpr std::string_view eeprom = "tEEPROM";
inline constexpr std::string_view removal = "Removal";
inline constexpr std::string_view tedsCommunicator = "TEDSCommunicator";

// Parts of a module that are numbered: its converters by channel, its serial ports by port.
inline constexpr std::string_view aoDAC = "AO_DAC";
inline constexpr std::string_view cartridgeSerialDIO = "kMODCartridgeSerialDIOPrim";

// Timing engines, under their number, and what goes with an engine. A module has the first four too, once each.
inline constexpr std::string_view aiSubsystem = "AISubsystem";
inline constexpr std::string_view ciSubsystem = "CISubsystem";
inline constexpr std::string_view inputSubsystem = "InputSubsystem";
inline constexpr std::string_view aoTiming = "AOTiming";
inline constexpr std::string_view cdiTiming = "CDITiming";
inline constexpr std::string_view cdoTiming = "CDOTiming";
inline constexpr std::string_view inputHWTSPController = "InputHWTSPControllerPrimitive";
inline constexpr std::string_view outputHWTSPController = "OutputHWTSPControllerPrimitive";
inline constexpr std::string_view inputRoutableResource = "InputRoutableResource";

// How a chassis moves samples.
inline constexpr std::string_view dmaAdaptor = "kMODDMAAdaptor";
inline constexpr std::string_view tandemEndpointManager = "TandemEndpointManager";
inline constexpr std::string_view cdiDMATransfer = "CDI_DMATransfer";
inline constexpr std::string_view cdoDMATransfer = "CDO_DMATransfer";

// The digital ports of a chassis, and the detection of changes on them.
inline constexpr std::string_view changeDetection = "ChangeDetectionPrim";
inline constexpr std::string_view multiChangeDetection = "kMODMultiChangeDetection";
inline constexpr std::string_view immedDigLatching = "ImmedDigLatchingPrim";
inline constexpr std::string_view doPriming = "DOPriming";
inline constexpr std::string_view staticDOPriming = "StaticDOPriming";

// What keeps chassis and modules in step. The driver picks one that is free, and is asked later which it was.
inline constexpr std::string_view aoSyncPulseChangeDetection = "AOSyncPulseChangeDetection";
inline constexpr std::string_view chassisSyncPulseGenerator = "kMODChassisSyncPulseGenerator";
inline constexpr std::string_view timestamp = "Timestamp";
inline constexpr std::string_view timeTrigger = "TimeTrigger";

// The watchdog of a chassis.
inline constexpr std::string_view chassisWatchdogTimer = "kMODChassisWatchdogTimer";

// The driver's side knows these as well, but no record of this library names one of them.
inline constexpr std::string_view calibrationPWM = "CalibrationPWM";
inline constexpr std::string_view temperatureSensor = "TemperatureSensor";
inline constexpr std::string_view aiDeviceFIFO = "AIDeviceFIFO";
inline constexpr std::string_view aiImmediateTransfer = "AIImmediateTransfer";
inline constexpr std::string_view aiDMATransfer = "AI_DMATransfer";
inline constexpr std::string_view aiWaitForNextSampleClock = "AI_WFNSCPrimitive";
inline constexpr std::string_view aoGroundReference = "AOGroundRef";
inline constexpr std::string_view aoMappedIO = "AOMappedIO";
inline constexpr std::string_view tandemTCPManager = "TandemTCPManager";
inline constexpr std::string_view cartridgeDetection = "kMODCartridgeDetection";
inline constexpr std::string_view cartridgeSyncPulse = "kMODCartridgeSyncPulse";
inline constexpr std::string_view cartridgeTerminal = "kMODCartridgeTerminal";
inline constexpr std::string_view ioPortStream = "ioPortStreamResource";
inline constexpr std::string_view streamFPGACreator = "streamFpgaPrimCreator";
inline constexpr std::string_view cdiFIFO = "CDI_FIFO";
inline constexpr std::string_view cdiImmediateTransfer = "CDIImmediateTransfer";
inline constexpr std::string_view cdoFIFO = "CDO_FIFO";
inline constexpr std::string_view cdoImmediateTransfer = "CDOImmediateTransfer";
inline constexpr std::string_view immedDigWriteRedirector = "ImmedDigWriteRedirector";
inline constexpr std::string_view immedDigLatched = "ImmedDigLatchedPrim";
inline constexpr std::string_view doMappedIO = "DOMappedIO";
inline constexpr std::string_view tmx5ImmedDig = "TMX5ImmedDigPrim";
inline constexpr std::string_view triggerMappedIO = "TriggerMappedIO";
inline constexpr std::string_view frequencyOutput = "FREQ OUT";
inline constexpr std::string_view merrowLineFilter = "tMerrowLineFilterPrimitive";
inline constexpr std::string_view tandemMessagePersistence = "TandemMessagePersistence";
inline constexpr std::string_view watchdogDirection = "WatchdogDirectionResource";
inline constexpr std::string_view qerno = "QernoResource";

}
