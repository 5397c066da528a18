#include "kvmiorlp/tModuleAICaps.h"

#include "kvdiagu/tReport.h"
#include "kvmiorlp/channelLists.h"

namespace nKVMRX100
{

bool testCapsMaskBit(const tResistanceCaps& caps, uint32_t wires, uint32_t usageType, tStatus2& status)
{
    if (status.isError()) return false;
    const bool measuresResistance = usageType == usagePosition::resistance || usageType == usagePosition::rtd;
    if (measuresResistance && wires <= 4) return caps.configurations.contains(static_cast<uint8_t>(wires));
    report(status, statuses::unknownValue);
    return false;
}

}
