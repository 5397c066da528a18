// What the timing chip's library needs to know of the chassis or controller that it drives.
#pragma once

#include <cstdint>

namespace nKVTMX5RLP100
{

struct tTMX5Caps
{
    bool singlePoint = false;        // offers hardware-timed single points
    uint32_t busType = 0;            // picks the transfer experts
    uint32_t triggerFilterLines = 0; // 0: triggers can't be filtered
};

}
