/*
 * Formats package events and messages into single lines for logEvent.
 */
#include "os/packageEvents.h"

#include "os/eventLog.h"

#include <cstdarg>
#include <cstdio>

void pkgModulePackageEventLog(tPackageEvent event, const char* moduleName, const char* buildText,
                              const char* handlerName, tPackageHandler handler)
{
    logEvent("%s: package event %u, %s at %p, build %s", moduleName, static_cast<uint32_t>(event), handlerName,
             reinterpret_cast<void*>(handler), buildText);
}

void _pltLogEvent(const char* source, const char* location, uint32_t level, const char* format, ...)
{
    // A longer message is cut to 399 characters and the terminator.
    char message[400] = "";
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    // The message is passed as an argument, so a percent sign in it isn't taken for a format.
    logEvent("%s, level %u: %s%s", source, level, location, message);
}
