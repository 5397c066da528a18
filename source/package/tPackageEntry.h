// Takes the library through its two stages, initialize and start, when it is loaded. When it goes, the package goes
// back through those that succeeded.
#pragma once

#include "os/packageEvents.h"

namespace nKVMRX100
{

// The library's handler of these events. It has nothing to set up and never fails, because the classes register
// themselves.
int32_t ssMain(tPackageEvent);

class tPackageEntry
{
public:
    explicit constexpr tPackageEntry(tPackageHandler handler) : _handler(handler) {}

    // This and attachThread answer false, and log why, when the handler gives an error.
    bool attachProcess();
    bool attachThread();
    void detachThread();
    void detachProcess();

private:
    bool enterStage(tPackageEvent);
    void leaveStage(tPackageEvent);
    void log(tPackageEvent) const;
    void logFailure(const char* location, const char* reason, int32_t code) const;

    tPackageHandler _handler;
    bool _initialized = false;
    bool _started = false;
    char _moduleName[260] = {}; // It is filled when a stage fails.
};

}
