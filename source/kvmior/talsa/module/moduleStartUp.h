// Puts a module into the state in which tasks expect to find it. This happens when its driver starts, and after every
// reset. Each function makes a runtime or a task of its own, and leaves nothing but the state of the hardware.
#pragma once

#include "kvfwku/tDriverProxy.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// Brings every output to where it puts out nothing. Which code that is follows from the constants in the EEPROM's
// image. Delta-sigma outputs are left alone.
void zeroAnalogOutputs(const tGUID& module, tNarrowView host, const tProductDescriptor&, std::span<const uint8_t> image,
                       tStatus2&);
// This form reads the image itself.
void zeroAnalogOutputs(nKVRTL120::tDriverProxy& module, tStatus2&);

// Drives those lines of a digital module that can only be outputs, and no others.
void buildKMODCartridgeDIODirectionRuntimeSpecification(const tGUID& module, tNarrowView host, tStatus2&);

// For a module with a power supply.
void resetPowerDevice(const nKVRTL120::tDriverProxy& module, tStatus2&);

}
