// What is done once for a chassis when its driver starts, and when it ends.
#pragma once

#include "kvfwku/driverInterfaces.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// A disabled product is served only when the machine's administrator overrides that. False under an error.
bool isProductEnabled(const tProductDescriptor&, tStatus2&);

class tKMODChassisDriverInitializer : public nKVRTL100::iDriverInitializer
{
public:
    static inline tClassKey<tKMODChassisDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverInitializer>(this, key); }

    // Leaves a disabled product alone, without an error: it is its client that refuses to start.
    void initialize(nKVRTL100::tDriverProxy&, tStatus2&) override;
};

class tKMODChassisDriverFinalizer final : public nKVRTL120::iDriverFinalizer
{
public:
    static inline tClassKey<tKMODChassisDriverFinalizer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverFinalizer>(this, key); }

    void finalize(nKVRTL120::tDriverProxy&, tStatus2&) override;
};

}
