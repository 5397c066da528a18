// Codes of control operations, one namespace for each kind of receiver: they use the same numbers for different things.
#pragma once

#include <cstdint>

// To a device's driver.
namespace controls::device
{
inline constexpr uint32_t resetDevice = 1;
inline constexpr uint32_t beginDeviceReset = 2;
inline constexpr uint32_t endDeviceReset = 3;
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
inline constexpr uint32_t getWaitInterface = 402;
inline constexpr uint32_t primeOutputsAtStart = 462;
inline constexpr uint32_t finishPortCommit = 463;
inline constexpr uint32_t beginBatch = 490;
inline constexpr uint32_t endBatch = 491;
inline constexpr uint32_t armAISubsystem = 4106;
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
