/*
 * Picks a filter's cutoff for a wanted frequency, from a fixed list or from the sample rate over
 * each divisor. Both kinds go through hertzAt, so the search needs only the order of the list.
 */
#include "kvmiox/filterCutoffs.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/numbers.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

// The fixed frequencies begin with the highest, and the divisors with the smallest, so index 0 is always the highest
// cutoff.
tCutoff chooseCutoff(const nKVMRX100::tFilterCaps& filter, const tDoubleAttribute& wanted, double sampleRate,
                     const tCutoffRefusals& refusals, tStatus2& status)
{
    constexpr double slackHertz = 0.001;
    const bool isFixed = !filter.frequencies.empty();
    const size_t count = isFixed ? filter.frequencies.size() : filter.divisors.size();
    const auto hertzAt = [&](size_t index) {
        return isFixed ? filter.frequencies[index] : sampleRate / filter.divisors[index];
    };
    // An empty list has to end here, because the default below reads index 0.
    if (count == 0) report(status, statuses::internalFault, refusals.path, refusals.lineOfNoCutoffs);
    if (status.isError()) return {};
    if (!wanted.isSetByUser()) return {0, hertzAt(0)};

    // The search starts at the lowest cutoff and stops at the first that suffices. At a rate of
    // 1000 with divisors 2, 4 and 8, a wish for 200 fails at 125 and gets index 1 with 250.
    for (size_t index = count; index-- > 0;)
        if (tTolerantDouble{hertzAt(index), slackHertz} >= wanted.userDesiredValue)
            return {static_cast<uint8_t>(index), hertzAt(index)};

    tVector<double> offered;
    // Fixed frequencies are listed in their own order, but divisors from the last to the first, so
    // the example's cutoffs read 125, 250, 500.
    for (size_t index = 0; index < count; ++index) offered.append(hertzAt(isFixed ? index : count - 1 - index));
    checkAllocation(offered, status);
    report(status, statuses::valueOutOfRange, refusals.path, refusals.lineOfTooHigh)
        .attributeWithValue(attributes::sampleClockRate, sampleRate)
        .attribute(reportItem::entryHeader, wanted.getID())
        .item(reportItem::requestedValue, wanted.currentValue)
        .items(reportItem::allowedValues, offered);
    return {};
}

}
