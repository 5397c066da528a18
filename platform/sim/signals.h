// Digital signals over simulated time. A signal can be asked about any time, and asking changes nothing: so hardware
// is simulated only when somebody wants its results, however long it has been running.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace nSimulation
{

// Time since the simulation began. It is fine enough for a period of any timebase, and good for fifty days.
using tTime = std::chrono::duration<int64_t, std::pico>;

// The shortest time, which a pulse without a width lasts.
inline constexpr tTime instant{1};
// A time that doesn't come. It is far from the largest number, so that sums with it don't overflow.
inline constexpr tTime never = tTime::max() / 2;
// More edges than anybody counts.
inline constexpr uint64_t countless = UINT64_MAX / 2;

// Converts seconds. Anything too far away is never.
tTime timeOf(long double seconds);
double secondsOf(tTime);
// The time by the clock of the simulation in use.
tTime now();
// Moves that clock on, to just behind the time.
void waitUntil(tTime);

enum class tEdge
{
    rising,
    falling
};

constexpr tEdge opposite(tEdge edge)
{
    return edge == tEdge::rising ? tEdge::falling : tEdge::rising;
}

// How many edges there were, and when the last one came.
struct tEdges
{
    void add(const tEdges& later)
    {
        count += later.count;
        if (later.count != 0) last = later.last;
    }

    uint64_t count = 0;
    tTime last{};
};

// A signal that knows its whole course, in the past and the future.
class iDigitalSignal
{
public:
    virtual ~iDigitalSignal() = default;

    virtual bool levelAt(tTime) const = 0;
    // The edges between two times, both included, but at most so many from the first one on.
    virtual tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const = 0;
    // The frequency, if the signal is a steady clock at that time, else 0. Only a steady clock serves as a timebase.
    virtual long double frequencyAt(tTime) const { return 0; }

    // The first edge between two times, both included.
    std::optional<tTime> nextEdge(tEdge, tTime from, tTime until) const;
};

// Signals don't change once they are made, so all who need one share it.
using tDigitalSignal = std::shared_ptr<const iDigitalSignal>;

// A steady clock, which is low before its first rising edge.
class tPulseTrain final : public iDigitalSignal
{
public:
    tPulseTrain(tTime firstEdge, long double frequency, tTime highTime = instant);

    bool levelAt(tTime) const override;
    tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const override;
    long double frequencyAt(tTime) const override { return _frequency; }

private:
    tTime _riseTime(uint64_t number) const;
    uint64_t _risesBefore(tTime) const;

    tTime _firstEdge;
    long double _frequency;
    // The time between two rising edges, in units of tTime. It isn't rounded, so that errors don't add up.
    long double _period;
    tTime _highTime;
};

// A signal that is nothing but events. Each is a pulse that lasts an instant.
class tEvents : public iDigitalSignal
{
public:
    bool levelAt(tTime time) const final { return countEvents(time, time, 1).count != 0; }
    tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const final;

    // The events between two times, both included, but at most so many from the first one on.
    virtual tEdges countEvents(tTime from, tTime until, uint64_t most) const = 0;
};

// Counts edges in a list of times in ascending order: every step-th one from the first.
tEdges countAmong(const std::vector<tTime>&, size_t first, size_t step, tTime from, tTime until, uint64_t most);

tDigitalSignal steadyLevel(bool high);
tDigitalSignal squareWave(long double frequency, tTime firstEdge = {});
// A signal that changes its level at each of the times, which ascend.
tDigitalSignal edgesAt(std::vector<tTime>, bool startsHigh = false);
tDigitalSignal inverted(tDigitalSignal);
// An event at each rising edge of any of the signals.
tDigitalSignal anyRisingEdge(std::vector<tDigitalSignal>);

// Goes up whenever a signal is replaced by another, after which what was worked out about the future no longer holds.
uint64_t signalRevision();
void noteSignalChange();

}
