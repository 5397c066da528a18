// Makes the object through which the framework manages the firmware of a network chassis.
#pragma once

#include "kvaqxfu/networkDeviceInterfaces.h"

namespace nKVCNR100::tDeviceFirmwareManagerFactory
{

// Null after an error.
std::unique_ptr<nKVTDM100::iDeviceFirmwareManager2> create(const tGUID& chassis, tStatus2&);

}
