// The address of a chassis, in the form in which the service that synchronises clocks takes the members of a sync
// domain: in quotation marks, as JSON.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "kvobxu/tGUID.h"

namespace nKVMEX100
{

// Answers the address at which the host reaches the chassis. A controller is itself the host that runs the task, so it
// gets the address of the local machine.
tNarrowString getPreferredChassisIPAddress(const nKVMRX100::tChassisCaps&, const tGUID& chassis,
                                           const tCaseInsensitiveWString& host, tStatus2&);

}
