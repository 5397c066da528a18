// The kernel component of this computer, loaded so that objects can be made in it.
#pragma once

#include "kvfwku/iRPCClient.h"

class iLib : public tPlatformAllocated
{
public:
    virtual ~iLib() = default;

    // Null on an error.
    virtual nKVQRPCServer100::iRPCClient* createObject(std::string_view className, tStatus2&) = 0;
    virtual void destroyObject(nKVQRPCServer100::iRPCClient*, tStatus2&) = 0;
};

// A URL that names no component gives systemEntryNotFound.
iLib* libLoad(std::string_view url, tStatus2&);
// A component that still has objects stays loaded, and gives internalFault.
void libUnload(iLib*, tStatus2&);
