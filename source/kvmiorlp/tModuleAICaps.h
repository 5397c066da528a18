// What an analog-input module can do: its converter, its clocks and its front end.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/commonCaps.h"
#include "kvmiorlp/excitations.h"
#include "kvmiorlp/tDiscreteSampleRateCaps.h"

namespace nKVMRX100
{

// An ADC timing mode: a compromise between speed and resolution, which the user can choose on some modules.
struct tTimingMode
{
    // The index of the mode, from 1 to 7. timingModes.h converts it from and to the values that users know.
    int32_t mode = 0;
    // The ticks between two samples, of the clock that paces the converter.
    uint32_t divisor = 0;
    // The ticks from a clock until the result is there.
    uint32_t conversionDelayTicks = 0;
    // Where channels choose the mode by its filter, this is that filter's frequency in hertz.
    std::optional<double> rate{};
    // What the slot's timer divides by in this mode. Without it, that depends on the single-convert mode alone.
    std::optional<uint32_t> timerDivisor{};
};

struct tTimingModes
{
    // The index of the mode that a task gets while nobody has chosen one.
    int32_t defaultMode = 0;
    tShortList<tTimingMode, 4> entries{};
    // Channels choose a mode by asking for its filter.
    bool filterFollowsMode = false;
};

// One way in which a delta-sigma converter sums up its samples.
struct tDecimation
{
    uint32_t divisor = 0;
    // The divisor can't be had on a slower timebase, in hertz.
    double lowestTimebase = 0;
    // The value of a code is multiplied by this.
    double gain = 1;
    // What the decimation adds to the delay of the channels, in sample periods.
    double delaySamples = 0;
};

struct tOversampleMode
{
    // The converter delivers one sample for so many of its own.
    uint32_t factor = 0;
    // By what the timebase can be divided on top of the factor.
    tCountLimits divisors{};
    // What is known of the converter at its sample rates, above all the delay of its channels.
    tShortList<nKVMRXLP100::tDiscreteSampleRateCaps, 1> sampleRates{};
    // The divisors in ascending order, for a converter that can't divide by every number.
    std::span<const tDecimation> decimations{};

    // The part of the converter's delay that is always the same number of samples.
    double delaySamples = 0;
    // The part of the converter's delay that doesn't grow with the divisor, in ticks. There is one for each decimation.
    // A converter without decimations has two: for an undivided timebase, and for a divided one. What the list lacks
    // counts as 0.
    std::span<const uint32_t> fixedDelayTicks{};
    // The part of the converter's delay that grows with the divisor. There is one for each decimation, and what the
    // list lacks counts as 0.
    std::span<const double> delayPerDivisor{};
};

// A delta-sigma converter samples at timebase / (factor x divisor).
struct tOversampleCaps
{
    // The least product of factor and divisor.
    uint32_t smallestDivisor = 0;
    // The greatest product of factor and divisor.
    uint32_t largestDivisor = 0;
    tShortList<tOversampleMode, 2> modes{};
    // The converter has a highest rate, which smallestDivisor gives on the second timebase. A slower timebase may be
    // divided by less.
    bool limitedByRate = false;

    // To settle after a sync pulse, the converter needs the timebase periods of its mode's delayPerDivisor. With this
    // flag it also needs the mode's fixedDelayTicks.
    bool settlesForFixedDelay = false;
    // At its highest rate the converter needs so many timebase periods to settle, whatever its mode says.
    std::optional<double> settlingAtSmallestDivisor{};
};

// A module that holds its data rate by idling between two scans. tIdlePacing.h has the formulas.
struct tIdleTimingCaps
{
    // How long the module sends a sample, in cycles.
    uint32_t sampleCycles = 0;
    // How long it waits between two samples of a scan, in cycles.
    uint32_t gapCycles = 0;
    // How long it can idle between two scans.
    tCountLimits idleTicks{};
    // The rate of the cycles, in hertz.
    double clockRate = 0;
};

// What a module can hold while the cartridge timer paces its task. The samples are then kept in the module's memory.
struct tTimerLimits
{
    // The size of that memory, in words of two samples.
    uint32_t capacity = 0;
    // The fewest samples that a channel can take in a record.
    uint32_t fewestSamples = 0;
    uint32_t mostRecords = 0;
};

// Removes a range from those that a channel may use, or keeps it alone, when the channel's settings meet the keys.
struct tRangeRule
{
    // The "selectors" are the channel's excitationSelectors, and "terminals" is its terminal configuration.
    enum class tKind : uint32_t
    {
        removeForFirstSelector,
        removeForSecondSelector,
        removeForTerminals,
        removeForFirstSelectorAndTerminals,
        removeForSecondSelectorAndTerminals,
        keepForFirstSelector,
        keepForSecondSelector,
        keepForTerminals,
        keepForFirstSelectorAndTerminals,
        keepForSecondSelectorAndTerminals,
        removeForUsageType,
        removeForBridgeConfiguration,
        removeForExcitation,
        keepForFirstSelectorAndSource,
        removeForAccessory,
        removeForShunt
    };

    tKind kind{};
    const tKFPXScaledRange* range = nullptr;
    // What the setting must be that the kind names.
    uint32_t key1 = 0;
    // The terminal configuration, for a kind that names two settings.
    uint32_t key2 = 0;
    // Only for removeForExcitation.
    const tExcitationCapsEntry* excitation = nullptr;
    // Only for keepForFirstSelectorAndSource.
    const char16_t* inputSource = nullptr;
};

// A module that measures currents by the voltage on a resistor of its own.
struct tCurrentMeasurementCaps
{
    // The resistor in ohms.
    double shuntResistance = 0;
    // The currents that can be measured, in amperes.
    tLimits limits{};
};

struct tResistanceCaps
{
    // The resistances that can be measured, in ohms.
    tLimits limits{};
    // The numbers of wires by which a sensor can be connected.
    tShortList<uint8_t, 3> configurations{};
    // With three wires, the terminal of the positive input carries the excitation.
    bool thirdWireIsExcitation = false;
};

// Whether so many wires are offered. A usage type that measures no resistance, or more than four, is unknownValue.
bool testCapsMaskBit(const tResistanceCaps&, uint32_t wires, uint32_t usageType, tStatus2&);

struct tBridgeCaps
{
    // The output of the bridge, in volts per volt of excitation.
    tLimits limits{};
    // The module measures only the resistance of a quarter bridge's gage. The rest of the bridge is calculated.
    bool softwareQuarterCompletion = false;
    // A quarter bridge is completed through a terminal of its own.
    bool completionTerminal = false;
};

// Takes an excitation from the channels that meet the key.
struct tExcitationRestriction
{
    // The "selectors" are the channel's excitationSelectors.
    enum class tKind
    {
        forFirstSelector,
        forSecondSelector,
        forUsageType
    };

    tKind kind{};
    const tExcitationCapsEntry* entry = nullptr;
    uint32_t key = 0;
};

// The voltages and currents with which the module can feed a sensor.
struct tExcitationCaps
{
    tShortList<const tExcitationCapsEntry*, 9> supported{};
    // The highest current that a user may ask for. An empty entry stands for the highest that is supported.
    const tExcitationCapsEntry* currentLimit = excitations::empty;
    // The highest voltage that a user may ask for. An empty entry stands for the highest that is supported.
    const tExcitationCapsEntry* voltageLimit = excitations::empty;
    // Each channel can have an excitation of its own. Otherwise all have to agree.
    bool perChannel = false;
    // A current that lies between two supported ones is rounded up from this value on, and down below it.
    const tExcitationCapsEntry* currentThreshold = excitations::empty;
    std::span<const tExcitationRestriction> restrictions{};
    // A sensor that is fed with a current has a bias voltage beyond the input's range. So its channel needs AC
    // coupling.
    bool currentNeedsAC = false;
    // A D-Sub connector has pins for a voltage from outside.
    bool externalPins = false;
};

// A digital filter. Its cutoffs are either fixed frequencies or fractions of the sample rate.
struct tFilterCaps
{
    // What the user calls the kind of filter: a value of the attribute digitalFilterResponse.
    int32_t response = 0;
    uint32_t order = 0;
    // The fixed cutoffs, in hertz.
    std::span<const double> frequencies{};
    // The cutoffs as fractions: the sample rate is divided by these.
    std::span<const double> divisors{};
    // The width of the filter for each fixed cutoff, in seconds. Only counter inputs have it.
    std::span<const double> widths{};
    // Four lists with one entry for each cutoff. The first three tell how long the filter delays its channel: in
    // samples, in timebase periods, or in seconds. The fourth tells how many samples pass until the first one is there.
    std::array<std::span<const double>, 4> valuesAtCutoff{};
};

// The analog trigger of a module, which either has a comparator for the signal or compares the converted samples.
struct tAnalogTriggerCaps
{
    // The width of a threshold in bits.
    uint32_t codeBits = 0;
    // In the unit of the input.
    double maximumHysteresis = 0;
    // The hysteresis of a trigger for which the user has set none, as a part of the highest level.
    double defaultHysteresisFraction = 0;
    // The range of a source that is no channel of the task.
    tLimits defaultRange{};
    // The names of sources that aren't channels.
    std::span<const char* const> extraSources{};
    // The codes span the range of the source. Otherwise they span one that is symmetric about zero.
    bool rawRange = false;
    bool acAllowed = false;
    const char* supervisor = "";
    // The trigger can watch several channels, each with an edge of its own.
    bool multiEdge = false;
    // The module compares converted samples. Otherwise it has a comparator.
    bool sampleCompare = false;
    // 1 means that the signal of a module that compares samples is inverted.
    uint32_t signalModifier = 0;
};

// Something that a module can measure in place of what is wired to the channel, such as its own ground.
struct tInputSource
{
    const char16_t* name = u"";
    // The channel that is converted. -1 stands for the one that the user has named.
    int32_t physicalChannel = -1;
    // The terminal against which it is measured. -1 stands for that of the channel.
    int32_t terminalCode = -1;
};

// What starts a conversion.
namespace convertSourceKind
{
inline constexpr uint32_t slotTimer = 1;
inline constexpr uint32_t software = 2;
inline constexpr uint32_t sampleClock = 3;
}

struct tModuleAICaps
{
    uint32_t channelCount = 0;

    // Converter

    // The width of a code in bits.
    uint32_t resolution = 0;
    // The voltages that an input can measure.
    tLimits inputLimits{};
    // One converter serves all channels, one after the other.
    bool multiplexed = false;
    // How many inner channels the module has for auto-zeroing. With 0 it can't do that.
    int32_t autoZeroCount = 0;
    // The width of a sample in bytes, for a module whose codes stand at the top of it. 0 means at the bottom.
    uint32_t leftJustifiedBytes = 0;
    // The converters are read as two chains, which short scans can't always span.
    bool chainedConverters = false;

    // Timing. All ticks are those of the module's timebase.

    // The module can be slower than its task. It may then convert at its own pace, in *single-convert mode*, and each
    // sample clock takes its latest results.
    bool isSlow = true;
    // Selects the mode flags of the Misc record.
    uint32_t modeWord = 0;
    // A task with this module can have a pause trigger.
    bool canPause = false;
    tConvertTicks leastConvertTicks{};
    // By what the timebase can be divided to make the convert clock of a multiplexed module.
    tCountLimits convertDivisors{};
    // How long the first conversion can be held back, besides the least delay of the chassis.
    tCountLimits delayTicks{};
    // What starts a conversion: one of convertSourceKind.
    uint32_t convertSource = 0;
    // The timebase divided by this is the highest rate at which a slow module repeats its scans.
    uint32_t singleConvertDivisor = 0;
    // The ticks from a convert clock until the result is there, in a multiplexed module.
    uint32_t conversionDelay = 0;
    // What a scan of a multiplexed module takes besides its conversions.
    uint32_t perScanTicks = 0;
    // What a scan takes longer when it has a temperature that needs a second conversion.
    uint32_t temperatureTicks = 0;
    // What the framework is told as the time for a scan that is only repeated. 0 stands for the time of a whole scan.
    uint32_t replicationTicks = 0;
    // Channel n is converted after n + 1 times these ticks.
    std::optional<uint32_t> channelTicks{};
    // 0 means as many as the converter can do.
    double mostScansPerSecond = 0;
    std::optional<tTimingModes> timingModes{};
    // Only delta-sigma modules have this.
    std::optional<tOversampleCaps> oversample{};
    const tIdleTimingCaps* idleTiming = nullptr;
    // Null means that the cartridge timer can't pace the module.
    const tTimerLimits* timerLimits = nullptr;

    // Front end

    // The ranges of the inputs, from the widest to the narrowest within a unit. They are compared by their address.
    std::span<const tKFPXScaledRange> ranges{};
    std::span<const tRangeRule> rangeRules{};
    // The upper threshold of a channel for which the user has set none. 0 leaves it to the sheet of the module.
    double thresholdDefault = 0;
    // The default of aiChannelOption, which only some modules have.
    std::optional<uint32_t> channelOption{};
    // The width of a threshold, which is less than that of a sample. 0 means that the module has no thresholds.
    uint32_t thresholdBits = 0;
    std::optional<tCurrentMeasurementCaps> currentMeasurement{};
    std::optional<tResistanceCaps> resistance{};
    std::optional<tBridgeCaps> bridge{};
    const tExcitationCaps* excitation = nullptr;
    // The digital filters among which the user can choose.
    std::span<const tFilterCaps> filters{};
    // Each channel can have a filter of its own. Otherwise all have to agree.
    bool filterPerChannel = false;
    const tAnalogTriggerCaps* analogTrigger = nullptr;
    // Inputs come in banks of eight. A differential input is measured against that of the next bank.
    bool inputsInBanks = true;
    // Without banks, a differential input is measured against the terminal of channel + this.
    uint32_t differentialOffset = 0;
    std::span<const tInputSource> inputSources{};
    // What a user gets who asks for differential terminals. Without it, the wish is taken as it is.
    std::optional<int32_t> inPlaceOfDifferential{};
    // Each channel has a connector of its own. The accessory on it decides how the channel is wired and what it
    // measures.
    bool accessoryPerChannel = false;
    // Each channel measures any sensor, and has a cold-junction sensor too. What it measures decides which of its
    // terminals carry what, and whether it reads that sensor.
    bool universal = false;
    // The module has the attribute leadOffsetSwitch.
    bool leadOffsetSwitch = false;

    // The faults that the module detects, each as the attribute that lists its channels, such as aiStatus5Channels.
    tShortList<uint32_t, 4> channelStatuses{};
    // One of channelStatuses that never has channels, so that the module isn't asked for it.
    uint32_t alwaysEmptyStatus = 0;

    const char* frontEndSupervisor = nullptr;
    const char* subsystemSupervisor = nullptr;
    const char* timingControllerSupervisor = nullptr;
    const char* timingExpert = nullptr;
};

}
