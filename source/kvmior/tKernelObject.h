// An object in the kernel component of this computer, which is the driver's part of the library. It is created by name,
// and takes numbered calls with bytes in and out.
#pragma once

#include "os/iLib.h"

namespace nKVMRX100
{

// Null after an error. Whoever loads the component has to give it back through libUnload.
iLib* loadKernelComponent(tStatus2&);

class tKernelObject
{
public:
    // This keeps the component loaded for as long as the object lives.
    tKernelObject(tNarrowView name, tStatus2&);
    // Here the component has to outlive the object.
    tKernelObject(iLib& component, tNarrowView name, tStatus2&);
    ~tKernelObject();
    tKernelObject(const tKernelObject&) = delete;
    tKernelObject& operator=(const tKernelObject&) = delete;

    void invoke(uint32_t code, std::span<const uint8_t> in, std::span<uint8_t> out, tStatus2&);

private:
    iLib* _component;
    bool _ownsComponent = false;
    nKVQRPCServer100::iRPCClient* _object = nullptr;
};

}
