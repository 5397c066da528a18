// What is done once for a chassis when its driver starts, and when it ends. The framework creates these classes by the
// names in the chassis's entry of the store.
#pragma once

#include "kvfwku/driverInterfaces.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// A disabled product is served only when the administrator overrides that by a driver parameter. The answer is false
// under an error.
bool isProductEnabled(const tProductDescriptor&, tStatus2&);

// Initializes the device, and starts the detection of its modules.
class tKMODChassisDriverInitializer : public nKVRTL100::iDriverInitializer
{
public:
    static inline tClassKey<tKMODChassisDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverInitializer>(this, key); }

    // A disabled product is left alone, without an error: it is its client that refuses to start.
    void initialize(nKVRTL100::tDriverProxy&, tStatus2&) override;
};

// Ends the detection of the modules.
class tKMODChassisDriverFinalizer final : public nKVRTL120::iDriverFinalizer
{
public:
    static inline tClassKey<tKMODChassisDriverFinalizer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverFinalizer>(this, key); }

    void finalize(nKVRTL120::tDriverProxy&, tStatus2&) override;
};

}
