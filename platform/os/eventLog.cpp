/*
 * Formats events into a ring of fixed lines under a lock, and hands them out as strings, which
 * empties the ring.
 */
#include "os/eventLog.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <mutex>

namespace
{

// A fixed ring, because events are logged while libraries load and while the process ends.
constexpr size_t keptLines = 32;
constinit std::mutex logLock;
constinit char lines[keptLines][512] = {};
constinit size_t lineCount = 0;

}

void logEvent(const char* format, ...)
{
    const std::scoped_lock lock(logLock);
    va_list arguments;
    va_start(arguments, format);
    // The count runs on past 32, so the 33rd line replaces the first. Text beyond 511 characters
    // is cut off.
    std::vsnprintf(lines[lineCount++ % keptLines], sizeof lines[0], format, arguments);
    va_end(arguments);
}

std::vector<std::string> takeLoggedEvents()
{
    const std::scoped_lock lock(logLock);
    std::vector<std::string> taken;
    // After 40 lines this runs from 8 to 39.
    for (size_t i = lineCount - std::min(lineCount, keptLines); i < lineCount; ++i)
        taken.emplace_back(lines[i % keptLines]);
    lineCount = 0;
    return taken;
}
