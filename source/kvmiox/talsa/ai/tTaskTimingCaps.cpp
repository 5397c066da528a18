#include "kvmiox/talsa/ai/tTaskTimingCaps.h"

#include <functional>

namespace nKVMEX100
{
namespace
{

using tRanges = tVector<tRangeDivisorTimebase>;
using tDiscretes = tVector<tDiscreteDivisorTimebase>;

// Leaves what both ranges have in common.
void narrow(tDivisorRange& range, const tDivisorRange& other)
{
    range = {std::max(range.least, other.least), std::min(range.most, other.most)};
    if (range.least > range.most) range = {};
}

// The divisors that give the same rates from a timebase which is slower by the ratio. Those that would need a fraction
// are left out.
tDivisorRange slowedBy(const tDivisorRange& range, uint32_t ratio)
{
    return {range.least / ratio + (range.least % ratio != 0), range.most / ratio};
}

bool isMultipleOf(uint32_t rate, uint32_t slower)
{
    return slower != 0 && rate >= slower && rate % slower == 0;
}

void narrow(tRangeDivisorTimebase& timebase, const tRangeDivisorTimebase& other, uint32_t timesFaster = 1)
{
    narrow(timebase.divisors, slowedBy(other.divisors, timesFaster));
    narrow(timebase.replicationDivisors, slowedBy(other.replicationDivisors, timesFaster));
}

void keepOnly(tVector<uint32_t>& divisors, auto isKept)
{
    divisors.resize(
        static_cast<size_t>(std::remove_if(divisors.begin(), divisors.end(), std::not_fn(isKept)) - divisors.begin()));
}

void clampDivisorList(tVector<uint32_t>& divisors, const tDivisorRange& range)
{
    keepOnly(divisors, [&](uint32_t divisor) { return divisor >= range.least && divisor <= range.most; });
}

void narrow(tDiscreteDivisorTimebase& timebase, const tRangeDivisorTimebase& other)
{
    clampDivisorList(timebase.divisors, other.divisors);
    clampDivisorList(timebase.replicationDivisors, other.replicationDivisors);
}

// Leaves the divisors that both lists have, in ascending order and each only once. The lists may come in any order.
void intersectDivisorLists(tVector<uint32_t>& divisors, tVector<uint32_t> others)
{
    if (others.allocationFailed()) return divisors.markAllocationFailed();
    std::ranges::sort(others);
    makeAscendingSet(divisors);
    keepOnly(divisors, [&](uint32_t divisor) { return std::ranges::binary_search(others, divisor); });
}

// False when the timebases at the same place have different rates.
bool intersectRangeDivisorTimebases(tRanges& common, const tRanges& task)
{
    for (size_t i = 0; i < std::min(common.size(), task.size()); ++i)
    {
        if (common[i].rate != task[i].rate) return false;
        narrow(common[i], task[i]);
    }
    return true;
}

// False when the task lacks one of the timebases, or has them in another order.
bool clampDiscreteTimebasesToRanges(tDiscretes& common, const tRanges& task)
{
    const auto* match = task.begin();
    for (tDiscreteDivisorTimebase& timebase : common)
    {
        match = std::ranges::find(match, task.end(), timebase.rate, &tRangeDivisorTimebase::rate);
        if (match == task.end()) return false;
        narrow(timebase, *match);
    }
    return true;
}

// False when the task lacks one of the timebases, or has them in another order.
bool intersectDiscreteTimebases(tDiscretes& common, const tDiscretes& task)
{
    const auto* match = task.begin();
    for (tDiscreteDivisorTimebase& timebase : common)
    {
        match = std::ranges::find(match, task.end(), timebase.rate, &tDiscreteDivisorTimebase::rate);
        if (match == task.end()) return false;
        intersectDivisorLists(timebase.divisors, match->divisors);
        intersectDivisorLists(timebase.replicationDivisors, match->replicationDivisors);
        ++match;
    }
    return true;
}

// Leaves only the timebase that can serve the task as its reference clock. False when there is none.
bool selectDiscreteTimebaseForRefClk(tDiscretes& common, const tRangeDivisorSingleRefClkTimebase& task)
{
    auto* match = std::ranges::find(common, task.refClkRate, &tDiscreteDivisorTimebase::rate);
    const bool found = match != common.end();
    std::rotate(common.begin(), match, common.end());
    common.resize(found ? 1 : 0);
    if (found) narrow(common.front(), task);
    return found;
}

// The task can follow from a timebase that is a multiple of the common one. Without such a timebase, no divisor is
// left.
void clampRefClkTimebaseToRanges(tRangeDivisorTimebase& common, std::span<const tRangeDivisorTimebase> task)
{
    for (const tRangeDivisorTimebase& timebase : task)
        if (isMultipleOf(timebase.rate, common.rate)) return narrow(common, timebase, timebase.rate / common.rate);
    common.divisors = common.replicationDivisors = {};
}

// The slower of the two timebases becomes the common one, since the faster one can be divided down to it.
void intersectRefClkTimebases(tRangeDivisorTimebase& common, const tRangeDivisorTimebase& task)
{
    if (isMultipleOf(common.rate, task.rate))
    {
        common.divisors = slowedBy(common.divisors, common.rate / task.rate);
        common.replicationDivisors = slowedBy(common.replicationDivisors, common.rate / task.rate);
        common.rate = task.rate;
    }
    clampRefClkTimebaseToRanges(common, {&task, 1});
}

// The task that leaves the least choice, in whose terms the others are expressed.
const tTaskTimingCaps& mostConstrained(std::span<const tTaskTimingCaps> tasks)
{
    const tTaskTimingCaps* seed = &tasks.front();
    for (const tTaskTimingCaps& task : tasks)
    {
        if (!task.discreteDivisorTimebases.empty()) return task;
        if (!task.rangeDivisorSingleRefClkTimebases.empty()) seed = &task;
    }
    return *seed;
}

// Takes from the common caps what the task can't do. False when their timebases don't correspond.
bool narrow(tTaskTimingCaps& common, const tTaskTimingCaps& task)
{
    const tRanges& ranges = task.rangeDivisorTimebases;
    const auto& refClks = task.rangeDivisorSingleRefClkTimebases;
    if (tDiscretes& discretes = common.discreteDivisorTimebases; !discretes.empty())
    {
        if (!task.discreteDivisorTimebases.empty())
            return intersectDiscreteTimebases(discretes, task.discreteDivisorTimebases);
        if (!ranges.empty()) return clampDiscreteTimebasesToRanges(discretes, ranges);
        common.refClkNarrowed = true;
        return !refClks.empty() && selectDiscreteTimebaseForRefClk(discretes, refClks.front());
    }
    if (common.rangeDivisorSingleRefClkTimebases.empty())
        return intersectRangeDivisorTimebases(common.rangeDivisorTimebases, ranges);

    if (ranges.empty() && refClks.empty()) return false;
    if (ranges.empty())
        intersectRefClkTimebases(common.rangeDivisorSingleRefClkTimebases.front(), refClks.front());
    else
        clampRefClkTimebaseToRanges(common.rangeDivisorSingleRefClkTimebases.front(), ranges);
    return true;
}

}

void makeAscendingSet(tVector<uint32_t>& divisors)
{
    std::ranges::sort(divisors);
    divisors.resize(static_cast<size_t>(std::unique(divisors.begin(), divisors.end()) - divisors.begin()));
}

void intersectTimingCaps(std::span<const tTaskTimingCaps> tasks, tTaskTimingCaps& common, tPlainStatus& status)
{
    if (status.isError()) return;
    common = tasks.empty() ? tTaskTimingCaps() : mostConstrained(tasks);
    bool correspond = true;
    for (const tTaskTimingCaps& task : tasks)
        correspond = correspond && !common.allocationFailed() && narrow(common, task);
    if (common.allocationFailed()) report(status, statuses::outOfMemory);
    if (!correspond) report(status, statuses::timingCapsDiffer);
}

}
