// Calibration data is kept under the index of a module's input channel, which isn't always the hardware's number.
#pragma once

#include "kvaqxfu/tCalibrationContext.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// The name is a full one, such as "Mod1/ai3". If the context has a terminal configuration, that decides the numbering.
uint32_t getChannelIndexFromName(tWideView physicalChannel, const nKVCLB110::tCalibrationContext&,
                                 const tProductDescriptor*, tStatus2&);

}
