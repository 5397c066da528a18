// Which variant of its product a module is: the same electronics come with several connectors.
#pragma once

#include "kvdvcu/storeObjects.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

// The variant that is sold under the ID, else the default one, else the last that is sold under none. May be null.
const nKVMRX100::tModuleVariant* findCapabilityRecord(const nKVMRX100::tKMODCartridgeCaps&, uint16_t productID);

// The module ID in the store's copy of the EEPROM. 0xFFFF after an error, and for a module that says it is simulated.
uint16_t readCapabilityBlob(const nKVDVC100::IcfsObjectEZPtr& module, tStatus2&);

// Null, without an error, for a product that isn't a module.
const nKVMRX100::tModuleVariant* getCapabilityRecord(const nKVDVC100::IcfsObjectEZPtr& module,
                                                     const nKVMRX100::tProductDescriptor*, tStatus2&);

}
