// The address under which a host reaches one of its network chassis.
#pragma once

#include "kvdiagu/tReport.h"
#include "os/tBasicString.h"

namespace nKVCNR100::tChassisIPAddressRetriever
{

// In dotted form; the empty host is this computer. A simulated chassis has one address, whatever adapter is asked for.
tNarrowString getPreferredChassisIPAddress(const tCaseInsensitiveWString& host, const tGUID& chassis, uint32_t adapter,
                                           tStatus2&);

}
