/*
 * Writes failed checks and trace lines to the event log. evalCheck() answers one switch for the
 * whole process, whatever the level or site. A trace line is built up by putPrefix() and putf() in
 * the thread's own buffer, and reaches the log only with endl().
 */
#include "kvdiagu/checks.h"

#include "os/eventLog.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace nKVDIAG100
{
namespace
{

constinit std::atomic<bool> checksEnabled{true};

}

bool evalCheck(const char*, const tCheckSite&)
{
    return checksEnabled;
}

void enableChecks(bool enabled)
{
    checksEnabled = enabled;
}

void notificationAction(const char* level, const tCheckSite& site, const char* check)
{
    logEvent("%s %s:%u: %s: %s failed", site.component, site.file, site.line, level, check);
}

void continuationAction(const char* level, const tCheckSite& site)
{
    logEvent("%s %s:%u: continuing after the %s", site.component, site.file, site.line, level);
}

tTrace& tTrace::getInstance()
{
    thread_local constinit tTrace trace;
    return trace;
}

void tTrace::putPrefix(const tCheckSite& site, uint32_t traceLine, uint32_t traceType)
{
    putf("%s %s:%u: trace %u, type %u: ", site.component, site.file, site.line, traceLine, traceType);
}

void tTrace::putf(const char* format, ...)
{
    const size_t length = std::strlen(_line);
    va_list arguments;
    va_start(arguments, format);
    // The size left includes the terminator: with 500 characters held, 12 bytes remain, so at most
    // 11 more characters fit and the rest is cut.
    std::vsnprintf(_line + length, sizeof _line - length, format, arguments);
    va_end(arguments);
}

void tTrace::endl()
{
    logEvent("%s", _line);
    // putf() appends at the terminator, so this empties the line.
    _line[0] = '\0';
}

}
