// The address of a network chassis, in the form in which a sync domain takes its members.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "kvobxu/tGUID.h"

namespace nKVMEX100
{

// As the host reaches it, in quotation marks. A chassis that is a computer itself is that host.
tNarrowString getPreferredChassisIPAddress(const nKVMRX100::tChassisCaps&, const tGUID& chassis,
                                           const tCaseInsensitiveWString& host, tStatus2&);

}
