// The plain status alone, for programs that have nothing else of the framework, in C or C++.
#pragma once

#include <assert.h>
#include <stddef.h>
#include <stdint.h>

// The layout is shared with programs that were built long ago.
#ifdef __cplusplus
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
#else
typedef struct tPlainStatus
{
    uint32_t size; // sizeof(tPlainStatus): set it before use, and the rest to 0
    int32_t code;
    char component[10];
    char path[101];
    uint32_t line;
    uint64_t details[10];
} tPlainStatus;
#endif
static_assert(sizeof(tPlainStatus) == 208 && offsetof(tPlainStatus, path) == 18 &&
                  offsetof(tPlainStatus, line) == 120 && offsetof(tPlainStatus, details) == 128,
              "as it always was");
