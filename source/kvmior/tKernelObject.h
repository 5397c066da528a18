// An object in the kernel component of this computer, which stays loaded for as long as the object lives.
#pragma once

#include "os/iLib.h"

namespace nKVMRX100
{

class tKernelObject
{
public:
    tKernelObject(std::string_view name, tStatus2&);
    ~tKernelObject();
    tKernelObject(const tKernelObject&) = delete;
    tKernelObject& operator=(const tKernelObject&) = delete;

    void invoke(uint32_t code, std::span<const uint8_t> in, std::span<uint8_t> out, tStatus2&);

private:
    iLib* _component;
    nKVQRPCServer100::iRPCClient* _object = nullptr;
};

}
