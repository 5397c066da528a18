// The sheets for digital input and output on chassis and controllers. Names with DIO are for lines without a clock, and
// those with CDIO for *correlated* ones, which are read or written at the ticks of a clock. The watchdog is here too.
#pragma once

#include "kvmiox/initializerFor/sheets/chassisLines.h"

namespace nKVMEX100::sheets
{

// Describes digital tasks with and without a clock, and the watchdog, by the start values and
// limits of their attributes. Clocked input and output share one device sheet and one channel
// sheet, but have a timing sheet each. Both timing sheets open with digitalClockAndStart and close
// with digitalAcquisition, and put between them what their direction needs, so an edit to either
// shared part changes both directions.
inline constexpr tLines chassisDIODevice{
    u32(id::dioModuleStatus, 0),
    reported(id::outputStatus2Reported, id::outputStatus2Channels),
    outputSyncUnlocked,
    inputSyncUnlocked,
};

// The onboard input buffer cannot be resized: it is 511 on a chassis and 0 on a controller. The
// output buffer takes one of two sizes, not a range, so 1000 is refused although it lies between
// 63 and 2047.
inline constexpr tLines chassisCDIODevice{
    u64(id::inputBufferSize, 0),
    except(profile::controller, u64(id::inputOnboardBufferSize, 511, onlyDefault)),
    only(profile::controller, u64(id::inputOnboardBufferSize, 0, onlyDefault)),
    overwriting,
    u64(id::outputBufferSize, 0),
    except(profile::controller, u64(id::outputOnboardBufferSize, 2047, oneOf(2047, 63))),
    only(profile::controller, u64(id::outputOnboardBufferSize, 2047, oneOf(2047, 127))),
    regenerating,
    readWaitMode(waitMode::sleep),
    waitTime(id::inputWaitTime),
    writeWaiting,
    u32(id::portWidth, 0),
    only(profile::controller, u32(id::singlePointInputSetting, 0)),
};

// Called once for input and once for output, so both directions follow the same rule. Each branch
// starts at programmed I/O, and they differ in what else may be chosen.
constexpr auto digitalTransferMechanism(uint32_t attribute)
{
    return tLines{
        only(profile::usb, i32(attribute, transfer::programmedIO, usbBulkOrProgrammedIO)),
        only(profile::network, i32(attribute, transfer::programmedIO)),
        only(profile::controller, i32(attribute, transfer::programmedIO,
                                      oneOf(transfer::dma, transfer::byRequests, transfer::programmedIO))),
    };
}

inline constexpr tLines chassisCDIOChannel{
    digitalTransferMechanism(id::diTransferMechanism),
    digitalTransferMechanism(id::doTransferMechanism),
    i32(id::diTransferCondition, inputCondition::standard, oneOf(inputCondition::standard, inputCondition::halfDepth)),
    i32(id::doTransferCondition, outputCondition::fullDepth,
        oneOf(outputCondition::fullDepth, outputCondition::halfDepth)),
    u32(id::doUseOnlyOnboardMemory, 0),
    usbRequestSize(id::diUsbRequestSize),
    usbRequestSize(id::doUsbRequestSize),
    requestCount(id::diUsbRequestCount),
    requestCount(id::doUsbRequestCount),
};

// Input and output timing begin with these lines, and end with digitalAcquisition.
inline constexpr tLines digitalClockAndStart{
    timebaseDivisor(2),
    sampleClockInput,
    singlePoint,
    sampleRateUpTo(80e6),
    digitalStartTypes,
    startDelay,
    u32(id::startTriggerRecordSwitch, 0, onlyDefault),
    digitalStartTrigger(u"PFI6"),
    u32(id::segmentIndex, unassigned),
};

// An empty timeSync() leaves out the sync pulse coordinator that analog output has.
inline constexpr tLines digitalAcquisition{
    acquisition,
    text(id::sampleClockSource, u"OnboardClock"),
    textList(id::sampleClockExportTerminals),
    timeSync(),
};

// Change detection needs several of these lines at once: the lists of rising and falling lines,
// the exported signal and the third sample timing type, which output lacks. The external timestamp
// stands here twice under opposite conditions, so each product gets it once but at a different
// place. Removing either one would take it from some products.
inline constexpr tLines chassisCDIOInputTiming{
    digitalClockAndStart,
    dedicatedEngine(3),
    triggerOf(id::referenceTriggerType, triggerType::digitalEdge),
    pretriggerSamples,
    digitalReferenceTrigger(u"PFI7"),
    textList(id::risingEdgeLines),
    textList(id::fallingEdgeLines),
    flag(id::changeDetectionFlag, 1),
    textList(id::changeDetectionExportTerminals),
    u32(id::inputOverflow, 0, oneOf(1)),
    i32(id::exportedSignal, signal::changeDetection, onlyDefault),
    u32(id::exportedSignalLine, unassigned),
    timingTimeout,
    u64(id::inputBlockSize, 0),
    transferValues,
    i32(id::sampleTimingType, sampleTimingType::onDemand,
        oneOf(sampleTimingType::sampleClock, sampleTimingType::onDemand, sampleTimingType::changeDetection)),
    referenceTriggerTimestamp,
    digitalPauseTypes,
    digitalPauseTrigger,
    timestampEnable(id::sampleClockTimestampEnable, 1),
    only(profile::timed, externalTimestamp),
    startTriggerTime,
    sampleClockTimestamp,
    startTriggerTimestamp,
    except(profile::timed, externalTimestamp),
    digitalAcquisition,
};

// Sample clock timestamps start switched off here even on a timed product, whereas input starts
// with them on.
inline constexpr tLines chassisCDIOOutputTiming{
    digitalClockAndStart, dedicatedEngine(1),   u64(id::outputBlockSize, 0),
    transferValues,       onDemandOrClocked,    u32(id::allowDefaultSampleClockRate, 0),
    digitalPauseTypes,    digitalPauseTrigger,  timestampEnable(id::sampleClockTimestampEnable, 0),
    startTriggerTime,     sampleClockTimestamp, startTriggerTimestamp,
    digitalAcquisition,
};

// The timeout starts at -1, so its range has to admit negative numbers. A lower bound of 0 would
// shut out the start value.
inline constexpr tLines chassisWatchdogDevice{
    u32(id::watchdogNetworkFlag, 0, between(0, 1)),
    f64(id::watchdogTimeout, -1, anyFinite),
    u32(id::watchdogExpired, 0, between(0, 1)),
    u32(id::watchdogFixedFlag, 1, onlyDefault),
};

}
