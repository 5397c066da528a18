// The kernel component of this computer, loaded so that objects can be made in it.
#pragma once

#include "kvfwku/iRPCClient.h"

// The loaded component. Whoever has loaded it unloads it again.
class iLib : public tPlatformAllocated
{
public:
    virtual ~iLib() = default;

    // Makes an object of that class in the component, and answers a client that stands for it. Null on an error.
    virtual nKVQRPCServer100::iRPCClient* createObject(std::string_view className, tStatus2&) = 0;
    virtual void destroyObject(nKVQRPCServer100::iRPCClient*, tStatus2&) = 0;
};

// Loads the component that the URL names. One that names none gives systemEntryNotFound.
iLib* libLoad(std::string_view url, tStatus2&);
// Unloads the component. One that still has objects stays loaded, and gives internalFault.
void libUnload(iLib*, tStatus2&);
