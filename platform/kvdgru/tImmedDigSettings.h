// The record of a digital port that is read and written on demand. In a set of lines, bit n stands for line n.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVDGR110
{

namespace portMode
{
inline constexpr uint32_t onDemand = 0;
inline constexpr uint32_t streamedInput = 6;
inline constexpr uint32_t streamedOutput = 7;
}

struct tImmedDigSettings : tSettingsRecord<tImmedDigSettings>
{
    static tClassKey<tImmedDigSettings> ___classID;

    uint32_t lines = 0;
    uint32_t claimedLines = 0;
    uint32_t mode = portMode::onDemand;
    uint32_t directedLines = 0; // those whose direction is set
    uint32_t outputLines = 0;   // but for those that are tristated
    uint32_t hasOutputs = 0;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(lines, claimedLines, mode, directedLines, outputLines, hasOutputs, resource); }
};

}
