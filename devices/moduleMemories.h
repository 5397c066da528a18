// What a module and its sensors remember, besides the EEPROM of `eepromImage.h`. The `.cpp` has the primitives through
// which the library reaches these memories.
#pragma once

#include "sim/tSimulation.h"

#include <array>

namespace nSimulation
{

// The memory chip in the sensor on one channel, with the sensor's electronic data sheet.
struct tTEDSChip
{
    tBytes memory = tBytes(256, 0xFF);
    std::array<uint8_t, 8> serialNumber{};
    std::array<uint8_t, 8> applicationRegister{};
    uint32_t statusWord = 0;
};

// The chips of a module's sensors, by channel. A channel without one answers `deviceNotFound`.
struct tSensorsWithTEDS : iState
{
    std::map<uint32_t, tTEDSChip> chips;
};

// What a module that powers something remembers: how often it was reset.
struct tPowerSupply : iState
{
    uint32_t resets = 0;
};

// The data memories of a chassis's slots, by slot position. They hold words of four bytes, as they were sent.
struct tDataMemories : iState
{
    std::map<uint32_t, tBytes> ofSlot;
};

}
