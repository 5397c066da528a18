// One input of a module's counter: the attributes by which the user describes it, and the words that follow from them.
#pragma once

#include "kvmior/records/counterRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/tMIOAttributeMap.h"

namespace nKVMEX100
{

struct tExpertContext;
class tCounterInputAttributes;

// What an input does depends on the measurement, but the record has the same four places for all of them, in this
// order.
enum class tCounterInputRole
{
    primary,
    second,
    third,
    reset
};

// Describes one input of one kind of measurement, mostly by the IDs of its attributes. An ID is 0 where the input has
// no such attribute.
struct tCounterInputRow
{
    tCounterInputRole role;
    // The catalogue lists a default terminal for each counter here.
    nKVMRX100::tTerminalList nKVMRX100::tModuleCounterCaps::*defaultTerminals;
    uint32_t terminal, configuration, logicLevel, filterEnable, filterWidth;
    uint32_t polarity = 0; // The attribute of the active edge, or for the third input that of the active level.
    uint32_t threshold = 0, hysteresis = 0;
};

// What an input, or the arm-start trigger, asks of one of the module's lines. The line has a single circuit, so all who
// use it have to ask for the same.
struct tLineUse
{
    const tCounterInputAttributes* input = nullptr;
    nKVMRX100::tCounterInput settings{};
};

// The settings of one counter while its measurement fills them.
struct tCounterSettingsBlock
{
    // Starts with all words at 0, unlike a new record: an input that the measurement doesn't use stays so.
    tCounterSettingsBlock();

    nKVMRX100::tCounterConfiguration words;
    // Who uses which line, by the input's role. An entry has no input when the measurement doesn't use it.
    std::array<tLineUse, 4> uses{};
};

class tCounterInputAttributes
{
public:
    explicit tCounterInputAttributes(const tCounterInputRow&);

    void addTo(tMIOAttributeMap&, tStatus2&);
    // Names the terminal that this input has on the given counter unless the user chooses another.
    void setDefaultTerminal(const tExpertContext&, uint32_t counter, tStatus2&);
    // Writes the input's part of the settings, and coerces filter and thresholds to what the module can do.
    void fill(tCounterSettingsBlock&, const tExpertContext&, tStatus2&);
    // Answers which attribute to blame for the edge when two inputs ask different things of one line. Frequency and
    // period name their own. All others name that of edge counting for the same role.
    uint32_t edgeIDInConflicts() const;

    tTextAttribute terminal;
    tDoubleAttribute threshold;
    tDoubleAttribute hysteresis;

private:
    // Answers the number of the line that the terminal names. The reset input can have other sources too, and so gets a
    // code as in tCounterResetInput.
    int32_t findSource(const tExpertContext&, tStatus2&);
    nKVMRX100::tCounterInputLevels coerceLevels(const nKVMRX100::tModuleCounterCaps&, tStatus2&);

    const tCounterInputRow& _row;
    tEnumAttribute _polarity;
    tEnumAttribute _configuration;
    tEnumAttribute _logicLevel;
    tU32Attribute _filterEnable;
    tDoubleAttribute _filterWidth;
};

// The codes and units of tCounterInput and tCounterInputLevels.
namespace counterInput
{
inline constexpr int32_t differential = 1, singleEnded = 2;
inline constexpr int32_t plainLevel = 1, secondLogicLevel = 2;
inline constexpr int32_t filterOn = 1, filterOff = 2;
inline constexpr double ticksPerFilterStep = 8;
inline constexpr double thresholdStepsPerVolt = 128;
}

// Rounds to the nearest whole number, and halves away from zero. The answer is empty when that fits neither a signed
// nor an unsigned word of 32 bits.
std::optional<int64_t> roundToWord(double);

}
