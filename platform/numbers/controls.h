// Codes of control operations, one namespace for each kind of receiver: they use the same numbers for different things.
#pragma once

#include <cstdint>

// To a device's driver.
namespace controls::device
{
inline constexpr uint32_t resetDevice = 1;
// The device is left alone between these two: around a reset, or while a network chassis is disconnected.
inline constexpr uint32_t suspendDevice = 2;
inline constexpr uint32_t resumeDevice = 3;
inline constexpr uint32_t initializeDevice = 8;
inline constexpr uint32_t downloadFlash = 10;
inline constexpr uint32_t getProductID = 11;
inline constexpr uint32_t startDevice = 16;
inline constexpr uint32_t getSimulatedFlag = 19;
inline constexpr uint32_t forceFirmwareUpdate = 23;
inline constexpr uint32_t forceBootstrapUpdate = 24;
inline constexpr uint32_t sendModuleMessage = 25;
inline constexpr uint32_t getModuleDetectionMode = 32;
inline constexpr uint32_t isReservationExempt = 58;
inline constexpr uint32_t isResetNeeded = 59;
inline constexpr uint32_t getDMABufferSizes = 68;
inline constexpr uint32_t prepareReset = 72;
inline constexpr uint32_t setSyncConnections = 73;
inline constexpr uint32_t releaseReservation = 74;
inline constexpr uint32_t readTemperatures = 77;
inline constexpr uint32_t reportSyncLoss = 1300;
}

// To the kernel side of module detection.
namespace controls::detection
{
inline constexpr uint32_t createDetectionThread = 1;
inline constexpr uint32_t destroyDetectionThread = 2;
inline constexpr uint32_t beginRuntimeChange = 3;
inline constexpr uint32_t endRuntimeChange = 4;
inline constexpr uint32_t createDetectionThreadForNetwork = 5;
}

// To every supervisor: up in the order commit, prepareStart, start; down by stop, finishStop, uncommit.
namespace controls::supervisor
{
inline constexpr uint32_t commit = 1;
inline constexpr uint32_t start = 2;
inline constexpr uint32_t stop = 3;
inline constexpr uint32_t uncommit = 4;
inline constexpr uint32_t prepareStart = 4100;
inline constexpr uint32_t finishStop = 4101;
}

// To single kinds of primitives.
namespace controls::primitive
{
inline constexpr uint32_t readInputOverflow = 256;
inline constexpr uint32_t setSampleClockDivisor = 257;
inline constexpr uint32_t readOutputStatus1 = 259;
inline constexpr uint32_t readOutputStatus4 = 260;
inline constexpr uint32_t readOutputStatus2 = 261;
inline constexpr uint32_t beginEEPROMRead = 261;
inline constexpr uint32_t readOutputStatus3 = 262;
inline constexpr uint32_t beginEEPROMWrite = 262;
inline constexpr uint32_t endEEPROMAccess = 263;
inline constexpr uint32_t writeEEPROMByte = 264;
inline constexpr uint32_t writeEEPROMBytes = 265;
inline constexpr uint32_t readEEPROMBytes = 266;
inline constexpr uint32_t readEEPROMImage = 267;
inline constexpr uint32_t readEEPROMRange = 268;
inline constexpr uint32_t finishEEPROMWrites = 269;
inline constexpr uint32_t setTristate = 282;
inline constexpr uint32_t getEEPROMSize = 286;
inline constexpr uint32_t hasNoCalibrationCapability = 288;
inline constexpr uint32_t waitForSampleClock = 400;
inline constexpr uint32_t waitForSampleClockTimeout = 401;
inline constexpr uint32_t getWaitInterface = 402;
inline constexpr uint32_t readTEDSBytes = 410;
inline constexpr uint32_t writeTEDSBytes = 411;
inline constexpr uint32_t queryTEDS412 = 412;
inline constexpr uint32_t queryTEDS413 = 413;
inline constexpr uint32_t sendTEDS414 = 414;
inline constexpr uint32_t queryTEDSWord415 = 415;
inline constexpr uint32_t readLineStatus = 420;
inline constexpr uint32_t readModuleStatus = 421;
inline constexpr uint32_t writeLinePeriods = 422;
inline constexpr uint32_t readAIStatus5 = 430;
inline constexpr uint32_t readAIStatus11 = 431;
inline constexpr uint32_t readAIStatus12 = 432;
inline constexpr uint32_t readAIStatus4 = 433;
inline constexpr uint32_t readAIStatus2 = 434;
inline constexpr uint32_t readAIStatus3 = 435;
inline constexpr uint32_t readAIStatus7 = 439;
inline constexpr uint32_t readAIStatus8 = 440;
inline constexpr uint32_t getTimingEngine = 440;
inline constexpr uint32_t readAIStatus6 = 441;
inline constexpr uint32_t readAIStatus9 = 442;
inline constexpr uint32_t readAIStatus1 = 443;
inline constexpr uint32_t readAIStatus10 = 444;
inline constexpr uint32_t getSyncPulseLine = 450;
inline constexpr uint32_t primeOutputsDirectly = 460;
inline constexpr uint32_t primeOutputs = 461;
inline constexpr uint32_t primeOutputsAtStart = 462;
inline constexpr uint32_t finishPortCommit = 463;
inline constexpr uint32_t watchdogOperation1 = 470;
inline constexpr uint32_t watchdogOperation2 = 471;
inline constexpr uint32_t readWatchdogExpired = 472;
inline constexpr uint32_t joinWatchdog = 473;
inline constexpr uint32_t leaveWatchdog = 474;
inline constexpr uint32_t beginOutputStates = 475;
inline constexpr uint32_t endOutputStates = 476;
inline constexpr uint32_t beginBatch = 490;
inline constexpr uint32_t endBatch = 491;
inline constexpr uint32_t writeDataMemory = 703;
inline constexpr uint32_t stopActionBit = 723;
inline constexpr uint32_t startActionBit = 724;
inline constexpr uint32_t updateActionBit = 726;
inline constexpr uint32_t updateActionBitTimed = 727;
inline constexpr uint32_t getDestinationIndex = 1100;
inline constexpr uint32_t readTimestampCounters = 1101;
inline constexpr uint32_t getEventTime = 1102;
inline constexpr uint32_t getSettingsTime = 1103;
inline constexpr uint32_t getSourceIndex = 1200;
inline constexpr uint32_t sendTickTargets = 1400;
inline constexpr uint32_t readTemperatureWord = 1500;
inline constexpr uint32_t getSelfCalibrationConstants = 4105;
inline constexpr uint32_t armAISubsystem = 4106;
inline constexpr uint32_t writePowerFirstSetpoint = 4112;
inline constexpr uint32_t writePowerSecondSetpoint = 4113;
inline constexpr uint32_t writePowerOutputSetting = 4114;
inline constexpr uint32_t readPowerStatus = 4115;
inline constexpr uint32_t writePowerSense = 4116;
inline constexpr uint32_t writePowerSetpointCodeMode = 4117;
inline constexpr uint32_t writePowerSetting4118 = 4118;
inline constexpr uint32_t setFilterTerminals = 0x73746348;
}

// Steps of a supervisor's life, as its state tracker is told them.
namespace controls::transition
{
inline constexpr uint32_t initialize = 4096;
inline constexpr uint32_t bind = 4097;
inline constexpr uint32_t reserve = 4098;
inline constexpr uint32_t configure = 4099;
inline constexpr uint32_t unconfigure = 4102;
inline constexpr uint32_t unreserve = 4103;
inline constexpr uint32_t unbind = 4104;
inline constexpr uint32_t reset = 4105;
}
