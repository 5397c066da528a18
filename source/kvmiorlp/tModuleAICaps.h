// What an analog-input module can do: its converter, its clocks and its front end.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/commonCaps.h"
#include "kvmiorlp/excitations.h"
#include "kvmiorlp/tDiscreteSampleRateCaps.h"

namespace nKVMRX100
{

struct tTimingMode
{
    int32_t mode = 0; // the caps index of an ADC timing mode
    uint32_t divisor = 0;
    uint32_t conversionDelayTicks = 0;
    std::optional<double> rate{};
    // What the slot's timer divides by in this mode. Without it, that depends on the single-convert mode alone.
    std::optional<uint32_t> timerDivisor{};
};

struct tTimingModes
{
    int32_t defaultMode = 0;
    tShortList<tTimingMode, 4> entries{};
    bool filterFollowsMode =
        false; // channels choose a mode by asking for its filter, whose frequency is the mode's rate
};

struct tDecimation
{
    uint32_t divisor = 0;
    double lowestTimebase = 0;
    double gain = 1;
    double delaySamples = 0;
};

struct tOversampleMode
{
    uint32_t factor = 0;
    tCountLimits divisors{};
    tShortList<nKVMRXLP100::tDiscreteSampleRateCaps, 1> sampleRates{};
    std::span<const tDecimation> decimations{}; // ascending; for a converter that can't divide by every number

    // The converter's delay. Both lists go by the place of the decimation, and count as 0 where they end.
    double delaySamples = 0;
    std::span<const uint32_t> fixedDelayTicks{}; // without a digital filter: undivided, then divided
    std::span<const double> delayPerDivisor{};
};

// A delta-sigma converter samples at timebase / (factor x divisor).
struct tOversampleCaps
{
    uint32_t smallestDivisor = 0; // the least product of factor and divisor
    uint32_t largestDivisor = 0;  // the greatest product of factor and divisor
    tShortList<tOversampleMode, 2> modes{};
    // The converter has a highest rate, which smallestDivisor gives on the second timebase. A slower timebase may be
    // divided by less.
    bool limitedByRate = false;

    // To settle after a sync pulse, the converter needs the timebase periods of its mode's delayPerDivisor. With this
    // flag it also needs the mode's fixedDelayTicks.
    bool settlesForFixedDelay = false;
    std::optional<double> settlingAtSmallestDivisor{}; // the periods to settle in, whatever the mode says
};

// A module that paces its data by idling between two scans.
struct tIdleTimingCaps
{
    uint32_t sampleCycles = 0;
    uint32_t gapCycles = 0; // between two samples
    tCountLimits idleTicks{};
    double clockRate = 0;
};

struct tTimerLimits
{
    uint32_t capacity = 0;
    uint32_t fewestSamples = 0;
    uint32_t mostRecords = 0;
};

// Removes a range from those that a channel may use, or keeps it alone, when the channel's settings meet the keys.
struct tRangeRule
{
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
    uint32_t key1 = 0;
    uint32_t key2 = 0;
    const tExcitationCapsEntry* excitation = nullptr;
    const char16_t* inputSource = nullptr;
};

struct tCurrentMeasurementCaps
{
    double shuntResistance = 0;
    tLimits limits{};
};

struct tResistanceCaps
{
    tLimits limits{};
    tShortList<uint8_t, 3> configurations{}; // numbers of wires
    bool thirdWireIsExcitation = false;      // with three wires the positive input's terminal carries the excitation
};

// Whether so many wires are offered. A usage type that measures no resistance, or more than four, is unknownValue.
bool testCapsMaskBit(const tResistanceCaps&, uint32_t wires, uint32_t usageType, tStatus2&);

struct tBridgeCaps
{
    tLimits limits{};
    bool softwareQuarterCompletion = false;
    bool completionTerminal = false; // a quarter bridge is completed through a terminal of its own
};

// Takes an excitation from the channels that meet the key.
struct tExcitationRestriction
{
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

struct tExcitationCaps
{
    tShortList<const tExcitationCapsEntry*, 9> supported{};
    const tExcitationCapsEntry* currentLimit = excitations::empty;
    const tExcitationCapsEntry* voltageLimit = excitations::empty;
    bool perChannel = false;
    const tExcitationCapsEntry* currentThreshold = excitations::empty; // from here on a current is rounded up
    std::span<const tExcitationRestriction> restrictions{};
    bool currentNeedsAC = false; // the bias voltage of a sensor that is fed with a current exceeds the input's range
    bool externalPins = false;   // a D-Sub connector has pins for a voltage from outside
};

// The cutoffs are either fixed frequencies or fractions of the sample rate.
struct tFilterCaps
{
    int32_t response = 0;
    uint32_t order = 0;
    std::span<const double> frequencies{};
    std::span<const double> divisors{};
    std::span<const double> widths{};                        // counter inputs: seconds, one for each frequency
    std::array<std::span<const double>, 4> valuesAtCutoff{}; // for the channel's delay; one for each cutoff, or none
};

struct tAnalogTriggerCaps
{
    uint32_t codeBits = 0;
    double maximumHysteresis = 0;
    double defaultHysteresisFraction = 0;
    tLimits defaultRange{};                      // for a source that is no channel of the task
    std::span<const char* const> extraSources{}; // the names of such sources
    bool rawRange = false;                       // the codes span the source's own range, not a symmetric one
    bool acAllowed = false;
    const char* supervisor = "";
    bool multiEdge = false;
    bool sampleCompare = false; // compares converted samples; otherwise it has a comparator
    uint32_t signalModifier = 0;
};

struct tInputSource
{
    const char16_t* name = u"";
    int32_t physicalChannel = -1; // -1: the channel's own
    int32_t terminalCode = -1;    // likewise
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
    uint32_t resolution = 0; // bits
    tLimits inputLimits{};
    bool multiplexed = false; // one converter for all channels
    int32_t autoZeroCount = 0;
    uint32_t leftJustifiedBytes = 0; // not 0: the codes stand at the top of so many bytes
    bool chainedConverters = false;  // converters are read as two chains, which short scans can't always span

    // Timing, in ticks of the module's timebase
    bool isSlow = true;            // in single-convert mode by default
    uint32_t modeWord = 0;         // selects the mode flags of the Misc record
    uint32_t pauseTriggerWord = 0; // 0: no pause trigger
    tConvertTicks leastConvertTicks{};
    tCountLimits convertDivisors{};
    tCountLimits delayTicks{};         // beyond the least of the chassis
    uint32_t convertSource = 0;        // convertSourceKind
    uint32_t singleConvertDivisor = 0; // timebase / the highest rate at which a slow module repeats its scans
    uint32_t conversionDelay = 0;
    uint32_t perScanTicks = 0;
    uint32_t temperatureTicks = 0; // added to a scan with a temperature that needs a second conversion
    uint32_t replicationTicks = 0;
    std::optional<uint32_t> channelTicks{}; // channel n converts after n + 1 times these
    double mostScansPerSecond = 0;          // 0: as many as the converter can do
    std::optional<tTimingModes> timingModes{};
    std::optional<tOversampleCaps> oversample{};
    const tIdleTimingCaps* idleTiming = nullptr;
    const tTimerLimits* timerLimits = nullptr; // null: can't be timed by the cartridge timer

    // Front end
    std::span<const tKFPXScaledRange> ranges{}; // widest first within a unit; known by their address
    std::span<const tRangeRule> rangeRules{};
    double thresholdDefault = 0;
    std::optional<uint32_t> channelOption{}; // the default of aiChannelOption, which only some modules have
    uint32_t thresholdBits = 0;              // fewer than the resolution; 0: the module compares with no thresholds
    std::optional<tCurrentMeasurementCaps> currentMeasurement{};
    std::optional<tResistanceCaps> resistance{};
    std::optional<tBridgeCaps> bridge{};
    const tExcitationCaps* excitation = nullptr;
    std::span<const tFilterCaps> filters{}; // digital ones
    bool filterPerChannel = false;
    const tAnalogTriggerCaps* analogTrigger = nullptr;
    uint32_t frontEndKind = 0;       // 0: the negative terminal is that of channel + 8
    uint32_t differentialOffset = 0; // otherwise that of channel + this
    std::span<const tInputSource> inputSources{};
    std::optional<int32_t> inPlaceOfDifferential{}; // what a user gets who asks for differential terminals
    // Each channel has a connector of its own. The accessory on it decides how the channel is wired and what it
    // measures.
    bool accessoryPerChannel = false;
    // Each channel measures any sensor, and has a cold-junction sensor too. What it measures decides which of its
    // terminals carry what, and whether it reads that sensor.
    bool universal = false;
    bool leadOffsetSwitch = false;

    // The faults that the module detects, each as the attribute that lists its channels, such as aiStatus5Channels.
    tShortList<uint32_t, 4> channelStatuses{};
    uint32_t alwaysEmptyStatus = 0; // one of channelStatuses for which the module isn't asked

    const char* frontEndSupervisor = nullptr;
    const char* subsystemSupervisor = nullptr;
    const char* timingControllerSupervisor = nullptr;
    const char* timingExpert = nullptr;
};

}
