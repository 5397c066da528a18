// What a chassis or controller can do. A supervisor, expert or factory is given by its registered class name; null
// means that the product has none.
#pragma once

#include "kvmiorlp/commonCaps.h"

#include <array>

namespace nKVMRX100
{

struct tChassisFirmwareCaps
{
    const char* fpgaFile = "";
    const char* firmwareFile = "";
    uint32_t firmwareVersion = 0;
};

struct tBackplaneCaps
{
    uint32_t slotPositions = 0; // those that take no module included
    uint32_t moduleSlots = 0;
    uint8_t segments = 0;
    uint8_t slotStride = 0; // positions per segment
    uint8_t slotsPerSegment = 0;
    uint32_t segmentSlotMask = 0; // the slots of the first segment
    uint32_t digitalPorts = 0;    // the chassis's own; they come before those of the slots
    uint32_t immediateBase = 0;   // first identifier of the slots' immediate records
};

struct tSlotCaps
{
    tShortText<char16_t, 13> portName{};
    uint32_t lineGroup = 0;
    uint32_t chassisPort = 0;
    uint32_t secondLineGroup = 0;
    bool counterFlag = false; // a digital module in this slot may borrow the chassis's counters
};

struct tReferenceClock
{
    double rate = 0;
    const char16_t* name = u"";
};

struct tWatchdogCaps
{
    const char* supervisor = nullptr;
    const char* taskCreationSupervisor = nullptr;
    double clockRate = 0;
};

struct tTimeSyncCaps
{
    std::array<uint32_t, 2> tickRatio{}; // a tick lasts the first over the second, in nanoseconds
    const char* timeTriggerSupervisor = nullptr;
    const char* timestampSupervisor = nullptr;
};

struct tChassisCaps : tBackplaneCaps
{
    std::span<const tSlotCaps> slotTable{}; // one for each slot position
    uint8_t counterScheme = 0;              // 1: a module with counters of its own offers them
    uint32_t engineScheme = 0;              // chassisKind; controllers number their timing engines
    uint16_t inputEngines = 0;
    uint16_t outputEngines = 0;
    uint16_t counterCount = 0;
    uint32_t syncPulseLines = 0;
    std::span<const tReferenceClock> referenceClocks{};
    double firstConversionOffset = 0; // seconds
    double conversionOverhead = 0;    // seconds
    uint32_t fifoWord = 0;
    uint32_t temperatureSensors = 0;
    uint32_t largestDelayCount = 0;   // of the sync delay counter, in ticks
    bool validationFlag = false;      // timebase sources go unchecked
    uint32_t slowModuleAllowance = 0; // slow modules in one task
    tInputAndOutput<uint32_t> taskLimits{};
    bool loopback = false;
    bool unreserveOperation = false; // the driver is told before the chassis is given back
    bool extension = false;
    const char* dmaAdaptorSupervisor = nullptr;
    const char* changeDetectionSupervisor = nullptr;
    const tWatchdogCaps* watchdog = nullptr;
    const tTimeSyncCaps* timeSync = nullptr; // the chassis keeps time
};

struct tInputTriggers
{
    bool start = false;
    bool reference = false;
    bool pause = false;
};

struct tOutputTriggers
{
    bool start = false;
    bool pause = false;
};

struct tSampleLimits
{
    uint32_t fewest = 0;
    uint32_t mostPretrigger = 0;
    uint32_t mostPosttrigger = 0;
};

struct tChassisAICaps
{
    uint32_t maxChannels = 0;
    uint32_t sampleWords = 0;
    tInputTriggers triggers{};
    bool singlePoint = false; // hardware-timed single point
    const char* subsystemSupervisor = nullptr;
    const char* singlePointSupervisor = nullptr;
    std::array<uint32_t, 2> onboardMemory{}; // the onboard buffer is their sum
    tSampleLimits sampleLimits{};
    tConvertTicks leastConvertTicks{};
    tCountLimits sampleClockDivisors{};
    tCountLimits delayTicks{};
    uint32_t defaultDelayTicks = 0;
    uint32_t firstConversionTicks = 0;
};

struct tUpdateDivisors
{
    uint32_t updateRate = 0;
    uint32_t startTrigger = 0;
};

struct tLoopLimits
{
    uint32_t mostLoops = 0;
    uint32_t fewestSamples = 0;
    uint32_t mostSamplesPerLoop = 0;
};

struct tChassisAOCaps
{
    uint32_t channelCount = 0;
    tOutputTriggers triggers{};
    uint32_t fifoDepth = 0;            // samples
    uint32_t regenerationChannels = 0; // the most that can regenerate from onboard memory
    uint32_t perSampleWord = 0;
    uint32_t defaultMechanism = 0;
    bool singlePoint = false;
    const char* singlePointSupervisor = nullptr;
    const char* dacSupervisor = nullptr;
    const char* immediateSupervisor = nullptr;
    const char* immediateFactory = nullptr;
    const char* bulkSupervisor = nullptr;
    const char* timingExpert = nullptr;
    const char* controllerSupervisor = nullptr;
    tUpdateDivisors leastUpdateDivisors{};
    uint32_t largestUpdateDivisor = 0;
    tLoopLimits loopLimits{};
    std::array<uint32_t, 2> startTriggerWords{};
    bool rateCommittal = false; // the rate may change while the task runs
};

struct tChassisDIOCaps
{
    uint32_t lineFilterTicks = 0; // the least filter interval
    tPortList ports{};            // the chassis's own
    tPortList slotPorts{};        // of each slot position: the parallel one, then the serial one
};

// Correlated digital I/O.
struct tCDIOCaps
{
    uint32_t inputFIFO = 0;
    uint32_t outputFIFO = 0;
    uint32_t dataWidth = 0; // bytes
    const char* inputSupervisor = nullptr;
    const char* outputSupervisor = nullptr;
    bool singlePoint = false;
    tInputTriggers inputTriggers{};
    tOutputTriggers outputTriggers{};
    tInputAndOutput<double> rates{};
    double externalTimebaseRate = 0; // the highest; negative when no external timebase is taken
};

struct tChassisCounterCaps
{
    uint8_t counters = 0; // those that the watchdog knows
    const char* subsystemSupervisor = nullptr;
    tSampleLimits sampleLimits{};
    uint32_t onboardMemory = 0; // bytes
    uint32_t channelDivisor = 0;
    tCountLimits delayTicks{};
    uint32_t defaultDelayTicks = 0;
    tCountLimits sampleClockDivisors{};
};

}
