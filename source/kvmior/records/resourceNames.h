// The names in a tGeneralIdentifier. The driver's side knows its hardware by them, so their spelling is fixed.
#pragma once

#include <string_view>

namespace nKVMRX100::resourceNames
{

inline constexpr std::string_view analogTrigger = "AnalogTrigger";
inline constexpr std::string_view calibrationPWM = "CalibrationPWM";
inline constexpr std::string_view temperatureSensor = "TemperatureSensor";
inline constexpr std::string_view aiScanningFrontEnd = "AIScanningFrontEnd";
inline constexpr std::string_view aiTimingController = "AITimingController";
inline constexpr std::string_view aiDeviceFIFO = "AIDeviceFIFO";
inline constexpr std::string_view aiImmediateTransfer = "AIImmediateTransfer";
inline constexpr std::string_view aiSubsystem = "AISubsystem";
inline constexpr std::string_view aiDMATransfer = "AI_DMATransfer";
inline constexpr std::string_view aiWaitForNextSampleClock = "AI_WFNSCPrimitive";
inline constexpr std::string_view inputHWTSPController = "InputHWTSPControllerPrimitive";
inline constexpr std::string_view inputSubsystem = "InputSubsystem";
inline constexpr std::string_view inputRoutableResource = "InputRoutableResource";
inline constexpr std::string_view aoDAC = "AO_DAC";
inline constexpr std::string_view aoGroundReference = "AOGroundRef";
inline constexpr std::string_view aoTiming = "AOTiming";
inline constexpr std::string_view aoSyncPulseChangeDetection = "AOSyncPulseChangeDetection";
inline constexpr std::string_view aoScanlist = "AOScanlist";
inline constexpr std::string_view outputHWTSPController = "OutputHWTSPControllerPrimitive";
inline constexpr std::string_view aoMappedIO = "AOMappedIO";
inline constexpr std::string_view aoWatchdog = "AOWatchdog";
inline constexpr std::string_view tandemTCPManager = "TandemTCPManager";
inline constexpr std::string_view cartridgeActionBit = "kMODCartridgeActionBit";
inline constexpr std::string_view cartridgeDataMemory = "kMODCartridgeDataMemory";
inline constexpr std::string_view cartridgeDetection = "kMODCartridgeDetection";
inline constexpr std::string_view cartridgeDIODirection = "kMODCartridgeDIODirection";
inline constexpr std::string_view cartridgeHSI = "kMODCartridgeHSI";
inline constexpr std::string_view cartridgeMiscellaneous = "kMODCartridgeMiscellaneous";
inline constexpr std::string_view cartridgeProcessor = "kMODCartridgeProcessor";
inline constexpr std::string_view cartridgeSerialDIO = "kMODCartridgeSerialDIOPrim";
inline constexpr std::string_view cartridgeSPI = "kMODCartridgeSPI";
inline constexpr std::string_view cartridgeSyncPulse = "kMODCartridgeSyncPulse";
inline constexpr std::string_view cartridgeTerminal = "kMODCartridgeTerminal";
inline constexpr std::string_view cartridgeTimer = "kMODCartridgeTimer";
inline constexpr std::string_view chassisSyncPulseGenerator = "kMODChassisSyncPulseGenerator";
inline constexpr std::string_view dmaAdaptor = "kMODDMAAdaptor";
inline constexpr std::string_view multiChangeDetection = "kMODMultiChangeDetection";
inline constexpr std::string_view ioPortStream = "ioPortStreamResource";
inline constexpr std::string_view streamFPGACreator = "streamFpgaPrimCreator";
inline constexpr std::string_view cdiDMATransfer = "CDI_DMATransfer";
inline constexpr std::string_view cdiFIFO = "CDI_FIFO";
inline constexpr std::string_view cdiImmediateTransfer = "CDIImmediateTransfer";
inline constexpr std::string_view cdiTiming = "CDITiming";
inline constexpr std::string_view cdoDMATransfer = "CDO_DMATransfer";
inline constexpr std::string_view cdoFIFO = "CDO_FIFO";
inline constexpr std::string_view cdoImmediateTransfer = "CDOImmediateTransfer";
inline constexpr std::string_view immedDigWriteRedirector = "ImmedDigWriteRedirector";
inline constexpr std::string_view cdoTiming = "CDOTiming";
inline constexpr std::string_view immedDigLatching = "ImmedDigLatchingPrim";
inline constexpr std::string_view immedDigLatched = "ImmedDigLatchedPrim";
inline constexpr std::string_view doMappedIO = "DOMappedIO";
inline constexpr std::string_view doPriming = "DOPriming";
inline constexpr std::string_view staticDOPriming = "StaticDOPriming";
inline constexpr std::string_view tmx5ImmedDig = "TMX5ImmedDigPrim";
inline constexpr std::string_view triggerMappedIO = "TriggerMappedIO";
inline constexpr std::string_view changeDetection = "ChangeDetectionPrim";
inline constexpr std::string_view ciSubsystem = "CISubsystem";
inline constexpr std::string_view ciCounter = "CICounter";
inline constexpr std::string_view frequencyOutput = "FREQ OUT";
inline constexpr std::string_view merrowLineFilter = "tMerrowLineFilterPrimitive";
inline constexpr std::string_view cartridgeLineFilter = "kMODCartridgeLineFilterPrimitive";
inline constexpr std::string_view eeprom = "tEEPROM";
inline constexpr std::string_view tandemEndpointManager = "TandemEndpointManager";
inline constexpr std::string_view tedsCommunicator = "TEDSCommunicator";
inline constexpr std::string_view chassisWatchdogTimer = "kMODChassisWatchdogTimer";
inline constexpr std::string_view tandemMessagePersistence = "TandemMessagePersistence";
inline constexpr std::string_view watchdogDirection = "WatchdogDirectionResource";
inline constexpr std::string_view removal = "Removal";
inline constexpr std::string_view timestamp = "Timestamp";
inline constexpr std::string_view timeTrigger = "TimeTrigger";
inline constexpr std::string_view qerno = "QernoResource";

}
