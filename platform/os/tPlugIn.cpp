#include "os/tPlugIn.h"

#include <dlfcn.h>

// A missing symbol should stop the load, not a task that is running.
tPlugIn::tPlugIn(const char* path) : _handle(dlopen(path, RTLD_NOW | RTLD_LOCAL))
{
    if (!_handle) _failure = dlerror();
}

tPlugIn::~tPlugIn()
{
    if (_handle) dlclose(_handle);
}

void* tPlugIn::findExport(const char* symbol) const
{
    return _handle ? dlsym(_handle, symbol) : nullptr;
}

bool tPlugIn::isInProcess(const char* path)
{
    void* handle = dlopen(path, RTLD_LAZY | RTLD_NOLOAD);
    if (handle) dlclose(handle);
    return handle != nullptr;
}

const char* tPlugIn::fileOf(const void* address)
{
    Dl_info info;
    return dladdr(address, &info) != 0 ? info.dli_fname : nullptr;
}
