// Keeps the kernel component's code for the detection of modules loaded. The detection thread broker creates one for
// each local chassis.
#include "kvmior/iKMODCartridgeDetectionThread.h"
#include "kvobxu/tClass.h"
#include "kvobxu/tKernelClassLoader.h"

namespace nKVMRX100
{
namespace
{

using nKVOBX100::tKernelClassLoader;

// What matters is the lifetime: load takes the library, and it stays loaded until this object is
// destroyed, whether or not a detection thread is running.
class tKMODCartridgeDetectionThreadLoader final : public iKMODCartridgeDetectionThread
{
public:
    static inline tClassKey<tKMODCartridgeDetectionThreadLoader> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iKMODCartridgeDetectionThread>(this, key); }

    ~tKMODCartridgeDetectionThreadLoader() override
    {
        // A destructor has no status to hand an error to, so the unload gets one of its own that
        // is dropped.
        withDroppedStatus([&](tStatus2& own) { tKernelClassLoader::unLoad(_library, own); });
    }

    void load(const tGUID&, tStatus2& status) override
    {
        // Another load would overwrite the pointer, and one load would be left without its unload.
        // The chassis isn't needed, because the class name is the same for each.
        if (!_library) _library = tKernelClassLoader::load("nKVMRX100::tKMODCartridgeDetectionThread", status);
    }

private:
    nKVOBX100::tLibrary* _library = nullptr;
};

// Statics of one source file are made in the order they stand in and end in the reverse, so the
// interface is registered before the class that implements it.
const tAbstractRegistration<iKMODCartridgeDetectionThread> interfaceRegistration{
    "nKVMRX100::iKMODCartridgeDetectionThread"};
const tRegistration<tKMODCartridgeDetectionThreadLoader> registration{"nKVMRX100::tKMODCartridgeDetectionThreadLoader"};

}
}
