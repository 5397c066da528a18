// A package is a library that the framework loads. It comes up in two stages, and tells the event log of each step.
#pragma once

#include <cstdint>

// The steps of a package's life, and the threads that come and go meanwhile.
enum class tPackageEvent : uint32_t
{
    initialize = 0,
    finalize = 1,
    start = 2,
    stop = 3,
    attachThread = 4,
    detachThread = 5
};

// What the package does at an event. It answers a status code.
using tPackageHandler = int32_t (*)(tPackageEvent);

// Notes that a package has got an event, and who handles it.
void pkgModulePackageEventLog(tPackageEvent, const char* moduleName, const char* buildText, const char* handlerName,
                              tPackageHandler);
// Writes a line of a package into the event log.
[[gnu::format(printf, 4, 5)]] void _pltLogEvent(const char* source, const char* location, uint32_t level,
                                                const char* format, ...);
