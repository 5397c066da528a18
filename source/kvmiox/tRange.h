// A range of the product tables, as the experts calculate with it.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/f64k.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMEX100
{

struct tRange : tF64kRange
{
    // Both ends stay unset on an error.
    tRange(const nKVMRX100::tKFPXScaledRange* range, tStatus2& status)
    {
        if (!range) report(status, statuses::missingObject, "source\\kvmiox\\tRange", 158);
        if (!range || status.isError()) return;
        low = valueToDouble(range->low);
        high = valueToDouble(range->high);
    }
};

}
