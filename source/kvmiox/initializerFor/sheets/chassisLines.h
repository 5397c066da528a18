// Lines that several function groups of a chassis or controller share.
#pragma once

#include "kvmiox/initializerFor/sheets/commonLines.h"

namespace nKVMEX100::sheets
{

// Device and channel

inline constexpr tLine overwriting = i32(id::overwriteMode, overwriteMode::doNotOverwrite,
                                         oneOf(overwriteMode::overwrite, overwriteMode::doNotOverwrite));

inline constexpr tLine regenerating = i32(id::regenerationMode, regenerationMode::allow,
                                          oneOf(regenerationMode::allow, regenerationMode::doNotAllow, 10381));

// The onboard size may be 0 here, while the smallest for analog output is 1.
inline constexpr tLines inputBuffers{
    u64(id::inputBufferSize, 0),
    u64(id::inputOnboardBufferSize, 2047, between(0, 2047)),
    overwriting,
};

// Shared by several sheets and by inputMechanism and digitalTransferMechanism. DMA is left out
// because the controller branches bring lists of their own, and adding it here would offer it to
// other products.
inline constexpr tAllowed usbBulkOrProgrammedIO = oneOf(transfer::usbBulk, transfer::programmedIO);

// On a controller the samples can also be moved by DMA.
constexpr auto inputMechanism(uint32_t attribute)
{
    return tLines{
        except(profile::controller, i32(attribute, transfer::programmedIO, usbBulkOrProgrammedIO)),
        only(profile::controller,
             i32(attribute, transfer::programmedIO, oneOf(transfer::usbBulk, transfer::programmedIO, transfer::dma))),
    };
}

// Off USB the range from 0 to 0 leaves a single value, so the count cannot be raised. On USB it
// starts at 4 and may go from 1 to 16.
constexpr auto requestCount(uint32_t attribute)
{
    return tLines{
        only(profile::usb, usbRequestCount(attribute)),
        except(profile::usb, u32(attribute, 0, between(0, 0))),
    };
}

inline constexpr tLines placeInScan{
    u32(id::takesPartInChannelChecks, 1),
    u32(id::slotNumber, 0),
    f64(id::aiChannelOffset, 0, anyFinite),
};

// Clocks

// The filter of a clock or trigger input. Its five attributes have consecutive IDs.
constexpr auto digitalFilter(uint32_t enable)
{
    // The caller must pass the first ID of the five. If that were 100, the pulse width would be
    // 101, the timebase source 102, its rate 103 and the second switch 104. Any other ID would
    // silently set attributes that belong to something else.
    const uint32_t minimumPulseWidth = enable + 1;
    const uint32_t timebaseSource = enable + 2;
    const uint32_t timebaseRate = enable + 3;
    const uint32_t secondEnable = enable + 4;
    return tLines{
        flag(enable, 0),           flag(secondEnable, 0),           f64(minimumPulseWidth, 0, anyFinite),
        text(timebaseSource, u""), f64(timebaseRate, 0, anyFinite),
    };
}

// The start value fits that of sampleRateUpTo: 80e6 / 80000 = 1000 Hz. The smallest divisor fixes
// the fastest clock, so callers pass it to suit their rate limit.
constexpr tLine timebaseDivisor(uint32_t smallest)
{
    return u32(id::sampleClockTimebaseDivisor, 80000, between(smallest, largestU32));
}

// The timebase may be slower than 80 MHz but not 0, as the lower bound is smallestPositive.
inline constexpr tLines sampleClockInput{
    f64(id::sampleClockTimebaseRate, 80e6, between(smallestPositive, 80e6)),
    text(id::sampleClockTimebaseSource, u"80MHzTimebase"),
    activeEdge(id::sampleClockTimebaseActiveEdge),
    activeEdge(id::sampleClockActiveEdge),
    digitalFilter(id::sampleClockFilterEnable),
    u32(id::watchdogTaskFlag, 1, between(0, 1)),
};

// The limit must be 1000 or more, or the start value would fall outside its own range.
constexpr tLine sampleRateUpTo(double hertz)
{
    return f64(id::sampleClockRate, 1000, between(smallestPositive, hertz));
}

// Two numbers are needed because the start value can be a rounded figure. A controller starts at
// 3478260, while 80e6 / 23 is about 3478260.87, and that quotient has to be accepted too.
constexpr tLine highestSampleRate(double hertz, double upperBound)
{
    return f64(id::maximumSampleClockRate, hertz, between(smallestPositive, upperBound));
}

// Without the controller profile a product gets none of these lines, so a sheet can include them
// unconditionally.
inline constexpr auto singlePoint =
    only(profile::controller, singlePointSettings,
         i32(id::singlePointWaitMode, waitMode::waitMode0, oneOf(waitMode::waitMode0, waitMode::waitMode1)));

inline constexpr tLine finiteOrContinuous =
    i32(id::acquisitionType, acquisitionType::continuous, oneOf(acquisitionType::finite, acquisitionType::continuous));

// The two branches differ in one value: hardwareTimedSinglePoint is accepted on a controller
// alone. Both start as continuous, and the 1000 samples per channel apply to either.
inline constexpr tLines acquisition{
    except(profile::controller, finiteOrContinuous),
    only(profile::controller,
         i32(id::acquisitionType, acquisitionType::continuous,
             oneOf(acquisitionType::finite, acquisitionType::continuous, acquisitionType::hardwareTimedSinglePoint))),
    u64(id::samplesPerChannel, 1000),
};

inline constexpr tLine timingTimeout = f64(id::timingTimeout, 0, between(0, 1e6));

// How analog and counter inputs send their clock to other terminals, and their samples on to the host. Both kinds of
// task share the input engines, and with them these settings.
inline constexpr tLines inputClockExports{
    i32(id::samplePulseSource, samplePulseSource::sampleStart, onlyDefault),
    textList(id::sampleClockExportTerminals),
    u32(id::exportedSignalLine, unassigned),
    except(profile::controller, i32(id::exportedSignal, signal::signal2, oneOf(signal::signal2, signal::sampleClock))),
    only(profile::controller, i32(id::exportedSignal, signal::sampleClock, onlyDefault)),
    timingTimeout,
    u64(id::inputBlockSize, 0),
    transferValues,
};

// The start value, unassigned, is not among the allowed engines 0 to 7. A check that start values
// lie in their own lists would fail here.
inline constexpr auto engineOfController =
    only(profile::controller, u32(id::requestedTimingEngine, unassigned, oneOf(0, 1, 2, 3, 4, 5, 6, 7)));

// A chassis keeps an engine for this kind of task; a controller hands out one of its eight later.
constexpr auto dedicatedEngine(uint32_t onChassis)
{
    // With 3, a chassis has engine 3 in use from the start and no attribute for requesting
    // another. A controller starts with none in use and may request 0 to 7. engineOfController can
    // stand outside the pair because it carries its own condition.
    return tLines{
        engineOfController,
        except(profile::controller, u32(id::timingEngineInUse, onChassis)),
        only(profile::controller, u32(id::timingEngineInUse, unassigned)),
    };
}

// Analog and counter inputs of a chassis share a few engines, among which the user can choose.
constexpr auto sharedInputEngine(const tAllowed& onChassis)
{
    // Unlike dedicatedEngine, this leaves the engine in use unassigned on a chassis too, since the
    // request decides among those in onChassis. Counter input passes 0 and 1.
    return tLines{
        except(profile::controller, u32(id::requestedTimingEngine, unassigned, onChassis)),
        engineOfController,
        u32(id::timingEngineInUse, unassigned),
        f64(id::firstConversionTime, 0, anyFinite),
        f64(id::channelConversionRate, 0, anyFinite),
    };
}

// Triggers

constexpr tLine triggerOf(uint32_t attribute, auto... types)
{
    // Every trigger starts as none, and none is added at the end of the list so that a trigger can
    // be switched off again. Callers therefore must not pass it themselves.
    return i32(attribute, triggerType::none, oneOf(types..., triggerType::none));
}

// A trigger that can also be a point in time, on a product that keeps time.
constexpr auto timeOrTriggerOf(uint32_t attribute, auto... types)
{
    // For digitalEdge a timed product accepts time, digitalEdge and none, and the others accept
    // digitalEdge and none.
    return tLines{
        except(profile::timed, triggerOf(attribute, types...)),
        only(profile::timed, triggerOf(attribute, triggerType::time, types...)),
    };
}

inline constexpr auto digitalStartTypes = timeOrTriggerOf(id::startTriggerType, triggerType::digitalEdge);
inline constexpr auto allStartTypes =
    timeOrTriggerOf(id::startTriggerType, triggerType::analogEdge, triggerType::analogMultiEdge,
                    triggerType::analogWindow, triggerType::digitalEdge);
// Built with triggerOf and not timeOrTriggerOf, so a reference trigger cannot be a point in time,
// even on a timed product.
inline constexpr tLine allReferenceTypes =
    triggerOf(id::referenceTriggerType, triggerType::analogEdge, triggerType::analogMultiEdge,
              triggerType::analogWindow, triggerType::digitalEdge);
// A pause lasts as long as a condition holds, so its types are levels and windows and not edges.
inline constexpr tLine digitalPauseTypes = triggerOf(id::pauseTriggerType, triggerType::digitalLevel);
inline constexpr tLine allPauseTypes =
    triggerOf(id::pauseTriggerType, triggerType::analogLevel, triggerType::analogWindow, triggerType::digitalLevel);

// The number means nothing without its units: changing them alone from ticks to seconds would turn
// a delay of 4 ticks into 4 seconds.
inline constexpr tLines startDelay{
    f64(id::startDelay, 4, anyFinite),
    i32(id::startDelayUnits, digitalWidthUnits::timebaseTicks,
        oneOf(digitalWidthUnits::sampleClockPeriods, digitalWidthUnits::seconds, digitalWidthUnits::timebaseTicks)),
};

// kMOD-Q135 is the one chassis that differs from its family.
inline constexpr tLines q135{f64(id::startDelay, 12, anyFinite)};

inline constexpr tLine pretriggerSamples = u32(id::pretriggerSamples, 2, between(2, largestU32));

// The source is merely where the task starts, as text sets no list of allowed terminals. It is a
// bare pointer, and the callers pass literals, which last as long as the program.
constexpr auto digitalStartTrigger(const char16_t* source)
{
    return tLines{
        text(id::startTriggerDigitalSource, source),
        activeEdge(id::startTriggerDigitalEdge),
        textList(id::startTriggerExportTerminals),
        digitalFilter(id::startTriggerFilterEnable),
    };
}

constexpr auto digitalReferenceTrigger(const char16_t* source)
{
    return tLines{
        text(id::referenceTriggerDigitalSource, source),
        activeEdge(id::referenceTriggerDigitalEdge),
        textList(id::referenceTriggerExportTerminals),
        digitalFilter(id::referenceTriggerFilterEnable),
    };
}

// PFI1 is also the first reference source of a counter input task. The two do not clash at the
// start, because both trigger types begin as none.
inline constexpr tLines digitalPauseTrigger{
    text(id::pauseTriggerDigitalSource, u"PFI1"),
    i32(id::pauseTriggerDigitalLevel, level::high, oneOf(level::high, level::low)),
    textList(id::pauseTriggerExportTerminals),
    digitalFilter(id::pauseTriggerFilterEnable),
};

// Time

constexpr auto pointInTime(uint32_t timescaleAttribute, uint32_t timeAttribute)
{
    // Products that keep no time get neither line. This differs from timestamps, whose attributes
    // every product has.
    return only(profile::timed, timescaleOf(timescaleAttribute), zeroTime(timeAttribute));
}

inline constexpr auto startTriggerTime = pointInTime(id::startTriggerTimescale, id::startTriggerTime);

// Every product has the attributes of timestamps, but only one that keeps time can turn them on.
constexpr auto timestampEnable(uint32_t attribute, uint32_t startWhereTimed)
{
    // With a start value of 1, a timed product begins at 1 and can be set to 0, while any other
    // product has a fixed 0. The start value passed in is ignored there.
    return tLines{
        except(profile::timed, u32(attribute, 0, onlyDefault)),
        only(profile::timed, flag(attribute, startWhereTimed)),
    };
}

// The switch is missing here on purpose, because its start value depends on the sheet: 1 for
// counter and digital input, 0 for analog and digital output. Each sheet must add timestampEnable
// itself. The start and reference trigger versions below include theirs, with 0.
inline constexpr tLines sampleClockTimestamp{
    zeroTime(id::sampleClockTimestamp),
    timescaleOf(id::sampleClockTimestampTimescale),
};

inline constexpr tLines startTriggerTimestamp{
    timestampEnable(id::startTriggerTimestampEnable, 0),
    zeroTime(id::startTriggerTimestamp),
    timescaleOf(id::startTriggerTimestampTimescale),
};

inline constexpr tLines referenceTriggerTimestamp{
    timestampEnable(id::referenceTriggerTimestampEnable, 0),
    zeroTime(id::referenceTriggerTimestamp),
    timescaleOf(id::referenceTriggerTimestampTimescale),
};

inline constexpr tLines externalTimestamp{
    i32(id::sampleClockTimestampControlCode, -1),
    u32(id::sampleClockTimestampSettingsID, unassigned),
    u32(id::sampleClockTimestampIsExternal, 0),
};

// Synchronisation

inline constexpr tLines syncPulseTypes{
    pointInTime(id::syncPulseTimescale, id::syncPulseTime),
    except(profile::timed, i32(id::syncPulseType, syncPulseType::automatic,
                               oneOf(syncPulseType::automatic, syncPulseType::digitalEdge))),
    only(profile::timed, i32(id::syncPulseType, syncPulseType::automatic,
                             oneOf(syncPulseType::automatic, syncPulseType::digitalEdge, syncPulseType::time))),
};

inline constexpr tLines syncPulse{
    text(id::syncPulseSource, u""),
    textList(id::syncPulseExportTerminals),
    f64(id::syncPulseMinimumDelay, 0, anyFinite),
    f64(id::syncPulseDelay, 0, anyFinite),
    f64(id::moduleDelay, 0, anyFinite),
    f64(id::addedModuleDelay, 0, anyFinite),
};

// Further coordinators go between the sync domain and the trigger coordinator. With no arguments
// the pack is empty and that place simply vanishes.
constexpr auto timeSync(const auto&... furtherCoordinators)
{
    return tLines{
        u32(id::syncDomainSuppressed, 0), syncDomain,
        furtherCoordinators...,           u32(id::triggerCoordinatorSettingsID, unassigned),
        u32(id::timeSyncExcluded, 0),
    };
}

inline constexpr auto timeSyncWithSyncPulse = timeSync(u32(id::syncPulseCoordinatorSettingsID, unassigned));

}
