// A point in time, or a span: seconds since 1904-01-01 UTC, as a signed number with 64 bits before the point and 64
// behind it. So -1.5 is -2 seconds and half a second.
#pragma once

#include <cstdint>

struct tSSTimeAbsolute
{
    // The part behind the point, in units of 2^-64 seconds.
    uint64_t fraction = 0;
    int64_t seconds = 0;

    friend constexpr bool operator==(const tSSTimeAbsolute&, const tSSTimeAbsolute&) = default;
};
