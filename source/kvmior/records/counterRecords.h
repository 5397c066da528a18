// What the counters of a module measure, and on which of its lines. Times are in ticks of the module's timebase.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// How a counter's input tells high from low, and which pulses it passes over.
struct tCounterInputLevels
{
    int32_t filterState = 2;  // 1 is on, 2 is off.
    uint32_t filterCount = 0; // It counts steps of 8 timebase ticks.
    int32_t threshold = 0;    // It counts steps of 1/128.
    uint32_t hysteresis = 0;
    void fields(tFields& f) { f(filterState, filterCount, threshold, hysteresis); }
};

// A line of the module in one of its roles for a counter.
struct tCounterInput
{
    int32_t terminalConfiguration = 0;
    int32_t logicLevel = 1;
    int32_t pfiLine = 0;
    int32_t inverted = 0; // With 1 it acts on the falling edge, or at the low level.
    tCounterInputLevels levels;
    void fields(tFields& f) { f(terminalConfiguration, logicLevel, pfiLine, inverted, levels); }
};

// The signal that sets a counter back to its reset count.
struct tCounterResetInput
{
    int32_t terminalConfiguration = 0;
    int32_t logicLevel = 1;
    // 0 to 7 are the terminal counts of the counters and 8 to 15 the PFI lines. counterResetSource has the rest.
    int32_t source = 8;
    tCounterInputLevels levels;
    int32_t fallingEdge = 0;
    uint32_t resetCount = 0;
    void fields(tFields& f) { f(terminalConfiguration, logicLevel, source, levels, fallingEdge, resetCount); }
};

// One counter. A measurement fills only what it needs.
struct tCounterConfiguration
{
    uint32_t isLast = 0; // It marks the end of the list of counters.
    uint32_t reserved1 = 0;
    uint32_t index = 0; // This is the counter's number, or in a chassis that of its slot.
    uint32_t reserved2 = 0;
    int32_t mode = 0; // It is one of counterMode.
    tCounterInput primaryInput;
    tCounterInput secondInput; // This is the direction, or the encoder's index.
    tCounterInput thirdInput;  // This is the pause, or the encoder's input B.
    int32_t countsUp = 0;
    int32_t externalDirection = 0; // With 1 the second input decides the direction.
    uint32_t initialCount = 0;
    uint32_t resetEnabled = 0;
    tCounterResetInput resetInput;
    uint32_t divisor = 0;          // This is the number of periods over which a frequency is measured.
    uint32_t measurementTicks = 0; // This is the longest that a measurement may take.
    uint32_t timeoutTicks = 0;     // The input counts as still when no edge has come for this time.
    int32_t decoding = 2;          // 0 is X1, 1 is X2, 2 is X4.
    int32_t indexPhase = 3;        // The index counts only at 2 * A + B, with the levels of both inputs.
    uint32_t indexEnabled = 0;
    uint32_t reportsStatus = 0;
    uint32_t pauseEnabled = 0;
    tFilterSettingsBlock filter{.enabled = true};
    void fields(tFields& f)
    {
        f(isLast, reserved1, index, reserved2, mode, primaryInput, secondInput, thirdInput);
        f(countsUp, externalDirection, initialCount, resetEnabled, resetInput);
        f(divisor, measurementTicks, timeoutTicks, decoding, indexPhase, indexEnabled, reportsStatus, pauseEnabled,
          filter);
    }
};

// The counters of one module, with what they share.
struct tCounterConfigurationList
{
    tVector<tCounterConfiguration> counters;
    uint32_t sharedThreshold = 0;  // It has 11 fraction bits. Some modules have one threshold for all inputs.
    uint32_t armStartTerminal = 0; // A PFI line arms the counters, the chassis (9), or another module (10).
    uint32_t armStartRisingEdge = 0;
    int32_t armStartFilterState = 2;
    uint32_t armStartFilterCount = 0;
    void fields(tFields& f)
    {
        f(counters, sharedThreshold, armStartTerminal, armStartRisingEdge, armStartFilterState, armStartFilterCount);
    }
};

// Sets up the counters of a module.
struct tKMODCartridgeCICounterSettings : tSettingsRecord<tKMODCartridgeCICounterSettings>
{
    tCounterConfigurationList configuration;
    tModulePartAddress module;
    void fields(tFields& f) { f(configuration, module); }
};

}
