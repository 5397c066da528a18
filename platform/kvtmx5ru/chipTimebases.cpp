#include "kvtmx5ru/chipTimebases.h"

#include <algorithm>

namespace nKVTMX5X100
{

// The names of the chip's own timebases, and their rates in hertz.
static constexpr std::pair<tWideView, double> chipTimebases[] = {
    {u"80MHzTimebase", 80e6}, {u"20MHzTimebase", 20e6}, {u"100kHzTimebase", 100e3}};

double settleTimebaseRate(const nKVEXL200::tAttribute<tCaseInsensitiveWString>& source,
                          nKVEXL200::tAttribute<double>& rate, tStatus2& status)
{
    const tCaseInsensitiveWString& name = source.currentValue;
    const auto* own = std::ranges::find_if(chipTimebases, [&](const auto& each) { return name.endsWith(each.first); });
    const bool isOwn = own != std::end(chipTimebases);
    if (isOwn ? rate.isSetByUser() && rate.userDesiredValue != own->second
              : !rate.isSetByUser() || !(rate.userDesiredValue > 0))
        report(status, statuses::timebaseMismatch)
            .conflictingAttribute(source.getID(), name)
            .conflictingAttribute(rate.getID(), rate.userDesiredValue);
    rate.setValueIfChanged(isOwn ? own->second : rate.userDesiredValue, status);
    return status.isError() ? 1 : rate.currentValue;
}

}
