// What a chassis or controller can do. Supervisors, experts and factories are given by their registered class names;
// null means that the product has none.
#pragma once

#include "kvmiorlp/commonCaps.h"

#include <array>

namespace nKVMRX100
{

// The firmware that a network chassis has to run.
struct tChassisFirmwareCaps
{
    const char* fpgaFile = "";
    const char* firmwareFile = "";
    uint32_t firmwareVersion = 0;
};

// How the slots of a chassis lie on its backplane. The largest chassis has two halves, called segments, each with
// timing engines and a stream of its own; all others have one segment.
//
// Slots are counted in two ways. A *position* also counts places that take no module, so that every segment begins at a
// multiple of `slotStride`. The number that users see counts only real slots.
struct tBackplaneCaps
{
    uint32_t slotPositions = 0;
    uint32_t moduleSlots = 0;
    uint8_t segments = 0;
    // The number of positions in a segment.
    uint8_t slotStride = 0;
    // The number of slots in a segment that take a module.
    uint8_t slotsPerSegment = 0;
    // A bit for each slot of the first segment. Shifted by `slotStride`, it fits the second.
    uint32_t segmentSlotMask = 0;
    // The number of the chassis's own digital ports. In the numbering of ports they come before those of the slots.
    uint32_t digitalPorts = 0;
    // The number that the first slot has among the detectors of changing lines; the others follow by position.
    uint32_t immediateBase = 0;
};

// How the lines of a digital module in a slot reach the chassis's own ports.
struct tSlotCaps
{
    // The name of the chassis port on which a parallel module's lines appear.
    tShortText<char16_t, 13> portName{};
    // Which group of eight lines within `portName` the module has.
    uint32_t lineGroup = 0;
    // The number of the chassis port that the driver uses for the module. Only modules on port 0 can have clocked lines
    // or detect changes.
    uint32_t chassisPort = 0;
    // Which group of eight lines within `chassisPort` the module has.
    uint32_t chassisLineGroup = 0;
    // A digital module in this slot may borrow the chassis's counters.
    bool lendsCounters = false;
};

// A clock that a chassis can take in place of its own timebases.
struct tReferenceClock
{
    // The rate in hertz.
    double rate = 0;
    // The terminal that provides the clock.
    const char16_t* name = u"";
};

// The watchdog, which brings outputs to safe states when the host falls silent.
struct tWatchdogCaps
{
    const char* supervisor = nullptr;
    const char* taskCreationSupervisor = nullptr;
    // The rate of the clock that counts down its time-out, in hertz.
    double clockRate = 0;
};

// The clock of a chassis that keeps time. With it, tasks on several chassis can start at a common time.
struct tTimeSyncCaps
{
    // The length of a tick as a fraction: the first number over the second, in nanoseconds.
    std::array<uint32_t, 2> tickRatio{};
    const char* timeTriggerSupervisor = nullptr;
    const char* timestampSupervisor = nullptr;
};

// What all kinds of task on a chassis need to know of it.
struct tChassisCaps : tBackplaneCaps
{
    // An entry for each slot position.
    std::span<const tSlotCaps> slotTable{};
    // 1 means that the counters of a counter module are offered to users.
    uint8_t counterScheme = 0;
    // One of `chassisKind`. Controllers number their timing engines, and other chassis name them.
    uint32_t engineScheme = 0;
    uint16_t inputEngines = 0;
    uint16_t outputEngines = 0;
    // The number of counters on the timing chip.
    uint16_t counterCount = 0;
    // The number of lines that can carry a sync pulse to delta-sigma modules.
    uint32_t syncPulseLines = 0;
    // Clocks that tasks can take besides those of the chassis's timebases.
    std::span<const tReferenceClock> referenceClocks{};
    // What the chassis adds to the delay between a tick of the sample clock and the first conversion, in seconds.
    double firstConversionOffset = 0;
    // What a scan takes besides its conversions, in seconds. It limits the sample rate.
    double conversionOverhead = 0;
    // The size of the FIFO through which analog outputs and the modules' digital lines are streamed.
    uint32_t streamFIFOBytes = 0;
    uint32_t temperatureSensors = 0;
    // How many ticks a module can be held back to start in step with slower ones.
    uint32_t largestDelayCount = 0;
    // An oversample timebase is routed just as the user names it: without a check, and without the paths that the
    // backplane has for fast clocks.
    bool routesOversampleAsNamed = false;
    // How many slow modules one task may have.
    uint32_t slowModuleAllowance = 0;
    // How many input tasks and how many output tasks can run at a time.
    tInputAndOutput<uint32_t> taskLimits{};
    // The chassis is this computer, as seen from its own programs.
    bool loopback = false;
    // The driver must be told before a reserved chassis is given back.
    bool unreserveOperation = false;
    const char* dmaAdaptorSupervisor = nullptr;
    const char* changeDetectionSupervisor = nullptr;
    const tWatchdogCaps* watchdog = nullptr;
    // Null unless the chassis keeps time.
    const tTimeSyncCaps* timeSync = nullptr;
};

// The triggers that input tasks can have.
struct tInputTriggers
{
    bool start = false;
    bool reference = false;
    bool pause = false;
};

// The triggers that output tasks can have.
struct tOutputTriggers
{
    bool start = false;
    bool pause = false;
};

// How many samples of each channel a finite task can take.
struct tSampleLimits
{
    uint32_t fewest = 0;
    // The most samples before a reference trigger.
    uint32_t mostPretrigger = 0;
    // The most samples after a reference trigger, or in all without one.
    uint32_t mostPosttrigger = 0;
};

// Analog input: how many channels a scan can have, and how the sample clock can be set.
struct tChassisAICaps
{
    uint32_t maxChannels = 0;
    // The width of a sample on its way to the host, in bytes.
    uint32_t sampleBytes = 0;
    tInputTriggers triggers{};
    // Scans can be handled one by one, each as it comes.
    bool singlePoint = false;
    const char* subsystemSupervisor = nullptr;
    const char* singlePointSupervisor = nullptr;
    // The two parts of the chassis's buffer, in bytes.
    std::array<uint32_t, 2> onboardMemory{};
    tSampleLimits sampleLimits{};
    // The fewest timebase ticks for one conversion.
    tConvertTicks leastConvertTicks{};
    // By what the timebase can be divided to make the sample clock.
    tCountLimits sampleClockDivisors{};
    // How long the first tick of the sample clock can be held back after the start trigger, in timebase ticks.
    tCountLimits delayTicks{};
    // How long it is held back when the user asks for no delay.
    uint32_t defaultDelayTicks = 0;
    // The fewest timebase ticks between a tick of the sample clock and the first conversion.
    uint32_t firstConversionTicks = 0;
};

// The least divisors of an output's timebase, for two uses of it.
struct tUpdateDivisors
{
    uint32_t updateRate = 0;
    uint32_t startTrigger = 0;
};

// An output engine counts samples in nested loops, so that it reaches beyond 32 bits. These are the limits of its
// counts.
struct tLoopLimits
{
    uint32_t mostLoops = 0;
    uint32_t fewestSamples = 0;
    uint32_t mostSamplesPerLoop = 0;
};

// Analog output.
struct tChassisAOCaps
{
    uint32_t channelCount = 0;
    tOutputTriggers triggers{};
    // The size of the chassis's memory for samples.
    uint32_t fifoDepth = 0;
    // The most channels that can repeat their samples from the chassis's memory.
    uint32_t regenerationChannels = 0;
    // The fewest samples that a DMA stream moves at a time. Each takes as many bytes as the widest.
    uint32_t leastSamplesPerTransfer = 0;
    // Which way samples take to the chassis unless the user chooses one.
    uint32_t defaultMechanism = 0;
    // Scans can be handled one by one, each when it is due.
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
    // By how many timebase ticks the start can be delayed after its trigger.
    tCountLimits startDelayTicks{};
    // The update rate may change while the task runs.
    bool rateCommittal = false;
};

// The digital ports through which tasks reach the lines of modules, and the few that the chassis has itself.
struct tChassisDIOCaps
{
    // The shortest interval of the filters on the lines, in ticks. 0 means that there are no filters.
    uint32_t lineFilterTicks = 0;
    // The chassis's own ports.
    tPortList ports{};
    // The ports that every slot position has: one for a parallel module, then one for a serial module.
    tPortList slotPorts{};
};

// Correlated digital I/O: lines that are read or written at the ticks of a clock.
struct tCDIOCaps
{
    // How many samples the chassis can hold for input tasks.
    uint32_t inputFIFO = 0;
    // How many samples the chassis can hold for output tasks.
    uint32_t outputFIFO = 0;
    // The size of a raw sample in bytes.
    uint32_t dataWidth = 0;
    const char* inputSupervisor = nullptr;
    const char* outputSupervisor = nullptr;
    // Scans can be handled one by one, each at its tick.
    bool singlePoint = false;
    tInputTriggers inputTriggers{};
    tOutputTriggers outputTriggers{};
    // The highest sample rates, in hertz.
    tInputAndOutput<double> rates{};
    // The highest rate of an external timebase, in hertz. It is negative when none is taken.
    double externalTimebaseRate = 0;
};

// What the chassis does for counter modules, and the counters of its own that the watchdog can stop.
struct tChassisCounterCaps
{
    // How many counters the watchdog can bring to a safe state.
    uint8_t counters = 0;
    const char* subsystemSupervisor = nullptr;
    tSampleLimits sampleLimits{};
    // The chassis's buffer for counter samples, in bytes.
    uint32_t onboardMemory = 0;
    // The fewest timebase ticks that a scan takes for each channel.
    uint32_t leastTicksPerChannel = 0;
    // How long the first tick of the sample clock can be held back after the start trigger, in timebase ticks.
    tCountLimits delayTicks{};
    // How long it is held back when the user asks for no delay.
    uint32_t defaultDelayTicks = 0;
    // By what the timebase can be divided to make the sample clock.
    tCountLimits sampleClockDivisors{};
};

}
