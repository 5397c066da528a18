// Turns the raw word of a chassis's or module's temperature sensor into degrees Celsius.
#pragma once

#include "numbers/others.h"

#include <cstdint>

namespace nKVMRX100
{

// Both known kinds of sensor send sixteenths of a degree, in 12 bits of two's complement. A reading of any other kind
// passes as it is.
constexpr double convertTemperatureSensorReading(uint32_t sensorKind, uint16_t raw)
{
    if (sensorKind != temperatureSensor::twelveBit && sensorKind != temperatureSensor::wholeAndFraction) return raw;
    return ((raw & 0x07FF) - (raw & 0x0800)) / 16.0;
}

}
