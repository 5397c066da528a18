/*
 * Turns what the user says about one counter input into the words of the counter's record. The row
 * decides which attributes exist and which place in the record the input fills; addTo makes those
 * attributes reachable, and setDefaultTerminal names the usual terminal. Then fill resolves the
 * terminal to a line, coerces filter and thresholds, and writes the words of its role into the
 * block that the measurement's inputs share. It also notes there who uses which line, so that
 * clashes can be found afterwards.
 */
#include "kvmiox/ctr/tCounterInputAttributes.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tTerminalNameBuilder.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ctr\\tCounterSettingsBuilder";
constexpr int32_t lines = 8;

// The part has to be in lower case already, since only the letters of the name are folded.
bool containsIgnoringCase(std::u16string_view name, std::u16string_view lowerCasePart)
{
    const auto isSame = [](char16_t unit, char16_t lower) {
        // Only letters are folded. Without the first comparison, a digit in the part would also
        // match the control character 32 places below it.
        return unit == lower || (lower >= u'a' && unit == lower - (u'a' - u'A'));
    };
    return std::search(name.begin(), name.end(), lowerCasePart.begin(), lowerCasePart.end(), isSame) != name.end();
}

// Tries each digit in place of the '#' of the pattern, and answers the lowest for which the name contains the result.
template <size_t size> std::optional<int32_t> findNumbered(std::u16string_view name, const char16_t (&pattern)[size])
{
    // The array has room for the pattern's closing zero, which is copied along and ends the string
    // when the part is passed on as a view.
    char16_t part[size];
    for (int32_t number = 0; number < lines; ++number)
    {
        std::ranges::replace_copy(pattern, part, u'#', static_cast<char16_t>(u'0' + number));
        if (containsIgnoringCase(name, part)) return number;
    }
    return {};
}

// The codes share one range: terminal counts have the counter's number, and lines come 8 higher.
// So "ctr1terminalcount" gives 1, and "pfi3" gives 8 + 3 = 11.
std::optional<int32_t> findResetSource(std::u16string_view name)
{
    if (const auto line = findNumbered(name, u"pfi#")) return lines + *line;
    if (containsIgnoringCase(name, u"sampleclock")) return counterResetSource::sampleClock;
    return findNumbered(name, u"ctr#terminalcount");
}

// Answers the threshold in the module's steps. The attribute gets the voltage that they stand for.
int32_t quantize(tDoubleAttribute& volts, tStatus2& status)
{
    // For example, 0.7 V is 89.6 steps, which becomes 90, and the attribute then reads 90 / 128 =
    // 0.703125 V.
    const std::optional<int64_t> steps = roundToWord(volts.getValue(status) * counterInput::thresholdStepsPerVolt);
    if (!steps) report(status, statuses::internalFault);
    const auto word = static_cast<int32_t>(steps.value_or(0));
    volts.setValueIfChanged(word / counterInput::thresholdStepsPerVolt, status);
    return word;
}

}

std::optional<int64_t> roundToWord(double value)
{
    const double rounded = std::round(value);
    // The comparison is negated so that it catches NaN too, for which both halves are false. The
    // cast below then has a value that fits.
    if (!(rounded >= INT32_MIN && rounded <= UINT32_MAX)) return {};
    return static_cast<int64_t>(rounded);
}

// For the logic level and the filter state fill writes 1 or 2, so a 0 there means that no input
// has filled the words.
tCounterSettingsBlock::tCounterSettingsBlock()
{
    constexpr tCounterInputLevels noLevels{.filterState = 0};
    words.primaryInput = words.secondInput = words.thirdInput = {.logicLevel = 0, .levels = noLevels};
    words.resetInput = {.logicLevel = 0, .source = 0, .levels = noLevels};
    words.decoding = words.indexPhase = 0;
}

// The row is kept by reference, and has to outlive this object.
tCounterInputAttributes::tCounterInputAttributes(const tCounterInputRow& row)
    : terminal(row.terminal), threshold(row.threshold), hysteresis(row.hysteresis), _row(row), _polarity(row.polarity),
      _configuration(row.configuration), _logicLevel(row.logicLevel), _filterEnable(row.filterEnable),
      _filterWidth(row.filterWidth)
{}

void tCounterInputAttributes::addTo(tMIOAttributeMap& map, tStatus2& status)
{
    for (iAttribute* attribute : listOf(&terminal, &_configuration, &_logicLevel, &_filterEnable, &_filterWidth,
                                        &_polarity, &threshold, &hysteresis))
        if (attribute->getID() != 0) map.addAttribute(*attribute, status);
}

void tCounterInputAttributes::setDefaultTerminal(const tExpertContext& context, uint32_t counter, tStatus2& status)
{
    const tTerminalList names = context.product->counterCaps.module->*_row.defaultTerminals;
    // A counter for which the catalogue has no name keeps the terminal's present value.
    if (counter < names.size())
        terminal.setAllValues(fullTerminalName(context, context.device, names[counter].view(), status), status);
}

uint32_t tCounterInputAttributes::edgeIDInConflicts() const
{
    using namespace attributes;
    // Indexed by tCounterInputRole, so the order has to be that of the enumeration.
    constexpr uint32_t byRole[] = {countInputActiveEdge, countDirection, countPauseLevel, countResetActiveEdge};
    const bool namesItsOwn = _row.polarity == frequencyActiveEdge || _row.polarity == periodActiveEdge;
    return namesItsOwn ? _row.polarity : byRole[static_cast<size_t>(_row.role)];
}

int32_t tCounterInputAttributes::findSource(const tExpertContext& context, tStatus2& status)
{
    constexpr uint32_t lineOfRefusal[] = {225, 267, 309, 508};
    const tCaseInsensitiveWString& name = terminal.getValue(status);
    const auto refuse = [&](uint32_t line) {
        report(status, statuses::valueOutOfRange, sourceFile, line).attributeWithValue(terminal.getID(), name);
    };
    tGUID owner;
    tNarrowString local;
    context.terminals->splitTerminalNameForDevice(name, context.device, owner, local, status);
    if (owner != context.device) refuse(178);

    const std::u16string_view own = localPartOf(name, status).units();
    const auto source = _row.role == tCounterInputRole::reset ? findResetSource(own) : findNumbered(own, u"pfi#");
    if (!source) refuse(lineOfRefusal[static_cast<size_t>(_row.role)]);
    // The 0 only stands in after a refusal. It is a valid line number, so the caller has to look
    // at the status before using it.
    return source.value_or(0);
}

tCounterInputLevels tCounterInputAttributes::coerceLevels(const tModuleCounterCaps& caps, tStatus2& status)
{
    using namespace counterInput;
    tCounterInputLevels levels{.filterState = filterOff};
    // A threshold that the input or the module doesn't have keeps the default of
    // tCounterInputLevels.
    if (_row.threshold != 0 && caps.thresholdPerInput) levels.threshold = quantize(threshold, status);
    if (_row.hysteresis != 0 && caps.secondThreshold)
        levels.hysteresis = static_cast<uint32_t>(quantize(hysteresis, status));
    if (_filterEnable.getValue(status) == 0) return levels;

    levels.filterState = filterOn;
    // A filter step is 8 ticks of the timebase. At 80 MHz, a width of 1.03 microseconds gives 10.3
    // steps, which becomes 10, and the attribute then reads 1 microsecond.
    levels.filterCount = roundToNearestUInt32(caps.timebaseRate * _filterWidth.getValue(status) / ticksPerFilterStep);
    _filterWidth.setValueIfChanged(levels.filterCount * ticksPerFilterStep / caps.timebaseRate, status);
    return levels;
}

void tCounterInputAttributes::fill(tCounterSettingsBlock& block, const tExpertContext& context, tStatus2& status)
{
    using namespace counterInput;
    const int32_t source = findSource(context, status);
    if (status.isError()) return;
    const int32_t configuration = _configuration.getValue(status);
    // The third input is described by a level and the others by an edge, so what counts as
    // inverted depends on the role.
    const int32_t inverting = _row.role == tCounterInputRole::third ? values::level::low : values::edge::falling;
    tCounterInput input{
        .terminalConfiguration = configuration == values::terminalConfiguration::referencedSingleEnded ? singleEnded
                                 : configuration == values::terminalConfiguration::differential        ? differential
                                                                                                       : 0,
        .logicLevel =
            _logicLevel.getValue(status) == values::logicLvlBehavior::logicLevel2 ? secondLogicLevel : plainLevel,
        .pfiLine = source,
        .inverted = _row.polarity != 0 && _polarity.getValue(status) == inverting,
        .levels = coerceLevels(*context.product->counterCaps.module, status)};

    tCounterConfiguration& words = block.words;
    switch (_row.role)
    {
    case tCounterInputRole::primary: words.primaryInput = input; break;
    case tCounterInputRole::second: words.secondInput = input; break;
    case tCounterInputRole::third: words.thirdInput = input; break;
    case tCounterInputRole::reset:
        words.resetInput = {input.terminalConfiguration, input.logicLevel, source, input.levels, input.inverted};
        // The record keeps the reset input's code, but the entry in uses needs a line number that
        // compares with those of the other inputs. "pfi3" has code 11 and gives 3 again, while
        // "ctr1terminalcount" gives -7, which is no line.
        input.pfiLine = source - lines;
    }
    // The entry points to this object, which therefore has to stay in place for as long as the
    // block is read.
    block.uses[static_cast<size_t>(_row.role)] = {this, input};
}

}
