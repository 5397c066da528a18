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

// Since the simulation began. Fine enough for a period of any timebase, and good for fifty days.
using tTime = std::chrono::duration<int64_t, std::pico>;

inline constexpr tTime instant{1};
inline constexpr tTime never = tTime::max() / 2;
inline constexpr uint64_t countless = UINT64_MAX / 2;

// Anything too far away is never.
tTime timeOf(long double seconds);
double secondsOf(tTime);
// By the clock of the simulation in use.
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

class iDigitalSignal
{
public:
    virtual ~iDigitalSignal() = default;

    virtual bool levelAt(tTime) const = 0;
    // The first so many edges between two times, both included.
    virtual tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const = 0;
    // 0 unless it is a steady clock at that time. Only such a one serves as a timebase.
    virtual long double frequencyAt(tTime) const { return 0; }

    std::optional<tTime> nextEdge(tEdge, tTime from, tTime until) const;
};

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
    long double _period; // in units of tTime
    tTime _highTime;
};

// A signal that is nothing but events. Each is a pulse that lasts an instant.
class tEvents : public iDigitalSignal
{
public:
    bool levelAt(tTime time) const final { return countEvents(time, time, 1).count != 0; }
    tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const final;

    virtual tEdges countEvents(tTime from, tTime until, uint64_t most) const = 0;
};

// Of times in ascending order, every step-th one from the first.
tEdges countAmong(const std::vector<tTime>&, size_t first, size_t step, tTime from, tTime until, uint64_t most);

tDigitalSignal steadyLevel(bool high);
tDigitalSignal squareWave(long double frequency, tTime firstEdge = {});
// Changes its level at each of the times, which ascend.
tDigitalSignal edgesAt(std::vector<tTime>, bool startsHigh = false);
tDigitalSignal inverted(tDigitalSignal);
// An event at each rising edge of any of them.
tDigitalSignal anyRisingEdge(std::vector<tDigitalSignal>);

// Goes up whenever a signal is replaced by another, after which what was worked out about the future no longer holds.
uint64_t signalRevision();
void noteSignalChange();

}
