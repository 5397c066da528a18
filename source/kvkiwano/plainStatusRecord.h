// The plain status alone, for programs that have nothing else of the framework.
#pragma once

#include <cstddef>
#include <cstdint>

// The layout is shared with programs that were built long ago.
struct tPlainStatus
{
    static constexpr uint32_t fullSize = 208;

    bool isError() const { return code < 0; }
    // A caller may provide fewer bytes: nothing after the code exists then, so never copy a caller's record whole.
    bool isFull() const { return size >= fullSize; }

    uint32_t size = fullSize;
    int32_t code = 0;
    char component[10] = {};
    char path[101] = {};
    uint32_t line = 0;
    uint64_t details[10] = {}; // up to the first 0
};
static_assert(sizeof(tPlainStatus) == tPlainStatus::fullSize && offsetof(tPlainStatus, path) == 18 &&
              offsetof(tPlainStatus, line) == 120 && offsetof(tPlainStatus, details) == 128);
