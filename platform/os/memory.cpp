/*
 * Wraps malloc and free, counts what is asked for, and lets a test refuse a chosen request. A
 * request passes countAllocation before it reaches malloc, and its bytes are counted only if it
 * wasn't refused. Script and totals belong to one thread, while the number of blocks is shared by
 * all threads, as a block may be freed by another thread.
 */
#include "os/memory.h"

#include "numbers/statuses.h"
#include "os/allocationScript.h"
#include "os/tUnscriptedAllocations.h"

#include <atomic>
#include <cstdlib>

namespace
{

// Counts down to the allocation that a test wants refused. 0 refuses none.
thread_local uint32_t requestsUntilRefusal = 0;
thread_local nAllocationScript::tTotals asked;
std::atomic<int64_t> blocks{0};

// Nothing real is this large, and the sanitizers' allocators end the process where malloc would answer null.
constexpr size_t largestBlock = size_t{1} << 39;

}

bool countAllocation()
{
    ++asked.requests;
    // After refuse(3) two requests pass, and the third brings the count to 0 and is refused. Later
    // ones pass again.
    return requestsUntilRefusal == 0 || --requestsUntilRefusal != 0;
}

void* _memNewUsingCRT(size_t size, uint32_t, int32_t& code)
{
    // The code is looked at first, so a call that comes with an error isn't counted as a request.
    if (code >= 0 && !countAllocation()) code = statuses::outOfMemory;
    if (code < 0) return nullptr;
    asked.bytes += size;
    // malloc may answer null for 0 bytes, which would look like a lack of memory here.
    void* block = size > largestBlock ? nullptr : std::malloc(size != 0 ? size : 1);
    if (!block)
    {
        code = statuses::outOfMemory;
        return nullptr;
    }
    blocks.fetch_add(1, std::memory_order_relaxed);
    return block;
}

void _memDelete(void* block)
{
    if (!block) return;
    blocks.fetch_sub(1, std::memory_order_relaxed);
    std::free(block);
}

void* tPlatformAllocated::operator new(size_t size) noexcept
{
    int32_t code = 0;
    return _memNewUsingCRT(size, 0, code);
}

void tPlatformAllocated::operator delete(void* block) noexcept
{
    _memDelete(block);
}

namespace nAllocationScript
{

void refuse(uint32_t n)
{
    requestsUntilRefusal = n;
}

bool isRefusalPending()
{
    return requestsUntilRefusal != 0;
}

// Keeps the count that was reached, so that the destructor can resume it and such objects can be
// nested.
tUnscriptedAllocations::tUnscriptedAllocations() : _requestsUntilRefusal(requestsUntilRefusal)
{
    refuse(0);
}

tUnscriptedAllocations::~tUnscriptedAllocations()
{
    refuse(_requestsUntilRefusal);
}

tTotals askedByThisThread()
{
    return asked;
}

int64_t blocksInUse()
{
    return blocks.load(std::memory_order_relaxed);
}

}
