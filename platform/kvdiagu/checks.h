// What a component does about a failed check of its own, beside setting a status. All of it ends in the event log.
#pragma once

#include "os/tSSVersion.h"

namespace nKVDIAG100
{

// Where in a component a check stands.
struct tCheckSite
{
    const char* component;
    tSSVersion version;
    uint32_t line;
    const char* file;
};

// Whether a failed check is to be reported at all. It is, until checks are switched off.
bool evalCheck(const char* level, const tCheckSite&);
void enableChecks(bool enabled);

// Writes the failed check into the event log.
void notificationAction(const char* level, const tCheckSite&, const char* check);
// Notes that the component goes on after a failed check. No level ends the process here.
void continuationAction(const char* level, const tCheckSite&);

// Gathers one line for the event log, as far as it fits.
class tTrace
{
public:
    // The line of this thread. Each thread has its own, so that lines don't mix.
    static tTrace& getInstance();

    // Begins the line with the place that it comes from.
    void putPrefix(const tCheckSite&, uint32_t traceLine, uint32_t traceType);
    [[gnu::format(printf, 2, 3)]] void putf(const char* format, ...);
    // Writes the line into the event log, and begins a new one.
    void endl();

private:
    char _line[512] = {};
};

}
