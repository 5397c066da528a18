// What a module and its sensors remember, besides the EEPROM of eepromImage.h.
#pragma once

#include "sim/tSimulation.h"

#include <array>

namespace nSimulation
{

// The memory chip in the sensor on one channel.
struct tTEDSChip
{
    tBytes memory = tBytes(256, 0xFF);
    std::array<uint8_t, 8> serialNumber{};
    std::array<uint8_t, 8> applicationRegister{};
    uint32_t statusWord = 0;
};

// Of a module, by channel. A channel without a chip is deviceNotFound.
struct tSensorsWithTEDS : iState
{
    std::map<uint32_t, tTEDSChip> chips;
};

// Of a module that has one.
struct tPowerSupply : iState
{
    uint32_t resets = 0;
};

// Of a chassis, by slot position: words of four bytes, as they were sent.
struct tDataMemories : iState
{
    std::map<uint32_t, tBytes> ofSlot;
};

}
