// What one counter of the timing chip does. Its signals come by routes to its terminals, which also give them their
// polarity: a counter itself only knows rising edges, and pulses that are high.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVTMX5R100
{

inline constexpr std::string_view counterSupervisorClassName = "nKVTMX5R100::tCounterSupervisor";
inline constexpr std::string_view counterResourceName = "TimingChipCounter";

// Waits for a counter. This operation takes the milliseconds to wait, and answers whether the counter has taken or made
// all that it should. Both are u32.
inline constexpr uint32_t waitUntilCounterIsDone = 1700;

// The terminals of each counter. Those of the third counter are "ctr2/Counted" and so on. The frequency outputs follow
// the eight counters.
namespace counterTerminal
{
// The signal whose edges are counted, also input A of an encoder.
inline constexpr char counted[] = "Counted";
// The signal that is measured. It also resets the count.
inline constexpr char measured[] = "Measured";
// Counts up while it is high. It is also the first of two edges, and input B of an encoder.
inline constexpr char auxiliary[] = "Auxiliary";
inline constexpr char timebase[] = "Timebase";
inline constexpr char clock[] = "Clock";
inline constexpr char arm[] = "Arm";
inline constexpr char start[] = "Start";
// Pauses the count while it is low.
inline constexpr char run[] = "Run";
inline constexpr char output[] = "Output";
}

// What a counter does.
namespace counterFunction
{
inline constexpr uint32_t countEdges = 0;
inline constexpr uint32_t decodeEncoder = 1;
inline constexpr uint32_t timePeriods = 2;
inline constexpr uint32_t countInGate = 3;
inline constexpr uint32_t timePulse = 4;
inline constexpr uint32_t timeHalfPeriods = 5;
inline constexpr uint32_t timeTwoEdges = 6;
inline constexpr uint32_t makePulses = 7;
}

// What makes a counter take a sample.
namespace counterPace
{
// Each read takes a sample, or there is a single pulse.
inline constexpr uint32_t onDemand = 0;
// Each tick of the sample clock takes a sample.
inline constexpr uint32_t byClock = 1;
// Each measurement is a sample, and each pulse follows the one before.
inline constexpr uint32_t bySignal = 2;
}

// What all counters of a task have in common.
struct tCounterTiming
{
    uint32_t pace = counterPace::onDemand;
    // The number of samples or pulses. 0 is endless.
    uint64_t samples = 0;
    uint32_t waitsForArm = 0;
    uint32_t waitsForStart = 0;
    uint32_t canPause = 0;

    void fields(tFields& f) { f(pace, samples, waitsForArm, waitsForStart, canPause); }
};

// What one counter is to do. Its sample is 32 bits: a count, or ticks of the timebase.
struct tCounterProgram
{
    uint32_t function = counterFunction::countEdges;
    tCounterTiming timing;

    // 1 counts up and -1 down. 0 leaves it to the auxiliary input.
    int32_t direction = 1;
    uint32_t initialCount = 0;
    // Whether a signal resets the count.
    uint32_t resets = 0;
    // The count that a reset sets.
    uint32_t resetCount = 0;

    // How many periods are timed together.
    uint32_t periods = 1;
    // How long edges are counted, in ticks of the timebase.
    uint32_t gateTicks = 0;
    // The counts for each pulse of an encoder. 0 is for an encoder with an input for each direction.
    uint32_t countsPerPulse = 0;

    // The time before the first pulse.
    uint32_t delayTicks = 0;
    uint32_t highTicks = 0;
    uint32_t lowTicks = 0;
    // Whether the output is high between the pulses.
    uint32_t idlesHigh = 0;

    void fields(tFields& f)
    {
        f(function, timing, direction, initialCount, resets, resetCount, periods, gateTicks, countsPerPulse);
        f(delayTicks, highTicks, lowTicks, idlesHigh);
    }
};

// The record of one counter.
struct tCounterSettings : tSettingsRecord<tCounterSettings>
{
    static tClassKey<tCounterSettings> ___classID;

    tCounterProgram program;
    tGeneralIdentifier resource;

    void fields(tFields& f) { f(program, resource); }
};

}
