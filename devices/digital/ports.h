// The digital ports of a simulated chassis, and the slots behind them as a clocked task finds them set up.
#pragma once

#include "digitalLines.h"
#include "engines/tTimingEngine.h"
#include "records.h"

namespace nSimulation
{

// The one primitive of this runtime that holds the resource. Null when there is none.
tSimulatedPrimitive* holderIn(nKVRTL100::iDriverProxyProvider&, tDevice&, std::string_view name, uint32_t index);

// The lines of one module in a raw scan: line n is n bits behind the offset.
struct tStreamedLines
{
    tModuleLines* module;
    uint32_t lines;
    size_t byteOffset;
};

struct tLineLayout
{
    std::vector<tStreamedLines> modules;
    size_t bytes = 0;
};

struct tLineStream
{
    tDevice& chassis;
    nKVRTL100::iDriverProxyProvider& runtime;
    const tEngineTerminals& engine;
    bool isOutput;
};

// Empty when a module isn't set up to take part; the debug output says why.
std::optional<tLineLayout> layOutLines(const tLineStream&);

}
