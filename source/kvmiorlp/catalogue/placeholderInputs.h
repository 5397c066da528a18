// PLACEHOLDERS (see drafts.h): timing, front ends and excitations of analog-input modules.
#pragma once

#include "kvmiorlp/catalogue/placeholderModules.h"
#include "numbers/attributes.h"

namespace nKVMRX100::catalogue::placeholder
{

// What is made up for all analog-input modules alike.
inline constexpr tModuleAICaps analogInput{.autoZeroCount = 0,
                                           .modeWord = 0,
                                           .canPause = true,
                                           .delayTicks = {0, noLimit},
                                           .convertSource = 1,
                                           .singleConvertDivisor = 800,
                                           .conversionDelay = 0,
                                           .perScanTicks = 0,
                                           .temperatureTicks = 0,
                                           .replicationTicks = 0,
                                           .idleTiming = nullptr,
                                           .timerLimits = nullptr,
                                           .rangeRules = {},
                                           .inputsInBanks = true,
                                           .differentialOffset = 8};

inline constexpr std::array<uint32_t, 4> highSpeedLink{0, 1, 16, 1};

constexpr void makeSimultaneous(tModuleDraft& m)
{
    m.ai->leastConvertTicks = {1600, 1600};
    m.ai->convertSource = 3;
    m.module.hsi = highSpeedLink;
}

inline constexpr tConvertTicks deltaSigmaConvertTicks{1, 1};

// Some modules are known to have each of these peculiarities. Which ones have it is a guess.

using tChannelStatuses = decltype(tModuleAICaps::channelStatuses);
inline constexpr tChannelStatuses thermocoupleStatuses{attributes::aiStatus11Channels, attributes::aiStatus12Channels};
inline constexpr tChannelStatuses soundStatuses{attributes::aiStatus4Channels, attributes::aiStatus5Channels};
inline constexpr tChannelStatuses thresholdStatuses{attributes::aiStatus5Channels, attributes::aiStatus7Channels,
                                                    attributes::aiStatus8Channels};
inline constexpr uint32_t q152AlwaysEmptyStatus = attributes::aiStatus12Channels;
inline constexpr double q153MostScansPerSecond = 100;
inline constexpr double q179SettlingAtSmallestDivisor = 97;

// Call this after setTotalDivisors, which starts the oversampling anew.
constexpr void settleForFixedDelay(tModuleAICaps& ai)
{
    ai.oversample->settlesForFixedDelay = true;
}

// Call this after setTotalDivisors, which starts the oversampling anew.
constexpr void limitByRate(tModuleAICaps& ai)
{
    ai.oversample->limitedByRate = true;
}

// Tells what the slot's timer divides by, for each of the timing modes in their order.
constexpr void setTimerDivisors(tModuleAICaps& ai, std::initializer_list<uint32_t> divisors)
{
    tTimingMode* mode = ai.timingModes->entries.items;
    for (const uint32_t divisor : divisors) (mode++)->timerDivisor = divisor;
}

// Has the slot's timer divide by as much as the timing mode does.
constexpr void setTimerToModes(tModuleAICaps& ai)
{
    for (tTimingMode& mode : ai.timingModes->entries.items) mode.timerDivisor = mode.divisor;
}

// Answers the number of an inner input. Those of cold junctions count from 274, and the others from 280.
constexpr uint32_t internalInputIndex(std::u16string_view name, uint32_t position)
{
    return name.starts_with(u"_cjtemp") ? firstColdJunctionIndex + numberIn(name).value_or(0) : 280 + position;
}

inline constexpr tInputSource externalChannel{u"_external_channel", -1, -1};
// The inner input that is measured when the user picks a module's second source.
inline constexpr int32_t secondSourceChannel = 281;

// Puts the negative terminals behind all inputs. With sixteen differential inputs, channel + 8 is an input itself.
constexpr void moveNegativeTerminals(tModuleAICaps& ai)
{
    ai.inputsInBanks = false;
    ai.differentialOffset = 16;
}

inline constexpr int32_t oneAutoZeroChannel = 1;
inline constexpr uint32_t q155ConversionDelay = 142;
inline constexpr uint32_t q160ChannelTicks = 64;
inline constexpr uint32_t q187ThresholdBits = 16;
inline constexpr double q187UpperThreshold = 0.02;

// The units of ranges go by what the channel measures.
inline constexpr int16_t amperes = rangeUnit::amperes;
inline constexpr int16_t ohms = rangeUnit::ohms;
inline constexpr int16_t voltsPerVolt = rangeUnit::voltsPerVolt;

// Where only the default limits of a channel are known, they are its one range.
inline constexpr auto q147VoltageRange = plusMinus(10, rangeUnit::volts);
inline constexpr auto q150Range = plusMinus(0.08, rangeUnit::volts);
inline constexpr auto q152Range = plusMinus(0.078125, rangeUnit::volts);

// Answers the currents that a shunt can measure: the input limits over its resistance, to six digits.
constexpr tLimits currentLimits(const tLimits& inputLimits, double shuntResistance)
{
    const double exact = inputLimits.high / shuntResistance;
    double scale = 1;
    while (exact * scale < 100000) scale *= 10;
    const double high = static_cast<double>(static_cast<int64_t>(exact * scale + 0.5)) / scale;
    return {-high, high};
}

inline constexpr tResistanceCaps fourWiresTo500Ohms{{0, 500}, {4}};
inline constexpr tResistanceCaps threeOrFourWiresTo500Ohms{{0, 500}, {3, 4}, true};
inline constexpr tResistanceCaps fourWiresTo5000Ohms{{0, 5000}, {4}};
inline constexpr tResistanceCaps q159Resistance{{0, 10500}, {2, 3, 4}};
inline constexpr tBridgeCaps q158Bridge{{-0.0625, 0.0625}};
inline constexpr tBridgeCaps q159Bridge{.limits = {-0.5, 0.5}, .softwareQuarterCompletion = true};
inline constexpr tBridgeCaps q175Bridge{.limits = {-0.0294, 0.0294}, .completionTerminal = true};
inline constexpr tBridgeCaps q177Bridge{{-0.025, 0.025}};

// For a module that has a single excitation, which is then its limit too.
constexpr tExcitationCaps onlyCurrent(const tExcitationCapsEntry* current)
{
    return {.supported = {current}, .currentLimit = current};
}

// For a module that has one voltage of its own, and can be fed with another from outside.
constexpr tExcitationCaps externalOr(const tExcitationCapsEntry* voltage)
{
    return {.supported = {excitations::external, voltage}, .voltageLimit = voltage};
}

inline constexpr auto excitation2V = externalOr(excitations::volts(2));
inline constexpr auto excitation2V5 = [] {
    tExcitationCaps caps = externalOr(excitations::volts(2.5));
    caps.externalPins = true;
    return caps;
}();
inline constexpr auto excitation3V3 = externalOr(excitations::volts(3.3));
inline constexpr tExcitationCaps noneOr2mA{.supported = {excitations::none, excitations::amperes(0.002)},
                                           .currentLimit = excitations::amperes(0.002),
                                           .currentNeedsAC = true};
inline constexpr tExcitationCaps excitationTo10V{.supported = {excitations::external, excitations::none,
                                                               excitations::volts(2.5), excitations::volts(3.3),
                                                               excitations::volts(5), excitations::volts(10)},
                                                 .voltageLimit = excitations::volts(10),
                                                 .perChannel = true};
inline constexpr tExcitationCaps excitationTo12V = [] {
    tExcitationCaps caps = excitationTo10V;
    caps.voltageLimit = excitations::volts(12);
    caps.currentLimit = excitations::amperes(0.002);
    caps.currentNeedsAC = true;
    for (const auto* entry : {caps.voltageLimit, excitations::volts(2), caps.currentLimit})
        caps.supported.append(entry);
    return caps;
}();
// The current is for resistances.
inline constexpr tExcitationCaps excitationTo10VOr500uA = [] {
    tExcitationCaps caps = excitationTo10V;
    caps.currentLimit = excitations::amperes(0.0005);
    caps.supported.append(caps.currentLimit);
    return caps;
}();

// Makes the list of a module's ADC timing modes. It is known which modes a module has, but not how long they take. Mode
// 5 is the fastest.
constexpr tShortList<tTimingMode, 4> modeTimes(std::initializer_list<int32_t> modes, uint32_t fastestTicks,
                                               double timebaseRate)
{
    constexpr uint32_t timesTheFastest[] = {0, 0, 16, 4, 64, 1, 2, 8};
    tShortList<tTimingMode, 4> entries;
    for (const int32_t mode : modes)
    {
        const uint32_t ticks = fastestTicks * timesTheFastest[mode];
        // What is left of a period for the chassis, which also needs some time for each scan.
        const uint32_t ticksOfChassis = std::min(ticks / 50, 16u);
        entries.append({.mode = mode,
                        .divisor = ticks,
                        .conversionDelayTicks = ticks - ticksOfChassis,
                        .rate = timebaseRate / ticks});
    }
    return entries;
}

// What the fastest ADC timing mode of a simultaneous module takes, in timebase ticks.
inline constexpr uint32_t fastestSimultaneousMode = 800;

// The limits of the total divisor are known, how it splits is not.
constexpr void addOversampleMode(tOversampleCaps& caps, uint32_t factor)
{
    caps.modes.append({factor, {(caps.smallestDivisor + factor - 1) / factor, caps.largestDivisor / factor}});
}

constexpr uint32_t oversampleFactor(const tOversampleCaps& caps)
{
    return caps.largestDivisor % caps.smallestDivisor == 0 ? caps.smallestDivisor : 256;
}

// Each mode lists only its highest rate on the fastest timebase, and no channel has a delay.
inline constexpr nKVMRXLP100::tDiscreteSampleRateCaps::tEntry noDelay[1]{};

constexpr void addSampleRates(tOversampleCaps& caps, double timebaseRate)
{
    for (tOversampleMode& mode : std::span(caps.modes.items, caps.modes.size()))
        mode.sampleRates = {{timebaseRate / (mode.factor * mode.divisors.least), noDelay}};
}

// The lowest rate of Q227 is a quarter of what its largest divisor gives: so that is the factor of its slower mode.
constexpr void addSlowerMode(tModuleAICaps& ai, double timebaseRate)
{
    constexpr uint32_t factor = 4;
    ai.oversample->modes.append({factor, ai.oversample->modes[0].divisors});
    tTimingMode& slower = ai.timingModes->entries.items[1];
    slower.divisor = slower.conversionDelayTicks = factor;
    slower.rate = timebaseRate / factor;
}

// The trigger of Q227 and its highest rates need the cartridge timer.
inline constexpr tTimerLimits q227TimerLimits{.capacity = 1 << 22, .fewestSamples = 2, .mostRecords = 4096};
// These numbers are chosen so that they reach the known limits of the data rate with one channel at its slowest and
// with fourteen full modules at their fastest, and the default with one channel at its fastest.
inline constexpr tIdleTimingCaps q227IdleTiming{
    .sampleCycles = 4, .gapCycles = 4, .idleTicks = {8, 65535}, .clockRate = 80e6};
inline constexpr uint32_t q227ChannelTicks = 40;
// Without this, Q227 couldn't be the master of its own timebase.
inline constexpr uint32_t q227TimebaseExport = 1;

inline constexpr double filterDivisors[] = {2, 4, 8, 16};
inline constexpr double q227FilterFrequencies[] = {4.7e6, 1e6, 100e3};
inline constexpr uint32_t secondFilterOrder = 2;

inline constexpr const char* filteringModuleCalibrationManager = "nKVMRX100::tAD7768CalibrationManager";
inline constexpr uint32_t largeEEPROMSize = 2048;

// Nine modules read TEDS. Which ones is a guess.
inline constexpr tTEDSCaps teds{"nKVMRX100::tKMODCartridgeTEDSSupervisor", "kvtedstalsafirmware", {8, 0, 40}};

// For a module that is known to measure as another does, and is taken to trigger and calibrate like it too.
constexpr const tModuleDraft& sameDesignAs(const tModuleDraft& other)
{
    return other;
}

// The limits of a power channel's constants: gains within 5 % of what powerScales asks for, and offsets within 100
// codes.
inline constexpr tPowerConstantsFormat::tConstant powerOffset{1600, -1600, 4};
inline constexpr tPowerConstantsFormat::tLine powerReading{{17203, 15565, 26}, powerOffset};
inline constexpr tVoltageAndCurrent<tPowerConstantsFormat> powerFormat{
    {{{11468, 10375, 4}, powerOffset}, powerReading}, {{{22920, 20737, 4}, powerOffset}, powerReading}};

constexpr void makePowerModule(tModuleDraft& m)
{
    m.ai->leastConvertTicks = {8000, 8000};
    m.ai->conversionDelay = 5600;
    // These are the faults that a module tells only while the task holds the hardware.
    m.ai->channelStatuses = {attributes::aiStatus1Channels, attributes::aiStatus6Channels,
                             attributes::aiStatus9Channels, attributes::aiStatus10Channels};
    m.module.temperatureSensorKind = m.calibration->temperatureSensorKind = temperatureSensor::twelveBit;
    m.calibration->powerFormat = &powerFormat;
}

inline constexpr tVoltageAndCurrent<uint32_t> powerFractionBits{12, 12};
inline constexpr tVoltageAndCurrent<tSetpointScale> powerScales{{0.001465, 0}, {0.000733, 0}};

}
