// The address under which a host reaches one of its network chassis.
#pragma once

#include "kvdiagu/tReport.h"
#include "os/tBasicString.h"

namespace nKVCNR100::tChassisIPAddressRetriever
{

// The address in dotted form. The empty host is this computer. A simulated chassis has one address, whatever adapter is
// asked for.
tNarrowString getPreferredChassisIPAddress(const tCaseInsensitiveWString& host, const tGUID& chassis, uint32_t adapter,
                                           tStatus2&);
// The address as this computer uses it, as the bytes of a socket address: all zero after an error. With an option other
// than 0 the chassis has to answer there.
std::array<uint8_t, 128> getPreferredSocketAddress(const tGUID& chassis, uint32_t adapter, uint32_t option, tStatus2&);
// Looks for the chassis anew.
void refreshConnectionInfo(const tGUID& chassis, tStatus2&);

}
