// Every program that uses the framework pays for loading the library, whether it has a chassis or not. The aim is
// under 20 ms, and no allocation at all.
#include "kvobxu/tClass.h"
#include "os/allocationScript.h"
#include "os/tPlugIn.h"

#include <benchmark/benchmark.h>

#include <cstdlib>

namespace
{

thread_local uint64_t ordinaryNews = 0;

// The system's loader has a malloc of its own, which isn't counted.
uint64_t allocations()
{
    return nAllocationScript::askedByThisThread().requests + ordinaryNews;
}

void loadAndUnload(benchmark::State& state)
{
    uint64_t allocated = 0;
    for (auto _ : state)
    {
        const uint64_t before = allocations();
        if (!tPlugIn(LIBRARY_PATH).isLoaded()) return state.SkipWithError("the library doesn't load");
        allocated += allocations() - before;
    }
    if (tPlugIn::isInProcess(LIBRARY_PATH)) return state.SkipWithError("the library stays: only one load was timed");

    const tPlugIn library(LIBRARY_PATH);
    state.counters["classes"] = static_cast<double>(withDroppedStatus(tClass::registeredNames).size());
    state.counters["allocations"] = {static_cast<double>(allocated), benchmark::Counter::kAvgIterations};
}
BENCHMARK(loadAndUnload)->Unit(benchmark::kMillisecond);

}

// Inlined, these would look to the compiler like malloc and delete mixed up.
[[gnu::noinline]] void* operator new(size_t size)
{
    ++ordinaryNews;
    void* block = std::malloc(size != 0 ? size : 1);
    if (!block) std::abort();
    return block;
}

[[gnu::noinline]] void operator delete(void* block) noexcept
{
    std::free(block);
}

[[gnu::noinline]] void operator delete(void* block, size_t) noexcept
{
    std::free(block);
}
