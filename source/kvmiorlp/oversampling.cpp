#include "kvmiorlp/oversampling.h"

#include "kvkiwano/numbers.h"

using namespace nKVMEX100;

namespace nKVMRX100
{
namespace
{

template <class T> T itemAt(std::span<const T> list, size_t place)
{
    return place < list.size() ? list[place] : T();
}

size_t placeOfDecimation(const tOversampling& chosen)
{
    const tDecimation* decimation = chosen.decimation();
    return decimation ? static_cast<size_t>(decimation - chosen.mode->decimations.data()) : 0;
}

// Rounding down keeps the rate from falling below the wanted one.
uint32_t largestTotalDivisor(double timebase, double rate)
{
    return floorToUInt32(timebase / rate, toleranceOf(timebase));
}

uint32_t findDecimationForRate(const tOversampleMode& mode, double timebase, double rate)
{
    const uint32_t limit = largestTotalDivisor(timebase, rate) / mode.factor;
    uint32_t divisor = 0;
    for (const tDecimation& decimation : mode.decimations)
        if (decimation.divisor <= limit && decimation.lowestTimebase <= timebase) divisor = decimation.divisor;
    return divisor;
}

}

const tDecimation* tOversampling::decimation() const
{
    const auto found = std::ranges::find(mode->decimations, divisor, &tDecimation::divisor);
    return found != mode->decimations.end() ? &*found : nullptr;
}

uint32_t tOversampling::fixedDelayOfDecimation() const
{
    return itemAt(mode->fixedDelayTicks, placeOfDecimation(*this));
}

uint32_t tOversampling::fixedDelay() const
{
    return itemAt(mode->fixedDelayTicks, divisor == 1 ? 0 : 1);
}

double tOversampling::delayOfDivisor() const
{
    return divisor * itemAt(mode->delayPerDivisor, placeOfDecimation(*this));
}

uint32_t findDivisorForRate(const tOversampleMode& mode, double timebase, double rate)
{
    const uint32_t divisor = largestTotalDivisor(timebase, rate) / mode.factor;
    return divisor >= mode.divisors.least && divisor <= mode.divisors.most ? divisor : 0;
}

tOversampling chooseOversampling(const tOversampleCaps& caps, double timebase, double rate)
{
    // A converter either divides by any number in a range, or only by those that it lists. That is the same in all of
    // its modes.
    const auto findDivisor = caps.modes[0].decimations.empty() ? findDivisorForRate : findDecimationForRate;
    tOversampling best{&caps.modes[0], 0};
    for (const tOversampleMode& mode : caps.modes)
    {
        const tOversampling candidate{&mode, findDivisor(mode, timebase, rate)};
        if (candidate.divisor != 0 && candidate.totalDivisor() >= best.totalDivisor()) best = candidate;
    }
    return best;
}

double highestRateWithin(const tOversampleCaps& caps, double timebase, double limit)
{
    double highest = 0;
    for (const tOversampleMode& mode : caps.modes)
    {
        const uint32_t needed = ceilToUInt32(timebase / limit / mode.factor, toleranceOf(timebase));
        const double divisor = std::max(needed, mode.divisors.least);
        if (divisor != 0) highest = std::max(highest, timebase / (mode.factor * divisor));
    }
    return highest;
}

}
