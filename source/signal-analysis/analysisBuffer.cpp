/*
 * Gets memory from the platform and places a cache-aligned run of doubles inside it.
 */
#include "signal-analysis/analysisBuffer.h"

#include "numbers/statuses.h"
#include "os/memory.h"

#include <memory>

namespace nSignalAnalysis
{

int32_t allocateAnalysisBuffer(size_t bytes, void*& block)
{
    int32_t code = 0;
    block = _memNewUsingCRT(bytes, 0, code);
    return block ? 0 : statuses::analysisOutOfMemory;
}

void freeAnalysisBuffer(void* block)
{
    _memDelete(block);
}

tAnalysisBuffer::tAnalysisBuffer(ptrdiff_t count)
{
    // A count whose size in bytes would overflow leaves `_data` null, as refused memory does.
    if (count < 0 || count > PTRDIFF_MAX / ptrdiff_t{sizeof(double)}) return;
    const size_t bytes = static_cast<size_t>(count) * sizeof(double);
    // The extra line leaves room for alignment: a block at address 1008 has its data at 1024.
    size_t space = bytes + cacheLineSize;
    if (allocateAnalysisBuffer(space, _block) < 0) return;
    void* start = _block;
    _data = static_cast<double*>(std::align(cacheLineSize, bytes, start, space));
}

tAnalysisBuffer::~tAnalysisBuffer()
{
    freeAnalysisBuffer(_block);
}

}
