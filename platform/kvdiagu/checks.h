// What a component does about a failed check of its own, beside setting a status. All of it ends in the event log.
#pragma once

#include "os/tSSVersion.h"

namespace nKVDIAG100
{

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

void notificationAction(const char* level, const tCheckSite&, const char* check);
// No level ends the process here: this notes that the component goes on.
void continuationAction(const char* level, const tCheckSite&);

// Gathers one line, as far as it fits.
class tTrace
{
public:
    // Each thread has its own, so that lines don't mix.
    static tTrace& getInstance();

    void putPrefix(const tCheckSite&, uint32_t traceLine, uint32_t traceType);
    [[gnu::format(printf, 2, 3)]] void putf(const char* format, ...);
    void endl();

private:
    char _line[512] = {};
};

}
