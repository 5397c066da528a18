// What the numbers in a channel's lists of usage types and terminal configurations stand for. They are positions in the
// two tables of this file, so the order of these tables is fixed.
#pragma once

#include "numbers/values.h"

namespace nKVMRX100
{

// What a channel does: its type, such as analog input, and its usage type, such as voltage.
struct tMeasurementType
{
    int32_t channelType;
    int32_t usageType;
};

namespace measurementOf
{
using namespace values;
constexpr tMeasurementType input(int32_t usage)
{
    return {channelType::analogInput, usage};
}
constexpr tMeasurementType output(int32_t usage)
{
    return {channelType::analogOutput, usage};
}
constexpr tMeasurementType count(int32_t usage)
{
    return {channelType::counterInput, usage};
}
constexpr tMeasurementType pulse(int32_t usage)
{
    return {channelType::counterOutput, usage};
}

// clang-format off
inline constexpr tMeasurementType all[] = {
    input(usageTypeAI::current), input(10351), input(usageTypeAI::resistance), input(usageTypeAI::strainGage),
    input(usageTypeAI::coldJunction), input(10301), input(10302), input(usageTypeAI::thermocouple),
    input(usageTypeAI::voltage), input(10350), input(10323), input(10354), input(10356), input(14835), input(15899),
    input(15895), input(15902), input(15905), input(15908), input(15966),
    output(usageTypeAO::current), output(usageTypeAO::voltage),
    count(usageTypeCI::countEdges), count(usageTypeCI::dutyCycle), count(usageTypeCI::frequency),
    count(usageTypeCI::period), count(usageTypeCI::pulseWidth), count(usageTypeCI::semiPeriod),
    count(usageTypeCI::twoEdgeSeparation), count(usageTypeCI::pulseFrequency), count(usageTypeCI::pulseTime),
    count(usageTypeCI::pulseTicks), count(usageTypeCI::angularPosition), count(usageTypeCI::linearPosition),
    count(usageTypeCI::angularVelocity), count(usageTypeCI::linearVelocity),
    pulse(10062), pulse(10063), pulse(10064), pulse(counterOutputUsageType::pulseFrequency),
    pulse(counterOutputUsageType::pulseTicks), pulse(counterOutputUsageType::pulseTime),
    {channelType::digitalInput, digitalUsageType::digitalInput},
    {channelType::digitalOutput, digitalUsageType::digitalOutput},
    input(usageTypeAI::power)};
// clang-format on
}

inline constexpr const auto& measurementTypes = measurementOf::all;

// Answers the end of the table for a pair that it lacks.
constexpr uint32_t measurementPositionOf(int32_t channelType, int32_t usageType)
{
    uint32_t position = 0;
    for (const auto& [rowChannelType, rowUsageType] : measurementTypes)
    {
        if (rowChannelType == channelType && rowUsageType == usageType) break;
        ++position;
    }
    return position;
}

inline constexpr int32_t terminalConfigurationAt[] = {
    values::terminalConfiguration::differential, values::terminalConfiguration::differential2,
    values::terminalConfiguration::referencedSingleEnded, values::terminalConfiguration::nonReferencedSingleEnded};

}
