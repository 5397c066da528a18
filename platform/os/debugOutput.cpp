/*
 * Routes debug text to one process-wide sink, or else to standard error.
 */
#include "os/debugOutput.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace
{

constinit std::atomic<tDebugOutputSink> currentSink{nullptr};

}

void outputDebugString(const char* text)
{
    // One load serves both test and call, so a concurrent reset can't make the call go through
    // null.
    if (const tDebugOutputSink sink = currentSink)
        sink(text);
    else if (const char* isWanted = std::getenv("KVMRX_DEBUG_OUTPUT"); isWanted && *isWanted)
        std::fputs(text, stderr);
}

void setDebugOutputSink(tDebugOutputSink sink)
{
    currentSink = sink;
}
