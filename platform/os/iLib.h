// The kernel component of this computer, loaded so that objects can be made in it.
#pragma once

#include "kvfwku/iRPCClient.h"

class iLib : public tPlatformAllocated
{
public:
    virtual ~iLib() = default;

    // Null on an error.
    virtual nKVQRPCServer100::iRPCClient* createObject(std::string_view className, int32_t& code) = 0;
    virtual void destroyObject(nKVQRPCServer100::iRPCClient*, int32_t& code) = 0;
};

// A URL that names no component gives systemEntryNotFound.
iLib* libLoad(std::string_view url, int32_t& code);
// A component that still has objects stays loaded, and gives internalFault.
void libUnload(iLib*, int32_t& code);
