// Lets tests and benchmarks watch the allocator, and make it fail. The library never includes this.
#pragma once

#include <cstdint>

namespace nAllocationScript
{

// Refuses this thread's n-th allocation from now, counted from 1. 0 calls a refusal off.
void refuse(uint32_t n);
bool isRefusalPending();

struct tTotals
{
    uint64_t requests = 0;
    uint64_t bytes = 0;
};
tTotals askedByThisThread();

// Handed out and not yet given back, over all threads.
int64_t blocksInUse();

}
