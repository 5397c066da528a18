// The EEPROM of a module as it leaves the factory: its identity, and the calibration constants of a perfect converter.
// It is written here with code of its own, so that the library's reader is checked against something else than itself.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "sim/tDevice.h"

namespace nSimulation
{

// What is in the module itself. The configuration store has a copy of its own, which can differ.
struct tEEPROM : iState
{
    tBytes bytes;
};

// Makes the whole image of a new module.
tBytes newEEPROMImage(const nKVMRX100::tProductDescriptor&, uint32_t moduleID);

// Makes only the calibration constants. Tests alter these, to see what a reader makes of other constants.
tBytes newCalibrationData(const nKVMRX100::tProductDescriptor&);
// Makes an image with the given constants in both of its calibration blocks.
tBytes newEEPROMImage(const nKVMRX100::tProductDescriptor&, uint32_t moduleID, const tBytes& calibrationData);

}
