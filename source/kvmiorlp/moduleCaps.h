// What modules can do besides analog input: output, digital lines, counters, storage and calibration. Supervisors,
// managers and experts are given by their registered class names.
#pragma once

#include "kvmiorlp/tCalRanges.h"
#include "kvmiorlp/tModuleAICaps.h"

#include <array>

namespace nKVMRX100
{

// A voltage from outside that an output can take as its reference or as its offset.
struct tExternalSourceCaps
{
    tLimits limits{};
    // The terminals at which it can come in.
    std::span<const char* const> terminals{};
};

// An output whose converters are set up differently for slow and for fast updates.
struct tRateClasses
{
    // 0 means that there is only one class, whatever the rate.
    uint32_t mode = 0;
    // The update rate from which on a clocked task is fast, in hertz.
    double rateThreshold = 0;
};

// How a delta-sigma output module is told to start, outside of tasks.
struct tActionBitCaps
{
    // The place of the module's bit in the mask of an action bit.
    uint32_t shift = 0;
    // Where the module looks for its start-up values in the slot's data memory.
    uint32_t dataMemoryAddress = 0;
};

// The timing of a delta-sigma output. Its update rate is timebase / (factor x divisor).
struct tSoundAndVibrationCaps
{
    // The timebase periods for each step of the divisor.
    uint32_t factor = 0;
    // The part of the converter's delay that grows with the update period, in such periods.
    double sampleDelay = 0;
    // The part of the converter's delay that grows with the timebase's period, in such periods.
    double timebaseDelay = 0;
    // The part of the pulse width that grows with the update period, in such periods.
    double widthPeriods = 0;
    // The fixed part of the pulse width, in seconds.
    double widthSeconds = 0;
    // The divisor runs from 1 to this.
    uint32_t divisors = 0;
    // The slowest update rate in hertz.
    double minimumRate = 0;
    // A parameter that goes into the slot's data memory with the start-up values; without one, it is 1.
    std::optional<uint32_t> dataMemoryParameter{};
};

// Analog output. A module puts out either voltages or currents.
struct tModuleAOCaps
{
    uint32_t channelCount = 0;
    // The sample format in which the module is brought to its start-up values. 3 is that of sound and vibration
    // modules.
    uint32_t format = 0;
    // The width of a converter's code in bits.
    uint32_t resolution = 0;
    // A module without this has `currentOutput`.
    bool voltageOutput = false;
    // The range of a current output, in amperes.
    std::optional<tLimits> currentOutput{};
    // The range of a converter with all its codes, in volts or amperes.
    tLimits outputLimits{};
    // The range that the output can have when the user gives an offset.
    tLimits offsetLimits{};
    // The low end of a unipolar range.
    double baseValue = 0;
    // The user may choose a range that begins at `baseValue`.
    bool unipolarAllowed = false;
    // The references that the module has itself. A range extends as far as its reference.
    tShortList<double, 1> references{};
    // The offsets that the module has itself.
    tShortList<double, 1> offsets{};
    const tExternalSourceCaps* externalReference = nullptr;
    const tExternalSourceCaps* externalOffset = nullptr;
    // How the upper limit of a channel is coerced: 0 leaves it as requested, 1 keeps it a code below the full scale.
    uint32_t coercedLimitMode = 0;
    // The user can choose what the output does when no task runs.
    bool idleOutput = false;
    const tRateClasses* rateClasses = nullptr;
    // The timebase periods between two updates at the highest rate.
    uint32_t updateTicks = 0;
    // The timebase periods between two updates in a faster mode of the module; 0 when it has none.
    uint32_t fastUpdateTicks = 0;
    // The timebase periods between two updates at the lowest rate.
    uint32_t slowestTicks = 0;
    // A task may repeat its samples from the chassis's memory, without the host.
    bool onboardOnly = false;
    // The module tells the status of its channels only while a task runs.
    bool runtimeQueries = false;
    // How long to wait after the start-up value was put out, in milliseconds.
    uint32_t startupDelay = 0;
    tActionBitCaps actionBit{};
    const tSoundAndVibrationCaps* soundAndVibration = nullptr;
    const char* runtimeManager = nullptr;
    const char* timingExpert = nullptr;
    const char* dacSupervisor = nullptr;
    const char* timingControllerSupervisor = nullptr;
    const char* scanListSupervisor = nullptr;
    const char* watchdogSupervisor = "";
};

// What a serial digital module has beyond its lines.
struct tSerialLineCaps
{
    // The module tells which channels are faulty.
    bool tellsFaultyChannels = false;
    // Each line has a period of its own.
    bool linePeriods = false;
};

// Digital lines.
struct tModuleDIOCaps
{
    // One of `portKind`: whether the module is parallel or serial.
    uint32_t portKind = 0;
    tPortList ports{};
    // The highest sample rates, in hertz.
    tInputAndOutput<uint32_t> rates{};
    // Only a serial module has this.
    std::optional<tSerialLineCaps> serial{};
    // Each output has the attributes `doLinePeriod`, `doModuleValueEnable` and `doModuleValue`.
    bool channelOutputAttributes = false;
};

using tTerminalName = tShortText<char16_t, 7>;
// The terminals of one kind, with an entry for each counter.
using tTerminalList = std::span<const tTerminalName>;

// Counters. A counter module has some of its own. A parallel digital module has none, but its lines can serve the
// counters of the chassis, which it *borrows*.
struct tModuleCounterCaps
{
    // The number of counters of its own. 0 means that it borrows.
    uint32_t counters = 0;

    // The default terminals of the counters' first input, which is the one that is counted or measured.
    tTerminalList primary{};
    // The default terminals of the counters' second input.
    tTerminalList second{};
    // The default terminals of the counters' third input.
    tTerminalList third{};
    // The default terminals of the counters' pause trigger.
    tTerminalList pause{};
    // The default terminals of the counters' outputs. The last one belongs to the frequency output "freqout".
    tTerminalList output{};

    // The width of a count in bits. This and all that follows describe only counters of the module's own.
    uint32_t counterWidth = 0;
    // The size of a raw sample in bytes.
    uint32_t sampleSize = 0;
    // The clock by which the counters measure time, in hertz.
    double timebaseRate = 0;
    // The module's timebase divided by this is the highest sample rate.
    uint32_t sampleClockDivisor = 0;
    // Every input has a threshold of its own.
    bool thresholdPerInput = false;
    // The range of the input thresholds, in volts.
    tLimits firstThreshold{};
    // The range of the hysteresis below the threshold, in volts.
    std::optional<tLimits> secondThreshold{};
    const tFilterCaps* filter = nullptr;
    const char* counterSupervisor = nullptr;
    const char* subsystemSupervisor = nullptr;
    const char* timingControllerSupervisor = nullptr;
    const char* timingExpert = nullptr;
};

// The memory in which a module keeps its identity and its calibration constants.
struct tEEPROMCaps
{
    const char* supervisor = nullptr;
    // 1 means that the image may be copied to the configuration store.
    uint32_t format = 0;
    const char* runtimeManager = nullptr;
    // The size in bytes.
    uint32_t size = 0;
};

// How the constants of inputs are stored. Their exponents depend on the range, so those stand in `tCalRanges`.
struct tInputConstantsFormat
{
    uint32_t gainStorageType = 0;
    uint32_t offsetStorageType = 0;
};

// How the constants of outputs are stored. A constant counts in units of ten to the power of its exponent.
struct tOutputConstantsFormat
{
    int32_t gainExponent = 0;
    int32_t offsetExponent = 0;
    // The offset is stored with the opposite sign, so the code for zero is offset over gain.
    bool offsetIsNegated = false;
    uint32_t gainStorageType = 0;
    uint32_t offsetStorageType = 0;
};

// A fact that the voltage and the current of a power channel each have their own value of.
template <typename T> struct tVoltageAndCurrent
{
    T voltage{};
    T current{};
};

// How the constants of a power channel are stored: as signed fixed-point numbers of 16 bits.
struct tPowerConstantsFormat
{
    // The limits of a constant as they are stored, and its number of bits behind the point.
    struct tConstant
    {
        int16_t upper = 0;
        int16_t lower = 0;
        uint32_t fractionBits = 0;
    };
    // A straight line, by which values and codes are converted.
    struct tLine
    {
        tConstant gain{};
        tConstant offset{};
    };

    // Converts a wanted value to its code.
    tLine setpoint{};
    // Converts a code that was read to its value.
    tLine reading{};
};

// How a module is calibrated, and where a task gets the constants from.
struct tCalibrationCaps
{
    const char* managerClass = nullptr;
    const char* calibratorClass = nullptr;
    // The constants can be adjusted, not only checked.
    bool supportsAdjustment = false;
    // The module can calibrate itself against its built-in reference.
    bool selfCalibration = false;
    // 1 means that the configuration store keeps a copy of the EEPROM, from which tasks read the constants.
    uint32_t storageKind = 0;
    uint32_t model = 0;
    // The answer to `getCalibrationBlockValue`.
    uint32_t blockValue = 0;
    // What an external reference may put out, in volts.
    tLimits referenceRange{};
    uint32_t temperatureSensorKind = 0;
    // The class that reads the constants for a task.
    const char* retrieverClass = nullptr;
    // 0 and `specialValue::none` mean that the front end takes no calibration constants itself.
    uint32_t retrieverSetupWord = 0;
    // The number of constants of the cold-junction sensor.
    uint32_t coldJunctionConstants = 0;
    // What calibration has to know of each range.
    const nKVMRXLP100::tCalRanges* ranges = nullptr;
    tInputConstantsFormat inputFormat{};
    std::optional<tOutputConstantsFormat> outputFormat{};
    const tVoltageAndCurrent<tPowerConstantsFormat>* powerFormat = nullptr;
};

// How to read the electronic data sheets (TEDS) in the sensors at a module's inputs.
struct tTEDSCaps
{
    const char* supervisor = nullptr;
    // The image that the module's interface runs during an access.
    const char* firmware = nullptr;
    // The parameters of the serial interface during an access.
    std::array<uint32_t, 3> interfaceWords{};
};

// Converts the setpoint of a power channel to its code: value / divisor + offset.
struct tSetpointScale
{
    double divisor = 0;
    double offset = 0;
};

// A channel that powers something and measures voltage and current at once.
struct tPowerCaps
{
    // The number of bits behind the point in the codes that are read.
    tVoltageAndCurrent<uint32_t> fractionBits{};
    // How setpoints become codes.
    tVoltageAndCurrent<tSetpointScale> scales{};
    // The setpoints to start with.
    tVoltageAndCurrent<double> setpoints{};
};

}
