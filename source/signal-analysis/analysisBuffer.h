// Scratch memory of the signal analysis. It comes from the platform, so that tests can refuse it, and its lack is
// reported as `analysisOutOfMemory`.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nSignalAnalysis
{

int32_t allocateAnalysisBuffer(size_t bytes, void*& block);
void freeAnalysisBuffer(void* block);

inline constexpr size_t cacheLineSize = 64;

// Uninitialised doubles that start on a cache line and last as long as this object. Test it before use: it is false
// when memory was refused.
class tAnalysisBuffer
{
public:
    explicit tAnalysisBuffer(ptrdiff_t count);
    ~tAnalysisBuffer();
    tAnalysisBuffer(const tAnalysisBuffer&) = delete;
    tAnalysisBuffer& operator=(const tAnalysisBuffer&) = delete;

    // These two are always inlined, so that no file built for wider vectors contributes a copy that all would share. On
    // an older processor that copy would crash.
    [[gnu::always_inline]] explicit operator bool() const { return _data != nullptr; }
    [[gnu::always_inline]] double* data() const { return _data; }

private:
    void* _block = nullptr;
    double* _data = nullptr;
};

}
