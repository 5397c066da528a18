// How much a chassis moves in one transfer, for each of its DMA endpoints.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVCHC100
{

// Offered by the driver client of a chassis.
class iDMAEndpointBufferSizeAccessor : public virtual tObject
{
public:
    static tClassKey<iDMAEndpointBufferSizeAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Lists the sizes in bytes.
    virtual void getDMAEndpointBufferSizes(tVector<uint32_t>& sizes, tStatus2&) = 0;
};

}
