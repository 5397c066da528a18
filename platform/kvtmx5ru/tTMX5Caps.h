// What the timing chip's library needs to know of the chassis or controller that it drives.
#pragma once

#include <cstdint>

namespace nKVTMX5RLP100
{

// The library's catalogue has one for each product with the chip.
struct tTMX5Caps
{
    // Whether the product offers hardware-timed single points.
    bool singlePoint = false;
    // One of busKind. It picks the transfer experts.
    uint32_t busType = 0;
    // How many filters there are for triggers. 0 when triggers can't be filtered.
    uint32_t triggerFilterLines = 0;
};

}
