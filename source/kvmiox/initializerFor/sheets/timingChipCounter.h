// The counters and the frequency output of the timing chip in chassis and controllers. All eight counters are alike.
// Names with "timeAware" are only for a chassis that keeps time. `tmx5/rvi` installs these sheets, when that chip's
// library asks for them.
#pragma once

#include "kvmiox/initializerFor/sheets/commonLines.h"

#include <bit>

namespace nKVMEX100::sheets::timingChip
{

// The filter of a terminal. Its five attributes have consecutive IDs.
constexpr auto terminalFilter(uint32_t enable)
{
    // The caller passes the ID of the first attribute, and the other four are counted up from it,
    // so 100 would give 101 to 104. Passing the ID of another member of the group would shift all
    // five settings onto the wrong attributes.
    const uint32_t minimumPulseWidth = enable + 1;
    const uint32_t timebaseSource = enable + 2;
    const uint32_t timebaseRate = enable + 3;
    const uint32_t secondEnable = enable + 4;
    // The order of types (flag, f64, text, f64, flag) follows the offsets above, and a swap would
    // give an attribute a setting of the wrong type. The source text and the rate of 80e6 describe
    // the same timebase, so change them together.
    return tLines{
        flagOnFirst(enable, 0),
        f64(minimumPulseWidth, 0, anyFinite),
        text(timebaseSource, u"80MHzTimebase"),
        f64(timebaseRate, 80e6, between(nearlyZero, 80e6)),
        flagOnFirst(secondEnable, 0),
    };
}

// Both levels are in the range whatever the start is. Callers differ only in the start: the idle
// level of a pulse begins low, the level of the pause trigger high.
constexpr tLine lowOrHigh(uint32_t attribute, int32_t start)
{
    return i32(attribute, start, oneOf(level::low, level::high));
}

// Input and output channels both get this line, each with its own ID, so a mechanism added here is
// offered for both directions.
constexpr tLine transferMechanism(uint32_t attribute)
{
    return i32(attribute, transfer::programmedIO, oneOf(transfer::programmedIO, transfer::dma, transfer::usbBulk));
}

// Device

inline constexpr tLines device{
    u64(id::inputBufferSize, 1000),
    u64(id::inputOnboardBufferSize, 255, between(0, 255)),
    u64(id::outputBufferSize, 1000),
    u64(id::outputOnboardBufferSize, 127, onlyDefault),
    i32(id::overwriteMode, overwriteMode::doNotOverwrite,
        oneOf(overwriteMode::doNotOverwrite, overwriteMode::overwrite)),
    readWaitMode(waitMode::waitMode0),
    waitTime(id::inputWaitTime),
    i32(id::regenerationMode, regenerationMode::allow, oneOf(regenerationMode::allow, regenerationMode::doNotAllow)),
    writeWaiting,
    u32(id::singlePointInputSetting, 0),
};

// The lines of `device` aren't nested here, so this sheet alone leaves buffers, wait modes and
// regeneration without their settings.
inline constexpr tLines timeAwareDevice{inputSyncUnlocked, outputSyncUnlocked};

// Timing

inline constexpr tLines bufferedAcquisition{
    i32(id::acquisitionType, acquisitionType::finite, oneOf(acquisitionType::finite, acquisitionType::continuous)),
};

// This writes the same attribute as `bufferedAcquisition`, with one more value in the range. A
// channel needs one of the two: if both are installed, the range of the later one stays.
inline constexpr tLines bufferedOrSinglePointAcquisition{
    i32(id::acquisitionType, acquisitionType::finite,
        oneOf(acquisitionType::finite, acquisitionType::continuous, acquisitionType::hardwareTimedSinglePoint)),
};

// The acquisition type is missing here on purpose of neither sheet above being nested, so one of
// those two has to be installed as well. Rates of the sample clock and its timebase start at 0,
// which their ranges include, and end at the 80 MHz of the timebase. The two wait mode lines
// differ: `singlePointWaitMode` takes three modes, 8986 only the first two.
inline constexpr tLines timing{
    i32(id::sampleTimingType, sampleTimingType::onDemand,
        oneOf(sampleTimingType::onDemand, sampleTimingType::sampleClock, sampleTimingType::implicit)),
    u64(id::samplesPerChannel, 1000),
    textList(5911),
    i32(5967, 10307, oneOf(10265, 10307)),
    i32(5912, 10095, oneOf(10095, 10096)),
    lowOrHigh(6250, level::low),
    textList(id::sampleClockExportTerminals),
    textList(8814),
    f64(id::dsaTimebaseRate, 0, anyFinite),
    text(id::dsaTimebaseSource, u"None"),
    f64(id::sampleClockRate, 0, between(0, 80e6)),
    text(id::sampleClockSource, u""),
    activeEdge(id::sampleClockActiveEdge),
    f64(id::sampleClockTimebaseRate, 0, between(0, 80e6)),
    text(id::sampleClockTimebaseSource, u""),
    activeEdge(id::sampleClockTimebaseActiveEdge),
    u32(id::exportedSignalLine, unassigned),
    i32(id::exportedSignal, signal::sampleClock, oneOf(signal::sampleClock, signal::signal2, 12494)),
    terminalFilter(id::sampleClockFilterEnable),
    u64(id::inputBlockSize, 0),
    u64(id::outputBlockSize, 0),
    transferValues,
    i32(10593, 14615, oneOf(14615, 14616)),
    i32(12028, 15862, oneOf(15862, 15863)),
    i32(12029, 14615, oneOf(14615, 14616)),
    singlePointSettings,
    i32(id::singlePointWaitMode, waitMode::waitMode0,
        oneOf(waitMode::waitMode0, waitMode::waitMode1, waitMode::waitMode2)),
    i32(8986, waitMode::waitMode0, oneOf(waitMode::waitMode0, waitMode::waitMode1)),
};

// The given types apply to the start trigger and to the arm start trigger alike; the pause trigger
// has its own fixed pair. `startTypes` has to contain `none`, because both triggers start with it
// and the installer doesn't check a default against its range.
constexpr auto triggersWith(const tAllowed& startTypes)
{
    // The three groups look alike but start with different sources: empty for the start trigger,
    // `Low` for the pause trigger, `PFI0` for the arm start trigger. Folding them into one helper
    // would need the source as an argument, or a default would change.
    return tLines{
        i32(id::startTriggerType, triggerType::none, startTypes),
        text(id::startTriggerDigitalSource, u""),
        activeEdge(id::startTriggerDigitalEdge),
        flagOnFirst(id::startTriggerRecordSwitch, 0),
        terminalFilter(id::startTriggerFilterEnable),
        i32(id::pauseTriggerType, triggerType::none, oneOf(triggerType::none, triggerType::digitalLevel)),
        text(id::pauseTriggerDigitalSource, u"Low"),
        lowOrHigh(id::pauseTriggerDigitalLevel, level::high),
        terminalFilter(id::pauseTriggerFilterEnable),
        i32(id::armStartTriggerType, triggerType::none, startTypes),
        text(id::armStartTriggerDigitalSource, u"PFI0"),
        activeEdge(id::armStartTriggerDigitalEdge),
        terminalFilter(id::armStartTriggerFilterEnable),
        i32(12160, 10230, onlyDefault),
    };
}

// For a chassis without time, the two start types are `none` and a digital edge. The variant that
// also takes a time is nested in `timeAwareTiming`.
inline constexpr auto triggers = triggersWith(oneOf(triggerType::none, triggerType::digitalEdge));

// The trigger lines at the end write the same attributes as `triggers`, with `time` added to the
// start types, so this sheet takes the place of `triggers`. Installing `triggers` after it would
// narrow both ranges again and shut out a start at a time. The lines of `timing` aren't included.
inline constexpr tLines timeAwareTiming{
    timescaleOf(id::armStartTriggerTimescale),
    zeroTime(id::armStartTriggerTime),
    timescaleOf(id::startTriggerTimescale),
    zeroTime(id::startTriggerTime),
    flag(id::armStartTriggerTimestampEnable, 0),
    zeroTime(id::armStartTriggerTimestamp),
    timescaleOf(id::armStartTriggerTimestampTimescale),
    flag(id::sampleClockTimestampEnable, 0),
    zeroTime(id::sampleClockTimestamp),
    timescaleOf(id::sampleClockTimestampTimescale),
    flag(id::startTriggerTimestampEnable, 0),
    zeroTime(id::startTriggerTimestamp),
    timescaleOf(id::startTriggerTimestampTimescale),
    u32(id::timeSyncExcluded, 0),
    syncDomain,
    triggersWith(oneOf(triggerType::none, triggerType::digitalEdge, triggerType::time)),
};

// Channel

inline constexpr tLines channel{
    i32(id::channelType, channelType::counterInput, oneOf(channelType::counterInput, channelType::counterOutput)),
    i32(id::ciUsageType, usageTypeCI::countEdges,
        oneOf(usageTypeCI::frequency, usageTypeCI::period, usageTypeCI::pulseWidth, usageTypeCI::semiPeriod,
              usageTypeCI::twoEdgeSeparation, usageTypeCI::pulseFrequency, usageTypeCI::pulseTime,
              usageTypeCI::pulseTicks, usageTypeCI::angularPosition, usageTypeCI::linearPosition,
              usageTypeCI::countEdges)),
    i32(id::coUsageType, counterOutputUsageType::pulseFrequency,
        oneOf(counterOutputUsageType::pulseFrequency, counterOutputUsageType::pulseTime,
              counterOutputUsageType::pulseTicks)),
    text(6438, u""),
    u32(11976, 0, onlyDefault),
    u32(12358, 0, onlyDefault),
};

inline constexpr tLines timeAwareChannel{onSyncUnlock};

// Input

inline constexpr tLines inputChannel{
    f64(id::measurementUpperLimit, 125e6, anyFinite),
    f64(id::measurementLowerLimit, 0, anyFinite),
    transferMechanism(id::ciTransferMechanism),
    i32(id::ciTransferCondition, inputCondition::standard, onlyDefault),
    u32(11986, 0, onlyDefault),
    u32(328, 0, onlyDefault),
    i32(329, level::low, onlyDefault),
    u32(336, 0, onlyDefault),
    u32(8761, 1, oneOf(1, 2, 8)),
    usbRequestCount(id::ciUsbRequestCount),
    usbRequestSize(id::ciUsbRequestSize),
};

// These belong to the measurements that count ticks of a timebase.
inline constexpr tLines counterTimebase{
    text(id::counterTimebaseSource, u"80MHzTimebase"),    activeEdge(id::counterTimebaseActiveEdge),
    f64(id::counterTimebaseRate, 80e6, between(0, 80e6)), u32(8620, 1, onlyDefault),
    terminalFilter(id::counterTimebaseFilterEnable),
};

// Initial count and reset value may take any value of 32 bits, 0 to 4294967295. The three filters
// alone make 15 settings, five for each terminal. The line for 8620 also stands in
// `counterTimebase` with the same default and range, so the order of the two sheets doesn't matter
// for it.
inline constexpr tLines countEdges{
    counterDirection,
    u32(id::initialCount, 0, between(0, largestU32)),
    activeEdge(id::countInputActiveEdge),
    u32(8620, 1, onlyDefault),
    terminalFilter(id::countDirectionFilterEnable),
    terminalFilter(id::countInputFilterEnable),
    flagOnFirst(id::countResetEnable, 0),
    u32(id::countResetValue, 0, between(0, largestU32)),
    activeEdge(id::countResetActiveEdge),
    terminalFilter(id::countResetFilterEnable),
};

// Unlike `terminalFilter`, this takes the ID of every attribute instead of counting up from the
// first. The arguments have the same type, so the compiler won't notice when two are swapped;
// their order is method, time, divisor.
constexpr auto measuringMethod(uint32_t method, uint32_t measurementTime, uint32_t divisor)
{
    // The shortest measurement time, 1e-7 s, spans 8 ticks of an 80 MHz timebase. The divisor
    // starts at its lower bound of 4, so it can only be raised.
    return tLines{
        i32(method, frequencyMethod::timesOnePeriod,
            oneOf(frequencyMethod::timesOnePeriod, frequencyMethod::countsInGate,
                  frequencyMethod::timesSeveralPeriods)),
        f64(measurementTime, 0.001, between(1e-7, infinity)),
        u32(divisor, 4, between(4, largestU32)),
    };
}

// The flag 11985 starts at 1, as does its counterpart 11984 in `frequency`; the other flags in
// these sheets start at 0.
inline constexpr tLines period{
    counterTimeUnits(id::periodUnits),
    activeEdge(id::periodActiveEdge),
    measuringMethod(id::periodMethod, id::periodMeasurementTime, id::periodDivisor),
    terminalFilter(id::periodFilterEnable),
    flagOnFirst(11985, 1),
};

// This mirrors `period` with IDs and units of its own. What changes in `measuringMethod` reaches
// both sheets, but an edit to the lines here has to be repeated there by hand.
inline constexpr tLines frequency{
    counterFrequencyUnits,
    activeEdge(id::frequencyActiveEdge),
    measuringMethod(id::frequencyMethod, id::frequencyMeasurementTime, id::frequencyDivisor),
    terminalFilter(id::frequencyFilterEnable),
    flagOnFirst(11984, 1),
};

// There is no `measuringMethod` here, so this measurement gets no setting for method, measurement
// time or divisor.
inline constexpr tLines semiPeriod{
    counterTimeUnits(id::semiPeriodUnits),
    activeEdge(id::semiPeriodActiveEdge),
    terminalFilter(id::semiPeriodFilterEnable),
};

// Each of the two edges has its own active edge and its own filter, so they may come from
// different terminals. The filters make ten settings.
inline constexpr tLines twoEdgeSeparation{
    counterTimeUnits(id::twoEdgeSeparationUnits),
    activeEdge(id::twoEdgeSeparationFirstActiveEdge),
    activeEdge(id::twoEdgeSeparationSecondActiveEdge),
    terminalFilter(id::twoEdgeSeparationFirstFilterEnable),
    terminalFilter(id::twoEdgeSeparationSecondFilterEnable),
};

inline constexpr tLines pulseWidth{
    counterTimeUnits(id::pulseWidthUnits),
    activeEdge(id::pulseWidthActiveEdge),
    terminalFilter(id::pulseWidthFilterEnable),
};

// Linear and angular encoders share these lines, but neither of their sheets nests them. An
// encoder channel therefore needs this sheet and one of the next two. The filters of A, B and the
// index make 15 settings.
inline constexpr tLines encoder{
    encoderDecoding(id::positionEncoderType),      encoderIndex,
    terminalFilter(id::positionAFilterEnable),     terminalFilter(id::positionBFilterEnable),
    terminalFilter(id::positionIndexFilterEnable),
};

// The initial position may be negative, but the distance for each pulse has to be positive: its
// range starts at `nearlyZero`, which keeps out 0, with which the position would never move.
inline constexpr tLines linearEncoder{
    counterLengthUnits,
    f64(id::initialPosition, 0, between(-infinity, infinity)),
    f64(id::positionDistancePerPulse, 1, between(nearlyZero, infinity)),
};

// With the default of 24 pulses to a revolution, one pulse stands for 360 / 24 = 15 degrees. The
// lower bound of 1 keeps out 0, for which there would be no angle for each pulse.
inline constexpr tLines angularEncoder{
    counterAngleUnits,
    f64(id::initialAngle, 0, between(-infinity, infinity)),
    u32(id::positionPulsesPerRevolution, 24, between(1, largestU32)),
};

// Ticks have no unit to choose, so there is no line for units as in the two sheets that follow.
inline constexpr tLines pulseInputTicks{
    activeEdge(id::pulseInputTicksActiveEdge),
    terminalFilter(id::pulseInputTicksFilterEnable),
};

// `onlyDefault` leaves seconds as the one unit, so code that reads this measurement needs no
// conversion for others.
inline constexpr tLines pulseInputTime{
    i32(id::pulseInputTimeUnits, timeUnits::seconds, onlyDefault),
    activeEdge(id::pulseInputTimeActiveEdge),
    terminalFilter(id::pulseInputTimeFilterEnable),
};

inline constexpr tLines pulseInputFrequency{
    i32(id::pulseInputFrequencyUnits, frequencyUnits::hertz, onlyDefault),
    activeEdge(id::pulseInputFrequencyActiveEdge),
    terminalFilter(id::pulseInputFrequencyFilterEnable),
};

// Output

inline constexpr tLines outputChannel{
    text(id::counterOutputTimebaseSource, u"80MHzTimebase"),
    activeEdge(id::counterOutputTimebaseActiveEdge),
    f64(id::counterOutputTimebaseRate, 80e6, between(nearlyZero, 80e6)),
    u32(661, 0, between(0, 255)),
    transferMechanism(id::coTransferMechanism),
    i32(id::coTransferCondition, outputCondition::fullDepth, onlyDefault),
    u32(11987, 0, onlyDefault),
    flagOnFirst(11979, 0),
    flagOnFirst(11977, 0),
    u32(659, 0, onlyDefault),
    i32(660, level::low, onlyDefault),
    u32(8813, 1, oneOf(1, 2, 8)),
    terminalFilter(id::counterOutputTimebaseFilterEnable),
    usbRequestCount(id::coUsbRequestCount),
    usbRequestSize(id::coUsbRequestSize),
};

// The three kinds of pulse output differ only in `shape`; the idle level and the two lines after
// it are common. The common IDs are the same in each kind, so a change here reaches ticks, time
// and frequency at once.
constexpr auto pulseOutput(const auto& shape)
{
    return tLines{lowOrHigh(id::pulseOutputIdleLevel, level::low), shape, u32(6414, 0, onlyDefault),
                  u32(8959, 0, onlyDefault)};
}

// By default a period has 10000 + 10000 = 20000 ticks, which at the default timebase of 80 MHz
// makes 4 kHz with equal halves. Each half needs at least 2 ticks, while the delay may be 0.
inline constexpr auto pulseOutputTicks = pulseOutput(tLines{
    u32(id::pulseOutputHighTicks, 10000, between(2, largestU32)),
    u32(id::pulseOutputLowTicks, 10000, between(2, largestU32)),
    u32(id::pulseOutputDelayTicks, 0, between(0, largestU32)),
});

// The defaults add up to 0.0005 + 0.0005 = 0.001 s, so this is the same pulse train as the default
// of `pulseOutputFrequency`: 1 kHz with a duty cycle of 0.5. Changing one sheet alone would make
// them differ.
inline constexpr auto pulseOutputTime = pulseOutput(tLines{
    i32(id::pulseOutputTimeUnits, timeUnits::seconds, onlyDefault),
    f64(id::pulseOutputHighTime, 0.0005, between(0, infinity)),
    f64(id::pulseOutputLowTime, 0.0005, between(0, infinity)),
    f64(id::pulseOutputTimeDelay, 0, between(0, infinity)),
});

// A duty cycle is above 0 and below 1, by about 1.19e-07 each.
inline constexpr tAllowed properFraction =
    between(std::bit_cast<double>(0x3E80000010000010), std::bit_cast<double>(0x3FEFFFFFBFFFFFC0));

// The default of 1000 Hz at 0.5 is high for 0.5 ms and low for 0.5 ms. `properFraction` keeps both
// parts of the period from vanishing.
inline constexpr auto pulseOutputFrequency = pulseOutput(tLines{
    i32(id::pulseOutputFrequencyUnits, frequencyUnits::hertz, onlyDefault),
    f64(id::pulseOutputFrequency, 1000, between(nearlyZero, 25e6)),
    f64(id::pulseOutputDutyCycle, 0.5, properFraction),
    f64(id::pulseOutputFrequencyDelay, 0, between(0, infinity)),
});

// The frequency output

inline constexpr tLines frequencyOutputChannel{
    i32(id::channelType, channelType::counterOutput, onlyDefault),
    text(6438, u""),
    i32(id::coUsageType, counterOutputUsageType::pulseFrequency, onlyDefault),
    text(id::counterOutputTerminal, u""),
    i32(id::pulseOutputIdleLevel, level::low, onlyDefault),
    i32(id::pulseOutputFrequencyUnits, frequencyUnits::hertz, onlyDefault),
    f64(id::pulseOutputFrequency, 20e6, between(0, 20e6)),
    f64(id::pulseOutputDutyCycle, 0.5, onlyDefault),
    f64(id::pulseOutputFrequencyDelay, 0, onlyDefault),
};

// This stands in place of `timing` and the acquisition sheets, as timing type and acquisition type
// have one permitted value each. Installing `timing` after it would set the timing type back to
// `onDemand` and widen its range.
inline constexpr tLines frequencyOutputTiming{
    i32(id::sampleTimingType, sampleTimingType::implicit, onlyDefault),
    i32(id::acquisitionType, acquisitionType::continuous, onlyDefault),
    u64(id::samplesPerChannel, 1000),
};

}
