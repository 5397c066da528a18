#include "kvmiox/initializerFor/sensorChannelTable.h"

#include "kvmiorlp/inputTypes.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiox/initializerFor/notation.h"
#include "kvmiox/initializerFor/sourceFile.h"

#include <algorithm>

namespace nKVMEX100
{
namespace
{

using namespace nKVMRX100;
using namespace sheets;

// A kind of input of the catalogue, with what the catalogue doesn't tell.
struct tInputKind
{
    const tChannelCaps& input;
    int32_t defaultUsageType = usageTypeAI::voltage;
    // This repeats the input's own source. Under its sanitizer g++ can't follow that pointer at compile time, since it
    // can't tell whether it is null.
    tCJCSource cjcSource = {};
};

constexpr tInputKind kinds[] = {
    {inputTypes::nonReferenced},
    {inputTypes::differentialOrReferenced},
    {inputTypes::differentialACOrDC},
    {inputTypes::differential},
    {inputTypes::thermocouple, usageTypeAI::voltage, inputTypes::commonCJC},
    {inputTypes::q158Universal},
    {inputTypes::q175Bridge, usageTypeAI::strainGage},
    {inputTypes::q177Bridge, usageTypeAI::strainGage},
    {inputTypes::alternatingCurrent, usageTypeAI::current},
    {inputTypes::q167Current, usageTypeAI::current},
    {inputTypes::internalDifferential},
    {inputTypes::power, usageTypeAI::power},
    {inputTypes::differentialResistance, 10301},
    {inputTypes::q159Universal0, usageTypeAI::voltage, inputTypes::cjc0},
    {inputTypes::q159Universal1, usageTypeAI::voltage, inputTypes::cjc1},
    {inputTypes::q159Universal2, usageTypeAI::voltage, inputTypes::cjc2},
    {inputTypes::q159Universal3, usageTypeAI::voltage, inputTypes::cjc3},
    {inputTypes::chassisSide},
    {inputTypes::singleEnded},
    {inputTypes::differentialOrSingleEnded},
    {inputTypes::soundAndVibration},
    {inputTypes::referenced},
    {inputTypes::coldJunction, usageTypeAI::voltage, inputTypes::commonCJC},
    {inputTypes::q150ColdJunction, usageTypeAI::voltage, inputTypes::coldJunctionSensor},
    {inputTypes::q151ColdJunction, usageTypeAI::voltage, inputTypes::coldJunctionSensor},
    {inputTypes::q153ColdJunction, usageTypeAI::voltage, inputTypes::coldJunctionSensor},
    {inputTypes::q159ColdJunction, usageTypeAI::voltage, inputTypes::coldJunctionSensor},
    {inputTypes::q144Current, usageTypeAI::current},
    {inputTypes::q147Current, usageTypeAI::current},
    {inputTypes::q187Current, usageTypeAI::current},
    {inputTypes::boardTemperature, usageTypeAI::voltage, inputTypes::boardSensor},
    {inputTypes::internalReferenced},
    {inputTypes::referencedResistance, 10301},
};

constexpr tLine usageTypes(const tUsageTypeList& positions, int32_t start)
{
    tAllowed allowed = oneOf();
    for (const uint8_t position : positions) allowed.add(measurementTypes[position].usageType);
    return i32(id::aiUsageType, start, allowed);
}

// The first allowed configuration becomes the default. Non-referenced goes last, wherever it stands in the list, so
// that it is the default only when there is no other.
constexpr tLine terminalConfigurations(const tTerminalConfigList& positions)
{
    tAllowed allowed = oneOf();
    for (const uint8_t position : positions)
        if (position != terminalPosition::nonReferenced) allowed.add(terminalConfigurationAt[position]);
    if (allowed.count < positions.size()) allowed.add(terminalConfiguration::nonReferencedSingleEnded);
    return i32(id::aiTerminalConfiguration, static_cast<int32_t>(allowed.values[0].number), allowed);
}

constexpr tLine couplingsOf(uint32_t couplingSet)
{
    tAllowed allowed = oneOf();
    if (couplingSet & couplings::ac) allowed.add(coupling::ac);
    if (couplingSet & couplings::dc) allowed.add(coupling::dc);
    if (couplingSet & couplings::ground) allowed.add(coupling::ground);
    return i32(id::aiCoupling, couplingSet & couplings::dc ? coupling::dc : coupling::ac, allowed);
}

// The sheet of one kind, which is calculated from the caps of the input.
constexpr auto linesOf(const tInputKind& kind, const char16_t* sensorClass)
{
    const auto& [cjcKind, cjcChannel] = kind.cjcSource;
    return tLines{
        usageTypes(*kind.input.usageTypeList, kind.defaultUsageType),
        terminalConfigurations(*kind.input.terminalConfigList),
        i32(id::cjcSensorType, cjcSensorType::none + static_cast<int32_t>(cjcKind), onlyDefault),
        text(id::sensorRangeInitializerClass, sensorClass, onlyDefault),
        couplingsOf(kind.input.couplingSet),
        i32(id::cjcCapability, *cjcChannel ? cjcCapability::hasCJCChannel : cjcCapability::noCJCChannel, onlyDefault),
        text(id::cjcChannelName, cjcChannel, onlyDefault),
        f64(6168, 1, anyFinite),
    };
}

// Attributes hold wide text, but the caps have the name of the class as narrow text.
template <size_t row>
constexpr auto wideSensorClass = [] {
    constexpr std::string_view name = kinds[row].input.sensorARIClassName;
    std::array<char16_t, name.size() + 1> wide = {};
    std::copy(name.begin(), name.end(), wide.begin());
    return wide;
}();

template <size_t row> constexpr auto linesOfRow = linesOf(kinds[row], wideSensorClass<row>.data());

// The channels of a chassis have no terminals. They only carry those of modules, and get no settings here.
template <size_t row> constexpr tSheet sheetOfRow()
{
    if constexpr ((*kinds[row].input.terminalConfigList)[0] == terminalPosition::none)
        return {};
    else
        return sheet<linesOfRow<row>>;
}

constexpr tSensorChannelRow rowOf(const tInputKind& kind, tSheet settings)
{
    const tChannelCaps& input = kind.input;
    return {input.terminalConfigList, input.usageTypeList,      kind.cjcSource,
            input.couplingSet,        input.sensorARIClassName, {settings}};
}

template <size_t... row> constexpr auto rowsOf(std::index_sequence<row...>)
{
    return std::array{rowOf(kinds[row], sheetOfRow<row>())...};
}

constexpr auto rows = rowsOf(std::make_index_sequence<std::size(kinds)>());

bool matches(const tSensorChannelRow& row, const tChannelCaps& channel)
{
    const tCJCSource cjcSource = channel.cjcSource ? *channel.cjcSource : tCJCSource();
    return row.terminalConfigList == channel.terminalConfigList && row.usageTypeList == channel.usageTypeList &&
           row.couplingSet == channel.couplingSet && row.cjcSource.kind == cjcSource.kind &&
           std::u16string_view(row.cjcSource.suffix) == cjcSource.suffix &&
           std::string_view(row.sensorARIClassName) == channel.sensorARIClassName;
}

}

std::span<const tSensorChannelRow> sensorChannelTable()
{
    return rows;
}

const tInstaller* findSensorChannelInstaller(const tChannelCaps& channel, tStatus2& status)
{
    if (status.isError()) return nullptr;
    for (const tSensorChannelRow& row : rows)
        if (matches(row, channel)) return &row.installer;
    report(status, statuses::productNotFound, initializerForSource, 3293);
    return nullptr;
}

}
