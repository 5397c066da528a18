#include "kvmiop/tKFPXQ159Enums.h"

#include "kvdiagu/tReport.h"
#include "kvmiorlp/bridgeCodes.h"

#include <optional>

namespace nKVMRX100::tKFPXQ159Enums
{
namespace
{

using rangeUnit::amperes, rangeUnit::ohms, rangeUnit::volts, rangeUnit::voltsPerVolt;

// The modes in which the module measures each quantity.
constexpr uint32_t current[] = {0};
constexpr uint32_t resistance[] = {2};
constexpr uint32_t bridge[] = {3, 10, 14, 16, 17, 18};
constexpr uint32_t resistanceThermometer[] = {5};
constexpr uint32_t thermocouple[] = {7};
constexpr uint32_t voltage[] = {8};

constexpr std::nullopt_t any = std::nullopt;

// A range with the settings for which it is wired. Where one is `any`, it doesn't matter.
struct tWiring
{
    std::span<const uint32_t> modes;
    tKFPXScaledRange range;
    std::optional<uint32_t> wires;
    std::optional<uint32_t> bridgeCode;
    int32_t index;
};

constexpr tWiring wirings[] = {
    {voltage, plusMinus(60, volts), any, any, 0},
    {voltage, plusMinus(15, volts), any, any, 1},
    {voltage, plusMinus(4, volts), any, any, 2},
    {voltage, plusMinus(1, volts), any, any, 3},
    {voltage, plusMinus(0.125, volts), any, any, 4},
    {current, plusMinus(0.025, amperes), any, any, 5},
    {resistance, scaledRange(0, 10500, ohms), 4, any, 6},
    {resistance, scaledRange(0, 1050, ohms), 4, any, 7},
    {resistance, scaledRange(0, 10500, ohms), 2, any, 8},
    {resistance, scaledRange(0, 1050, ohms), 2, any, 9},
    {thermocouple, plusMinus(0.125, volts), any, any, 10},
    {resistanceThermometer, scaledRange(0, 5050, ohms), 4, any, 11},
    {resistanceThermometer, scaledRange(0, 505, ohms), 4, any, 12},
    {resistanceThermometer, scaledRange(0, 5050, ohms), 3, any, 13},
    {resistanceThermometer, scaledRange(0, 505, ohms), 3, any, 14},
    {bridge, scaledRange(0, 390, ohms), any, bridgeCode::quarter, 15},
    {bridge, scaledRange(0, 150, ohms), any, bridgeCode::quarter, 16},
    {bridge, plusMinus(0.5, voltsPerVolt), any, bridgeCode::half, 17},
    {bridge, plusMinus(0.0625, voltsPerVolt), any, bridgeCode::full, 19},
    {bridge, plusMinus(0.0078125, voltsPerVolt), any, bridgeCode::full, 20},
};

}

int32_t getRangeIndex(uint32_t bridgeCode, const tKFPXScaledRange* range, uint32_t wires, uint32_t mode,
                      tStatus2& status)
{
    if (status.isError()) return -1;
    for (const tWiring& wiring : wirings)
    {
        const bool applies = std::ranges::count(wiring.modes, mode) != 0 && wiring.wires.value_or(wires) == wires &&
                             wiring.bridgeCode.value_or(bridgeCode) == bridgeCode;
        if (applies && range && tKFPXScaledRange::isEqual(*range, wiring.range, status)) return wiring.index;
    }
    report(status, statuses::internalFault);
    return -1;
}

}
