// The sheets of chassis and controllers for a task on a counter module. The chassis's own counters are those of its
// timing chip, in timingChipCounter.h.
#pragma once

#include "kvmiox/initializerFor/sheets/chassisLines.h"

namespace nKVMEX100::sheets
{

// Sets up a counter input task with start values and allowed values for its device, timing and
// channel attributes. The device sheet spells out its wait modes, because readWaitMode would let
// in waitMode0 too. Buffers, clock exports and the choice of engine come from lines meant for
// analog and counter inputs alike.
inline constexpr tLines chassisCIDevice{
    inputBuffers,
    i32(id::inputWaitMode, waitMode::sleep, oneOf(waitMode::waitMode1, waitMode::waitMode2, waitMode::sleep)),
    waitTime(id::inputWaitTime),
    inputSyncUnlocked,
};

// The arm start trigger has its own type, source, edge, filter, time and timestamp beside those of
// the start trigger. Here finiteOrContinuous takes the place of acquisition, so that even a
// controller refuses hardwareTimedSinglePoint. Sample clock timestamps start at 1 on a timed
// product and stay at 0 on others.
inline constexpr tLines chassisCITiming{
    timebaseDivisor(2),
    sampleClockInput,
    sampleRateUpTo(40e6),
    highestSampleRate(40e6, 40e6),
    allStartTypes,
    timeOrTriggerOf(id::armStartTriggerType, triggerType::digitalEdge),
    startDelay,
    digitalStartTrigger(u"PFI0"),
    allReferenceTypes,
    pretriggerSamples,
    digitalReferenceTrigger(u"PFI1"),
    allPauseTypes,
    digitalPauseTrigger,
    text(id::armStartTriggerDigitalSource, u""),
    activeEdge(id::armStartTriggerDigitalEdge),
    digitalFilter(id::armStartTriggerFilterEnable),
    pointInTime(id::armStartTriggerTimescale, id::armStartTriggerTime),
    startTriggerTime,
    timestampEnable(id::armStartTriggerTimestampEnable, 0),
    zeroTime(id::armStartTriggerTimestamp),
    timescaleOf(id::armStartTriggerTimestampTimescale),
    timestampEnable(id::sampleClockTimestampEnable, 1),
    sampleClockTimestamp,
    startTriggerTimestamp,
    referenceTriggerTimestamp,
    externalTimestamp,
    finiteOrContinuous,
    u64(id::samplesPerChannel, 1000),
    onDemandOrClocked,
    text(id::sampleClockSource, u"te0/SampleClockTimebase"),
    inputClockExports,
    textList(id::sampleClockTimebaseExportTerminals),
    sharedInputEngine(oneOf(0, 1)),
    timeSync(),
};

// The first transfer mechanism is programmed I/O on every product, though a controller's list also
// holds DMA.
inline constexpr tLines chassisCIChannel{
    i32(id::channelType, channelType::counterInput, onlyDefault),
    text(6438, u""),
    i32(id::ciRawSampleFormat, 0),
    inputMechanism(id::ciTransferMechanism),
    u32(11986, 0, onlyDefault),
    i32(id::ciTransferCondition, inputCondition::standard,
        oneOf(inputCondition::standard, 10236, inputCondition::halfDepth, 10238)),
    usbRequestSize(id::ciUsbRequestSize),
    requestCount(id::ciUsbRequestCount),
    only(profile::timed, onSyncUnlock),
    placeInScan,
};

}
