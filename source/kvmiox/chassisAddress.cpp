/*
 * Picks the loopback name or asks the retriever for the chassis's address, then returns it as a
 * quoted JSON string.
 */
#include "kvmiox/chassisAddress.h"

#include "kvcnru/tChassisIPAddressRetriever.h"
#include "kvkiwano/hosts.h"
#include "kvkiwano/jsonWriter.h"

namespace nKVMEX100
{

tNarrowString getPreferredChassisIPAddress(const nKVMRX100::tChassisCaps& caps, const tGUID& chassis,
                                           const tCaseInsensitiveWString& host, tStatus2& status)
{
    const tNarrowString address =
        caps.loopback ? tNarrowString(tNarrowView(loopbackHostName))
                      : nKVCNR100::tChassisIPAddressRetriever::getPreferredChassisIPAddress(host, chassis, 1, status);
    tNarrowString quoted;
    // An address that failed to allocate isn't quoted, so the result stays empty and the status
    // tells why.
    if (checkAllocation(address, status)) nKVKIWANO_1_0::jsonAppendQuoted(quoted, address);
    checkAllocation(quoted, status);
    return quoted;
}

}
