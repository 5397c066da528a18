// The sample clocks that a task can run on, as timebases with the divisors that each allows. Tasks that are to share a
// clock must find it in what they have in common.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvkiwano/tPlainStatus.h"
#include "kvmiorlp/commonCaps.h"
#include "os/tVector.h"

namespace nKVMEX100
{

// Both ends count. {0, 0} is empty.
using tDivisorRange = nKVMRX100::tCountLimits;

// The timebase may be divided by any number of a range.
struct tRangeDivisorTimebase
{
    bool allocationFailed() const { return name.allocationFailed(); }

    tCaseInsensitiveWString name;
    uint32_t rate = 0; // hertz
    tDivisorRange divisors{};
    tDivisorRange replicationDivisors{};
};

// The module makes this timebase itself, from a reference clock, and divides it by any number of a range.
struct tRangeDivisorSingleRefClkTimebase : tRangeDivisorTimebase
{
    uint32_t refClkRate = 0; // hertz
};

// The timebase may be divided only by certain numbers.
struct tDiscreteDivisorTimebase
{
    bool allocationFailed() const
    {
        return lacksMemory(name) || lacksMemory(divisors) || lacksMemory(replicationDivisors);
    }

    tCaseInsensitiveWString name;
    uint32_t rate = 0; // hertz
    tVector<uint32_t> divisors{};
    tVector<uint32_t> replicationDivisors{};
};

struct tTaskTimingCaps
{
    bool allocationFailed() const
    {
        return lacksMemory(rangeDivisorTimebases) || lacksMemory(rangeDivisorSingleRefClkTimebases) ||
               lacksMemory(discreteDivisorTimebases);
    }

    // Timebases correspond by rate, and all tasks must list them in the same order.
    tVector<tRangeDivisorTimebase> rangeDivisorTimebases{};
    tVector<tRangeDivisorSingleRefClkTimebase> rangeDivisorSingleRefClkTimebases{};
    tVector<tDiscreteDivisorTimebase> discreteDivisorTimebases{};
    bool refClkNarrowed = false; // the task can run only from one certain reference clock
};

// Sorts the divisors, and leaves each only once.
void makeAscendingSet(tVector<uint32_t>& divisors);

// What all tasks can do, in the terms of the most constrained: discrete divisors before a single reference clock before
// ranges. Timebases that don't correspond give timingCapsDiffer, and the result is then of no use.
void intersectTimingCaps(std::span<const tTaskTimingCaps> tasks, tTaskTimingCaps& common, tPlainStatus&);

}
