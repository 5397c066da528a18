// The status record of the library's exported functions, for programs in C or C++ that have nothing else of the
// framework. Programs that were built long ago rely on its layout, so that must never change.
#pragma once

#include <assert.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
struct tPlainStatus
{
    static constexpr uint32_t fullSize = 208;

    bool isError() const { return code < 0; }
    // A caller may provide a shorter record that ends after the code. So look at this before touching any later member,
    // and never copy a caller's record as a whole.
    bool isFull() const { return size >= fullSize; }

    uint32_t size = fullSize;
    int32_t code = 0;
    char component[10] = {};
    char path[101] = {};
    // The line in the file of that path.
    uint32_t line = 0;
    // A list that ends before the first 0, or with its tenth number.
    uint64_t details[10] = {};
};
#else
typedef struct tPlainStatus
{
    uint32_t size; // The caller sets this to sizeof(tPlainStatus) before use, and all other members to 0.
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
