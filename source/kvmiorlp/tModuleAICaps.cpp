#include "kvmiorlp/tModuleAICaps.h"

#include "kvmiorlp/channelLists.h"
#include "numbers/statuses.h"

namespace nKVMRX100
{

bool testCapsMaskBit(const tResistanceCaps& caps, uint32_t wires, uint32_t usageType, int32_t& status)
{
    if (status < 0) return false;
    const bool measuresResistance = usageType == usagePosition::resistance || usageType == usagePosition::rtd;
    if (measuresResistance && wires <= 4) return caps.configurations.contains(static_cast<uint8_t>(wires));
    status = statuses::unknownValue;
    return false;
}

}
