#include "kvkiwano/f64k.h"

#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

double f64k::getValue(tStatus2& status) const
{
    if (!_value) report(status, statuses::optionalValueUnset, "f64k", 54);
    return status.isError() ? 0.0 : *_value;
}

double f64kDifference(const tF64kRange& range, tStatus2& status)
{
    if (status.isError()) return 0.0;
    // Each end has a status of its own, so that a known one still counts after the other has failed.
    double low = 0.0, high = 0.0;
    withOwnStatus(status, [&](tStatus2& own) { high = range.high.getValue(own); });
    withOwnStatus(status, [&](tStatus2& own) { low = range.low.getValue(own); });
    return high - low;
}

bool f64kGreaterThan(const tF64kRange& range, tStatus2& status)
{
    return f64kDifference(range, status) < 0.0;
}

double interpolate(double value, const tF64kRange& from, const tF64kRange& to, tStatus2& status)
{
    const double fromLow = from.low.getValue(status), fromHigh = from.high.getValue(status);
    const double toLow = to.low.getValue(status), toHigh = to.high.getValue(status);
    if (status.isError()) return 0.0;
    return (toHigh - toLow) * (value - fromLow) / (fromHigh - fromLow) + toLow;
}

}
