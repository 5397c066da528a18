// What one counter of the timing chip does. Its signals come by routes to its terminals, which also give them their
// polarity: a counter itself only knows rising edges, and pulses that are high.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVTMX5R100
{

inline constexpr std::string_view counterSupervisorClassName = "nKVTMX5R100::tCounterSupervisor";
inline constexpr std::string_view counterResourceName = "TimingChipCounter";

// Takes the milliseconds to wait, and answers whether the counter has taken or made all that it should. Both are u32.
inline constexpr uint32_t waitUntilCounterIsDone = 1700;

// Those of the third counter are "ctr2/Counted" and so on. The frequency outputs follow the eight counters.
namespace counterTerminal
{
inline constexpr char counted[] = "Counted";     // also input A of an encoder
inline constexpr char measured[] = "Measured";   // also resets the count
inline constexpr char auxiliary[] = "Auxiliary"; // counts up while high; the first of two edges; input B
inline constexpr char timebase[] = "Timebase";
inline constexpr char clock[] = "Clock";
inline constexpr char arm[] = "Arm";
inline constexpr char start[] = "Start";
inline constexpr char run[] = "Run"; // pauses the count while low
inline constexpr char output[] = "Output";
}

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

namespace counterPace
{
inline constexpr uint32_t onDemand = 0; // a sample for each read, or a single pulse
inline constexpr uint32_t byClock = 1;
inline constexpr uint32_t bySignal = 2;
}

// What all counters of a task have in common.
struct tCounterTiming
{
    uint32_t pace = counterPace::onDemand;
    uint64_t samples = 0; // or pulses; 0 is endless
    uint32_t waitsForArm = 0;
    uint32_t waitsForStart = 0;
    uint32_t canPause = 0;

    void fields(tFields& f) { f(pace, samples, waitsForArm, waitsForStart, canPause); }
};

// A sample is 32 bits: a count, or ticks of the timebase.
struct tCounterProgram
{
    uint32_t function = counterFunction::countEdges;
    tCounterTiming timing;

    int32_t direction = 1; // 0 leaves it to the auxiliary input
    uint32_t initialCount = 0;
    uint32_t resets = 0;
    uint32_t resetCount = 0;

    uint32_t periods = 1;
    uint32_t gateTicks = 0;
    uint32_t countsPerPulse = 0; // of an encoder; 0 for one with an input for each direction

    uint32_t delayTicks = 0;
    uint32_t highTicks = 0;
    uint32_t lowTicks = 0;
    uint32_t idlesHigh = 0;

    void fields(tFields& f)
    {
        f(function, timing, direction, initialCount, resets, resetCount, periods, gateTicks, countsPerPulse);
        f(delayTicks, highTicks, lowTicks, idlesHigh);
    }
};

struct tCounterSettings : tSettingsRecord<tCounterSettings>
{
    static tClassKey<tCounterSettings> ___classID;

    tCounterProgram program;
    tGeneralIdentifier resource;

    void fields(tFields& f) { f(program, resource); }
};

}
