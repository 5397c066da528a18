// The allocator behind every object, string and list whose lack of memory has to be reported.
#pragma once

#include <cstddef>
#include <cstdint>

// Allocates a block, aligned like malloc's. Null when the code already holds an error, or when there is no memory: the
// code is then outOfMemory. No flags are defined.
void* _memNewUsingCRT(size_t size, uint32_t flags, int32_t& code);
// Gives a block back. Null is fine.
void _memDelete(void* block);

// Counts one request for memory. False when a test wants it to be refused.
bool countAllocation();

// The base of classes whose `new` draws on this allocator, and answers null instead of throwing.
struct tPlatformAllocated
{
    static void* operator new(size_t size) noexcept;
    static void operator delete(void* block) noexcept;
};
