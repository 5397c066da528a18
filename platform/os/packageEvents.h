// A package is a library that the framework loads. It comes up in two stages, and tells the event log of each step.
#pragma once

#include <cstdint>

enum class tPackageEvent : uint32_t
{
    initialize = 0,
    finalize = 1,
    start = 2,
    stop = 3,
    attachThread = 4,
    detachThread = 5
};

// Answers a status code.
using tPackageHandler = int32_t (*)(tPackageEvent);

void pkgModulePackageEventLog(tPackageEvent, const char* moduleName, const char* buildText, const char* handlerName,
                              tPackageHandler);
[[gnu::format(printf, 4, 5)]] void _pltLogEvent(const char* source, const char* location, uint32_t level,
                                                const char* format, ...);
