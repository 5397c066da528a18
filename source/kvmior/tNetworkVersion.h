// Tells the peers of the RPC layer which driver software this is.
#pragma once

#include "kvfwku/driverInterfaces.h"

namespace nKVMRX100
{

class tNetworkVersion final : public nKVQRPCServer100::iNetworkVersion
{
public:
    static inline tClassKey<tNetworkVersion> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iNetworkVersion>(this, key); }

    void getVersion(uint32_t& version, tStatus2&) override;
    void getProductName(tNarrowString& name, tStatus2&) override;
};

}
