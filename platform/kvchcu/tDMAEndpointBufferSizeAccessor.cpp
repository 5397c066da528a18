/*
 * Reads a chassis's buffer sizes out of the device store of a host. The lookup runs a callback on
 * the stored device, and the result is copied into the library's own vector afterwards.
 */
#include "kvchcu/tDMAEndpointBufferSizeAccessor.h"

#include "kvdiagu/tReport.h"
#include "kvdvcu/tStore.h"
#include "numbers/others.h"

namespace nKVCHC100::tDMAEndpointBufferSizeAccessor
{

tVector<uint32_t> getDMAEndpointBufferSizes(const tGUID& chassis, const tCaseInsensitiveWString& host, tStatus2& status)
{
    if (!checkAllocation(host, status)) return {};
    const auto store = nKVDVC100::tStore::open({host.data(), host.size()});
    if (!store) report(status, statuses::deviceNotFound);
    if (status.isError()) return {};

    std::vector<uint32_t> known;
    const auto read = [&](const nSimulation::tDevice& device) {
        known = device.dmaBufferSizes;
        return 0;
    };
    report(status, store->lookUpIn(chassis, statuses::deviceNotFound, "getEndpointBufferSizes", 0, read));

    tVector<uint32_t> sizes;
    // append gives no sign of a failed allocation here, so the list is checked once as a whole
    // before it is handed out.
    for (const uint32_t size : known) sizes.append(size);
    return checkAllocation(sizes, status) ? std::move(sizes) : tVector<uint32_t>();
}

}
