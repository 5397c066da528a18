// A point in time, or a span: signed 64.64 seconds since 1904-01-01 UTC. -1.5 is -2 seconds and half a second.
#pragma once

#include <cstdint>

struct tSSTimeAbsolute
{
    uint64_t fraction = 0;
    int64_t seconds = 0;

    friend constexpr bool operator==(const tSSTimeAbsolute&, const tSSTimeAbsolute&) = default;
};
