// Plays the digital ports of a chassis. Also tells how the slots behind them are set up for a clocked task, which the
// engines of `clockedInput.cpp` and `clockedOutput.cpp` ask when they start.
#pragma once

#include "digitalLines.h"
#include "engines/tTimingEngine.h"
#include "records.h"

namespace nSimulation
{

// Finds the primitive of this runtime that holds a resource. Answers null when there is none. Other runtimes may hold
// the same resource, if it is shared.
tSimulatedPrimitive* holderIn(nKVRTL100::iDriverProxyProvider&, tDevice&, std::string_view name, uint32_t index);

// Where the lines of one module are in a raw scan: line n is n bits behind the offset.
struct tStreamedLines
{
    tModuleLines* module;
    uint32_t lines;
    size_t byteOffset;
};

// Where all lines of a task are in a raw scan, and how long that is.
struct tLineLayout
{
    std::vector<tStreamedLines> modules;
    size_t bytes = 0;
};

// What a clocked task tells about itself.
struct tLineStream
{
    tDevice& chassis;
    nKVRTL100::iDriverProxyProvider& runtime;
    const tEngineTerminals& engine;
    bool isOutput;
};

// Lays out the scans of a task. The answer is empty when a module isn't set up to take part; the debug output says why.
std::optional<tLineLayout> layOutLines(const tLineStream&);

}
