// A range of the product tables, converted to doubles for the experts. The tables hold its ends as whole numbers with a
// power of ten and a unit.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/f64k.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMEX100
{

struct tRange : tF64kRange
{
    // After an error both ends stay unset.
    tRange(const nKVMRX100::tKFPXScaledRange* range, tStatus2& status)
    {
        if (!range) report(status, statuses::missingObject, "source\\kvmiox\\tRange", 158);
        if (!range || status.isError()) return;
        low = valueToDouble(range->low);
        high = valueToDouble(range->high);
    }
};

}
