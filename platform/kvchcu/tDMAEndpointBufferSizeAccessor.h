// The sizes of a chassis's endpoint buffers, for those who have no driver client to ask.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

namespace nKVCHC100::tDMAEndpointBufferSizeAccessor
{

// The sizes in bytes. The empty host is this computer.
tVector<uint32_t> getDMAEndpointBufferSizes(const tGUID& chassis, const tCaseInsensitiveWString& host, tStatus2&);

}
