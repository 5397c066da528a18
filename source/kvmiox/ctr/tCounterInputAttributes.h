// One input of a module's counter: the attributes by which the user describes it, and the words that follow from them.
#pragma once

#include "kvmior/records/counterRecords.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/tMIOAttributeMap.h"

namespace nKVMEX100
{

struct tExpertContext;
class tCounterInputAttributes;

// In the order of the record.
enum class tCounterInputRole
{
    primary,
    second,
    third,
    reset
};

// Attribute IDs; 0 for one that the input doesn't have.
struct tCounterInputRow
{
    tCounterInputRole role;
    nKVMRX100::tTerminalList nKVMRX100::tModuleCounterCaps::*defaultTerminals;
    uint32_t terminal, configuration, logicLevel, filterEnable, filterWidth;
    uint32_t polarity = 0; // an edge, or the level of the third input
    uint32_t threshold = 0, hysteresis = 0;
};

// What an input, or the arm-start trigger, asks of a line. The line has one circuit for all of them.
struct tLineUse
{
    const tCounterInputAttributes* input = nullptr;
    nKVMRX100::tCounterInput settings{};
};

struct tCounterSettingsBlock
{
    // All words are 0, unlike those of a new record.
    tCounterSettingsBlock();

    nKVMRX100::tCounterConfiguration words;
    std::array<tLineUse, 4> uses{}; // by role; without an input where it isn't used
};

class tCounterInputAttributes
{
public:
    explicit tCounterInputAttributes(const tCounterInputRow&);

    void addTo(tMIOAttributeMap&, tStatus2&);
    void setDefaultTerminal(const tExpertContext&, uint32_t counter, tStatus2&);
    // Coerces filter and thresholds to what the module can do.
    void fill(tCounterSettingsBlock&, const tExpertContext&, tStatus2&);
    // Frequency and period name their own edge. All others go by the input of edge counting that is in their place.
    uint32_t edgeIDInConflicts() const;

    tTextAttribute terminal;
    tDoubleAttribute threshold;
    tDoubleAttribute hysteresis;

private:
    // The number of the line, or for the reset input its source.
    int32_t findSource(const tExpertContext&, tStatus2&);
    nKVMRX100::tCounterInputLevels coerceLevels(const nKVMRX100::tModuleCounterCaps&, tStatus2&);

    const tCounterInputRow& _row;
    tEnumAttribute _polarity;
    tEnumAttribute _configuration;
    tEnumAttribute _logicLevel;
    tU32Attribute _filterEnable;
    tDoubleAttribute _filterWidth;
};

// The words of tCounterInput and tCounterInputLevels.
namespace counterInput
{
inline constexpr int32_t differential = 1, singleEnded = 2;
inline constexpr int32_t plainLevel = 1, secondLogicLevel = 2;
inline constexpr int32_t filterOn = 1, filterOff = 2;
inline constexpr double ticksPerFilterStep = 8;
inline constexpr double thresholdStepsPerVolt = 128;
}

// Half away from zero. Nothing when that fits neither a signed nor an unsigned word.
std::optional<int64_t> roundToWord(double);

}
