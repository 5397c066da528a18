// The bench of the generic correlated expert, and the settings from which its tests start.
#pragma once

#include "fixtures/genericDigital.h"
#include "fixtures/taskSettings.h"

namespace correlatedCases
{

namespace id = attributes;

using tTexts = std::vector<std::string>;

inline constexpr int32_t finiteType = 10178, singlePoint = 12522, clockedType = 10388, changesType = 12504;
inline constexpr int32_t dma = 10054, interrupts = 10204, programmedIO = 10264, usbBulk = 12590, noRegeneration = 10158;

inline tSettings clockedOut()
{
    return {{id::sampleTimingType, clockedType}, {id::sampleClockSource, u"PFI0"}};
}

inline tSettings clockedIn()
{
    // An input with clockedOut() alone is refused with -200839, hence the flag.
    return clockedOut() + tSettings{{id::dioChannelFlag, 1}};
}

// The default line lies outside many of the tasks that use it, so it is watched without being
// read.
inline tSettings onChange(const char16_t* rising = u"rack1/_port0/line1")
{
    return {{id::sampleTimingType, changesType}, {id::dioChannelFlag, 1}, {id::risingEdgeLines, nameList(rising)}};
}

struct tBench : tTestBench
{
    // The expert is chosen here, so a test creates its tasks after the bench.
    explicit tBench(std::vector<std::string> products = {"kMOD-Q123"}) : tTestBench(products)
    {
        useCorrelatedDigitalExpert(device("rack1"));
    }

    // "tChangeDetectionSupervisor 1", for each operation since the last call.
    tTexts takeOperations()
    {
        tTexts operations;
        // Targets with "Rout" in their name are left out, as the tests check routes through
        // connections().
        for (const nSimulation::tLogEntry& entry : log(tRequest::primitiveOperation))
            if (entry.target.find("Rout") == std::string::npos)
                operations.push_back(entry.target.substr(entry.target.rfind(':') + 1) + " " +
                                     std::to_string(entry.code));
        // Without this the next call would list the same operations again.
        clearLog();
        return operations;
    }
};

}
