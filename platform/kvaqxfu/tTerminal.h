// What an expert tells its task of one stream of raw scans: which primitive has it, and how wide a scan is.
#pragma once

#include "kvfwku/tControlOperation.h"
#include "kvfwku/tEnvironmentID.h"

namespace nKVEXS200
{

// A buffer stream holds many scans; the others hand over one at a time.
enum class tStreamFlavor
{
    none,
    input,
    output,
    bufferInput,
    bufferOutput
};

// The expert that has the stream owns this.
class tTerminal
{
public:
    bool isInput() const { return flavor == tStreamFlavor::input || flavor == tStreamFlavor::bufferInput; }
    bool isOutput() const { return flavor == tStreamFlavor::output || flavor == tStreamFlavor::bufferOutput; }

    nKVRTL100::tEnvironmentID environment{};
    // The bytes of one scan.
    uint32_t rawDataWidth = 0;
    // The primitive whose supervisor has the stream.
    uint32_t primitiveID = nKVRTL100::noRuntimePrimitiveID;
    tStreamFlavor flavor = tStreamFlavor::none;
};

}
