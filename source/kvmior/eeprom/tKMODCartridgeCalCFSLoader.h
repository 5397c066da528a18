// Tasks take a module's calibration constants from the configuration store, which has a copy of its EEPROM. This brings
// the copy up to date: when the module's driver starts, and after a calibration.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

namespace nKVMRX100
{
class tMIOEEPROMRuntimeManager;
}

namespace nKVMRX100::tKMODCartridgeCalCFSLoader
{

// Reads the open EEPROM into `image`, and from there into the store. A damaged image doesn't replace a sound one. Where
// only a checksum of its calibration area is wrong, that is a warning.
void load(const tGUID& module, tNarrowView host, tMIOEEPROMRuntimeManager&, const tProductDescriptor&,
          tVector<uint8_t>& image, tStatus2&);

}
