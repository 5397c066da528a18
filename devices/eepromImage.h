// The EEPROM of a module as it leaves the factory: its identity, and calibration constants for a perfect converter.
// Written here with code of its own, so that the library's reader is checked against something else than itself.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "sim/tDevice.h"

namespace nSimulation
{

// What is in the module itself. The configuration store has a copy of its own.
struct tEEPROM : iState
{
    tBytes bytes;
};

tBytes newEEPROMImage(const nKVMRX100::tProductDescriptor&, uint32_t moduleID);

// Of a module's calibration data, in both of its blocks: for tests of what a reader makes of other constants.
tBytes newCalibrationData(const nKVMRX100::tProductDescriptor&);
tBytes newEEPROMImage(const nKVMRX100::tProductDescriptor&, uint32_t moduleID, const tBytes& calibrationData);

}
