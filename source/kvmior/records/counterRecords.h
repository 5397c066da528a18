// What the counters of a module measure, and on which of its lines.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// How a counter's input tells high from low.
struct tCounterInputLevels
{
    int32_t filterState = 2;  // 1 on, 2 off
    uint32_t filterCount = 0; // in units of 8 timebase ticks
    int32_t threshold = 0;    // in steps of 1/128
    uint32_t hysteresis = 0;
    void fields(tFields& f) { f(filterState, filterCount, threshold, hysteresis); }
};

struct tCounterInput
{
    int32_t terminalConfiguration = 0;
    int32_t logicLevel = 1;
    int32_t pfiLine = 0;
    int32_t inverted = 0; // falling edge, or low level
    tCounterInputLevels levels;
    void fields(tFields& f) { f(terminalConfiguration, logicLevel, pfiLine, inverted, levels); }
};

struct tCounterResetInput
{
    int32_t terminalConfiguration = 0;
    int32_t logicLevel = 1;
    int32_t source = 8; // 0 to 7 a counter's terminal count, 8 to 15 a PFI line, or counterResetSource
    tCounterInputLevels levels;
    int32_t fallingEdge = 0;
    uint32_t resetCount = 0;
    void fields(tFields& f) { f(terminalConfiguration, logicLevel, source, levels, fallingEdge, resetCount); }
};

struct tCounterConfiguration
{
    uint32_t isLast = 0;
    uint32_t reserved1 = 0;
    uint32_t index = 0; // of the counter; in the record of a chassis, of its slot
    uint32_t reserved2 = 0;
    int32_t mode = 0; // counterMode
    tCounterInput primaryInput;
    tCounterInput secondInput; // direction, or the encoder's index
    tCounterInput thirdInput;  // pause, or the encoder's input B
    int32_t countsUp = 0;
    int32_t externalDirection = 0;
    uint32_t initialCount = 0;
    uint32_t resetEnabled = 0;
    tCounterResetInput resetInput;
    uint32_t divisor = 0;
    uint32_t measurementTicks = 0;
    uint32_t timeoutTicks = 0;
    int32_t decoding = 2; // 0 X1, 1 X2, 2 X4
    int32_t indexPhase = 3;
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

struct tCounterConfigurationList
{
    tVector<tCounterConfiguration> counters;
    uint32_t sharedThreshold = 0; // with 11 fraction bits
    uint32_t armStartTerminal = 0;
    uint32_t armStartRisingEdge = 0;
    int32_t armStartFilterState = 2;
    uint32_t armStartFilterCount = 0;
    void fields(tFields& f)
    {
        f(counters, sharedThreshold, armStartTerminal, armStartRisingEdge, armStartFilterState, armStartFilterCount);
    }
};

struct tKMODCartridgeCICounterSettings : tSettingsRecord<tKMODCartridgeCICounterSettings>
{
    tCounterConfigurationList configuration;
    tIdentifierWordsRecord module;
    void fields(tFields& f) { f(configuration, module); }
};

}
