#include "kvmiorlp/tKMODCartridgeCaps.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/codeOf.h"

#include <algorithm>

namespace nKVMRX100
{

const tConnectorCaps* tKMODCartridgeCaps::connectorOf(const tModuleVariant* variant) const
{
    if (!variant) return nullptr;
    if (variant->connector) return variant->connector;
    return connector ? &*connector : nullptr;
}

int32_t tKMODCartridgeCaps::lookupKindCode(int32_t kindEnumeration, tStatus2& status)
{
    constexpr std::pair<int32_t, int32_t> kindCodes[] = {{0, 2}, {1, 3}, {2, 8}, {3, 18}};
    const int32_t code = codeOf(kindCodes, kindEnumeration, -1);
    if (code == -1) report(status, statuses::unknownValue);
    return code;
}

const tModuleFirmware* tKMODCartridgeCaps::getFirmwareRecord(uint32_t engineScheme, bool timed, tStatus2& status) const
{
    if (engineScheme != chassisKind::chassis && engineScheme != chassisKind::controller)
        report(status, statuses::unknownValue);
    if (status.isError()) return nullptr;
    return findModuleFirmwareImage(firmware[(timed ? 0 : 2) + engineScheme - chassisKind::chassis], status);
}

const tConnectorTerminal* findSortedCapsEntry(std::span<const tConnectorTerminal> terminals, int32_t key)
{
    const auto found = std::ranges::lower_bound(terminals, key, {}, &tConnectorTerminal::key);
    return found != terminals.end() && found->key == key ? &*found : nullptr;
}

}
