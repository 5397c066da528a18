// The commonest control operations to a device's driver. After an error the answers are 0, false or null.
#pragma once

#include "kvfwku/tDriverProxy.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "numbers/controls.h"

namespace nKVMRX100
{

// Sends an operation without arguments that answers nothing.
void tellDevice(nKVRTL120::tDriverProxy&, uint32_t code, tStatus2&);
// Sends an operation without arguments that answers a 32-bit number.
uint32_t askDevice(nKVRTL120::tDriverProxy&, uint32_t code, tStatus2&);

bool askIsSimulated(nKVRTL120::tDriverProxy&, tStatus2&);
// The driver knows the product number, and the catalogue the rest.
const tProductDescriptor* askProduct(nKVRTL120::tDriverProxy&, tStatus2&);
// Whether the chassis leaves the detection of its modules to a thread of the kernel component.
bool askUsesDetectionThread(nKVRTL120::tDriverProxy& chassis, tStatus2&);

}
