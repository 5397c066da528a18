/*
 * Sums up a channel's delay from the table entry that fits its range, with addends for its
 * measurement and setting where the entry lists them.
 */
#include "kvmiorlp/tDiscreteSampleRateCaps.h"

#include "kvdiagu/tReport.h"

#include <algorithm>

namespace nKVMRXLP100
{

using nKVMRX100::tKFPXScaledRange;

double tDiscreteSampleRateCaps::getRate(const tDiscreteSampleRateCaps* caps, const tKFPXScaledRange* range,
                                        int32_t measurement, uint32_t setting, bool isFiltered, tStatus2& status)
{
    if (status.isError()) return 0;
    const auto entries = caps ? caps->entries : std::span<const tEntry>();
    // The first fit wins and an entry without a range fits everything, so entries for particular
    // ranges must stand before it.
    const auto entry = std::ranges::find_if(entries, [&](const tEntry& candidate) {
        return !candidate.range || (range && tKFPXScaledRange::isEqual(*candidate.range, *range, status));
    });
    if (entry == entries.end()) report(status, statuses::missingObject);
    // Has to precede any use of `entry`, which is the end of the list when nothing fits.
    if (status.isError()) return 0;

    double sum = entry->base;
    const auto ofMeasurement = std::ranges::find(entry->measurements, measurement, &tMeasurementAddend::measurement);
    if (ofMeasurement != entry->measurements.end()) sum += ofMeasurement->addend;
    const auto ofSetting = std::ranges::find(entry->settings, setting, &tSettingAddends::setting);
    if (ofSetting == entry->settings.end()) return sum;
    return sum + ofSetting->always + (isFiltered ? ofSetting->withFilter : 0);
}

}
