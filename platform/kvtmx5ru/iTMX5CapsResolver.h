// How the timing chip's library learns what a product's chip can do: each driver registers a class that knows its own
// products.
#pragma once

#include "kvobxu/tObject.h"
#include "kvtmx5ru/tTMX5Caps.h"

#include <string_view>

namespace nKVTMX5R100
{

// The class that a driver registers.
class iTMX5CapsResolver : public tObject
{
public:
    static tClassKey<iTMX5CapsResolver> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Null without an error for a product that has no timing chip.
    virtual const nKVTMX5RLP100::tTMX5Caps* getTimingCapsByProductID(const void* context, uint32_t productID,
                                                                     tStatus2&) const = 0;
    virtual const nKVTMX5RLP100::tTMX5Caps* getTimingCapsByName(std::string_view productName, tStatus2&) const = 0;
};

}
