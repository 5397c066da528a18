// Which variant of its product a module is. The same electronics come with several connectors, and each of these has an
// ID in the EEPROM.
#pragma once

#include "kvdvcu/storeObjects.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100
{

// Answers the variant that is sold under the product ID. Without one it takes the default variant, and without that the
// last one that has no product ID. The answer may be null.
const nKVMRX100::tModuleVariant* findCapabilityRecord(const nKVMRX100::tKMODCartridgeCaps&, uint16_t productID);

// Answers the module ID, from the store's copy of the EEPROM. After an error it is 0xFFFF, and so it is for a simulated
// module, which has no EEPROM.
uint16_t readModuleID(const nKVDVC100::IcfsObjectEZPtr& module, tStatus2&);

// Finds the variant of a module in the store, by the module ID or, for a simulated one, by the product ID. The answer
// is null, without an error, for a product that isn't a module.
const nKVMRX100::tModuleVariant* getCapabilityRecord(const nKVDVC100::IcfsObjectEZPtr& module,
                                                     const nKVMRX100::tProductDescriptor*, tStatus2&);
// Answers the connector of that variant. Null without an error for a module whose connector isn't known.
const nKVMRX100::tConnectorCaps* getConnector(const nKVDVC100::IcfsObjectEZPtr& module,
                                              const nKVMRX100::tProductDescriptor&, tStatus2&);

}
