// The sheets for analog output on chassis and controllers: device, timing and channel. What the module adds stands in
// moduleAnalogOutput.h.
#pragma once

#include "kvmiox/initializerFor/sheets/chassisLines.h"

namespace nKVMEX100::sheets
{

// Gives the attributes of an analog output task their start values and allowed values, in one
// sheet each for device, timing and channel. Bare lines hold for every product, while only and
// except choose by profile, often as a pair so that a product gets exactly one of the two. The
// timing sheet is mostly put together from lines that other kinds of task use as well, so a change
// to those reaches further than analog output.
inline constexpr tLines chassisAODevice{
    u64(id::outputBufferSize, 0),
    u64(id::outputOnboardBufferSize, 8191, between(1, 8191)),
    writeWaiting,
    regenerating,
    reported(id::outputStatus4Reported, id::outputStatus4Channels),
    reported(id::outputStatus3Reported, id::outputStatus3Channels),
    reported(id::outputStatus1Reported, id::outputStatus1Channels),
    reported(id::outputStatus2Reported, id::outputStatus2Channels),
    outputSyncUnlocked,
};

// The smallest divisor and the rate limits belong together, since the sample clock is the 80 MHz
// timebase over the divisor. With 2 that gives 80e6 / 2 = 40e6 Hz, and with a controller's 23 it
// gives 80e6 / 23 = 3478260.87 Hz. Whoever changes one must change the other.
inline constexpr tLines chassisAOTiming{
    except(profile::controller, timebaseDivisor(2)),
    only(profile::controller, timebaseDivisor(23)),
    sampleClockInput,
    singlePoint,
    except(profile::controller, sampleRateUpTo(40e6), highestSampleRate(40e6, 40e6)),
    only(profile::controller, sampleRateUpTo(3478260), highestSampleRate(3478260, 3478260.87)),
    digitalStartTypes,
    startDelay,
    digitalStartTrigger(u"PFI6"),
    digitalPauseTypes,
    digitalPauseTrigger,
    startTriggerTime,
    syncPulseTypes,
    timestampEnable(id::sampleClockTimestampEnable, 0),
    sampleClockTimestamp,
    startTriggerTimestamp,
    syncPulse,
    textList(id::sampleClockTimebaseExportTerminals),
    roleInSync,
    acquisition,
    onDemandOrClocked,
    text(id::sampleClockSource, u"OnboardClock"),
    textList(id::sampleClockExportTerminals),
    u32(id::useOutputControllerOnDemand, 0),
    u64(id::outputBlockSize, 0),
    transferValues,
    u32(id::allowDefaultSampleClockRate, 0),
    timeSyncWithSyncPulse,
    dedicatedEngine(0),
};

inline constexpr tLines chassisAOChannel{
    u32(id::aoUseOnlyOnboardMemory, 0),
    u32(6287, 0, onlyDefault),
    text(6438, u""),
    i32(id::channelType, channelType::analogOutput, onlyDefault),
    i32(id::aoTransferCondition, outputCondition::fullDepth,
        oneOf(outputCondition::fullDepth, 10235, outputCondition::halfDepth, 10240)),
    usbRequestSize(id::aoUsbRequestSize),
    requestCount(id::aoUsbRequestCount),
    only(profile::network, i32(id::aoTransferMechanism, transfer::programmedIO, usbBulkOrProgrammedIO)),
    except(profile::network, i32(id::aoTransferMechanism, transfer::programmedIO)),
    only(profile::timed, onSyncUnlock),
    flag(id::aoHasIdleOutput, 0),
};

}
