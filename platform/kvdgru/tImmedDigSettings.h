// The record of a digital port that is read and written on demand. In a set of lines, bit n stands for line n.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVDGR110
{

// How the port is used.
namespace portMode
{
inline constexpr uint32_t onDemand = 0;
inline constexpr uint32_t streamedInput = 6;
inline constexpr uint32_t streamedOutput = 7;
}

// A device's library extends this record by what its own hardware needs.
struct tImmedDigSettings : tSettingsRecord<tImmedDigSettings>
{
    static tClassKey<tImmedDigSettings> ___classID;

    // The lines that the task uses.
    uint32_t lines = 0;
    // The lines that no other task may use meanwhile.
    uint32_t claimedLines = 0;
    uint32_t mode = portMode::onDemand;
    // The lines whose direction is set.
    uint32_t directedLines = 0;
    // The lines that drive their level. Outputs that are tristated aren't among them.
    uint32_t outputLines = 0;
    uint32_t hasOutputs = 0;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(lines, claimedLines, mode, directedLines, outputLines, hasOutputs, resource); }
};

}
