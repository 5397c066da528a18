// What modules can do besides analog input: output, digital lines, counters, storage and calibration. A supervisor,
// manager or expert is given by its registered class name.
#pragma once

#include "kvmiorlp/tCalRanges.h"
#include "kvmiorlp/tModuleAICaps.h"

#include <array>

namespace nKVMRX100
{

struct tFlaggedLimits
{
    bool flag = false;
    double low = 0;
    double high = 0;
};

struct tExternalSourceCaps
{
    tLimits limits{};
    std::span<const char* const> terminals{};
};

struct tRateClasses
{
    uint32_t mode = 0;
    double rateThreshold = 0;
};

struct tActionBitCaps
{
    uint32_t shift = 0;
    uint32_t dataMemoryAddress = 0;
};

// The timing of a delta-sigma output.
struct tSoundAndVibrationCaps
{
    uint32_t factor = 0;      // timebase periods for each step of the divisor
    double sampleDelay = 0;   // the converter's delay: so many update periods
    double timebaseDelay = 0; // and so many timebase periods
    double widthPeriods = 0;  // the pulse width: so many update periods
    double widthSeconds = 0;  // and so many seconds
    uint32_t divisors = 0;    // they run from 1 to this
    double minimumRate = 0;
    std::optional<uint32_t> dataMemoryParameter{};
};

struct tModuleAOCaps
{
    uint32_t channelCount = 0;
    uint32_t format = 0;        // 3: sound and vibration
    uint32_t resolution = 0;    // bits
    bool voltageOutput = false; // either this or the next
    std::optional<tFlaggedLimits> currentOutput{};
    tLimits outputLimits{};
    tLimits offsetLimits{}; // the same with a user's offset
    double baseValue = 0;   // the low end of a unipolar range
    bool unipolarAllowed = false;
    tShortList<double, 1> references{};
    tShortList<double, 1> offsets{};
    const tExternalSourceCaps* externalReference = nullptr;
    const tExternalSourceCaps* externalOffset = nullptr;
    uint32_t coercedLimitMode = 0;
    bool idleOutput = false; // the idle-output behaviour can be chosen
    const tRateClasses* rateClasses = nullptr;
    uint32_t updateTicks = 0;     // timebase / highest rate
    uint32_t fastUpdateTicks = 0; // not 0: the same for a faster mode
    uint32_t slowestTicks = 0;    // timebase / lowest rate
    bool onboardOnly = false;     // may run from onboard memory alone
    bool runtimeQueries = false;  // its status lists need a running task
    uint32_t startupDelay = 0;    // milliseconds to wait after the start-up value
    tActionBitCaps actionBit{};
    const tSoundAndVibrationCaps* soundAndVibration = nullptr;
    const char* runtimeManager = nullptr;
    const char* timingExpert = nullptr;
    const char* dacSupervisor = nullptr;
    const char* timingControllerSupervisor = nullptr;
    const char* scanListSupervisor = nullptr;
    const char* watchdogSupervisor = "";
};

struct tSerialLineCaps
{
    uint32_t flagWord = 0;
    uint32_t statusField = 0;
};

struct tModuleDIOCaps
{
    uint32_t portKind = 0;
    tPortList ports{};
    tInputAndOutput<uint32_t> rates{};
    std::optional<tSerialLineCaps> serial{};
    bool channelOutputAttributes = false;
};

using tTerminalName = tShortText<char16_t, 7>;
using tTerminalList = std::span<const tTerminalName>;

// A counter module has counters of its own; a parallel digital module borrows those of the chassis.
struct tModuleCounterCaps
{
    uint32_t counters = 0; // its own; 0: it borrows

    // The default terminals, one for each counter. The outputs end with that of "freqout".
    tTerminalList primary{};
    tTerminalList second{};
    tTerminalList third{};
    tTerminalList pause{};
    tTerminalList output{};

    // The rest describes counters of its own.
    uint32_t counterWidth = 0; // bits
    uint32_t sampleSize = 0;   // bytes
    double timebaseRate = 0;
    uint32_t sampleClockDivisor = 0;                 // module timebase / highest sample rate
    tFlaggedLimits firstThreshold{};                 // flag: every input has its own
    std::optional<tFlaggedLimits> secondThreshold{}; // hysteresis
    const tFilterCaps* filter = nullptr;
    const char* counterSupervisor = nullptr;
    const char* subsystemSupervisor = nullptr;
    const char* timingControllerSupervisor = nullptr;
    const char* timingExpert = nullptr;
};

struct tEEPROMCaps
{
    const char* supervisor = nullptr;
    uint32_t format = 0; // 1: the image may be copied
    const char* runtimeManager = nullptr;
    uint32_t size = 0; // bytes
};

// The exponents of input constants go by the range: see tCalRanges.
struct tInputConstantsFormat
{
    uint32_t gainStorageType = 0;
    uint32_t offsetStorageType = 0;
};

// A constant counts in units of ten to the power of its exponent.
struct tOutputConstantsFormat
{
    int32_t gainExponent = 0;
    int32_t offsetExponent = 0;
    uint32_t signFlag = 0; // 0: the code for zero is minus offset over gain
    uint32_t gainStorageType = 0;
    uint32_t offsetStorageType = 0;
};

template <typename T> struct tVoltageAndCurrent
{
    T voltage{};
    T current{};
};

// The constants of a power channel are signed fixed-point numbers of 16 bits.
struct tPowerConstantsFormat
{
    struct tConstant
    {
        int16_t upper = 0;
        int16_t lower = 0;
        uint32_t fractionBits = 0;
    };
    struct tLine
    {
        tConstant gain{};
        tConstant offset{};
    };

    tLine setpoint{}; // from a wanted value to its code
    tLine reading{};  // from a code that was read to its value
};

struct tCalibrationCaps
{
    const char* managerClass = nullptr;
    const char* calibratorClass = nullptr;
    bool supportsAdjustment = false;
    bool selfCalibration = false;
    uint32_t storageKind = 0; // 1: the configuration store keeps the image
    uint32_t model = 0;
    uint32_t blockValue = 0;
    tLimits referenceRange{};
    uint32_t temperatureSensorKind = 0;
    const char* retrieverClass = nullptr;
    uint32_t retrieverSetupWord = 0;
    uint32_t coldJunctionConstants = 0;
    const nKVMRXLP100::tCalRanges* ranges = nullptr;
    tInputConstantsFormat inputFormat{};
    std::optional<tOutputConstantsFormat> outputFormat{};
    const tVoltageAndCurrent<tPowerConstantsFormat>* powerFormat = nullptr;
};

struct tTEDSCaps
{
    const char* supervisor = nullptr;
    const char* firmware = nullptr;
    std::array<uint32_t, 3> interfaceWords{}; // the SPI parameters of an access
};

struct tSetpointScale
{
    double divisor = 0;
    double offset = 0;
};

struct tPowerCaps
{
    tVoltageAndCurrent<uint32_t> fractionBits{};
    tVoltageAndCurrent<tSetpointScale> scales{}; // from setpoint to code
    tVoltageAndCurrent<double> setpoints{};      // to start with
};

}
