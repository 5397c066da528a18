// Lets tests and benchmarks watch the allocator, and make it fail. The library never includes this.
#pragma once

#include <cstdint>

namespace nAllocationScript
{

// Refuses this thread's n-th allocation from now, counted from 1. 0 calls a refusal off.
void refuse(uint32_t n);
bool isRefusalPending();

// What a thread has asked the allocator for so far.
struct tTotals
{
    uint64_t requests = 0;
    uint64_t bytes = 0;
};
tTotals askedByThisThread();

// The blocks of all threads that were handed out and not yet given back.
int64_t blocksInUse();

}
