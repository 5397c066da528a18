// The module Q159 measures almost anything, and each measurement and range is wired in a way of its own.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100::tKFPXQ159Enums
{

// The position of a range in the module's wiring table. The mode is the position of the channel's usage type. The
// bridge code counts only for bridges, the wires only for resistances. What the module can't measure is an error, and
// gives -1.
int32_t getRangeIndex(uint32_t bridgeCode, const tKFPXScaledRange*, uint32_t wires, uint32_t mode, tStatus2&);

}
