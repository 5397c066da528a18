#include "kvmiorlp/timingModes.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/codeOf.h"
#include "kvkiwano/numbers.h"
#include "numbers/values.h"

#include <functional>

namespace nKVMRX100
{
namespace
{

namespace adc = values::adcTimingMode;

constexpr std::pair<int32_t, int32_t> capsIndices[] = {
    {adc::automatic, 1},   {adc::timingMode2, 2}, {adc::timingMode3, 3}, {adc::timingMode4, 4},
    {adc::timingMode5, 5}, {adc::custom, 6},      {adc::custom, 7}};

// Tells whether the count, rounded up to a multiple of the mode's divisor, stays within the limit.
bool fits(const tTimingMode& entry, uint32_t limit, uint64_t count)
{
    return entry.divisor != 0 && (count + entry.divisor - 1) / entry.divisor * entry.divisor <= limit;
}

// Answers the entry that no other is better than, among those that qualify.
const tTimingMode* findBest(std::span<const tTimingMode> entries, auto qualifies, auto isBetter, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const tTimingMode* best = nullptr;
    for (const tTimingMode& entry : entries)
        if (qualifies(entry) && (!best || isBetter(entry.divisor, best->divisor))) best = &entry;
    if (!best) report(status, statuses::capabilityEntryNotFound);
    return best;
}

const tTimingMode* findFirst(std::span<const tTimingMode> entries, auto qualifies, tStatus2& status)
{
    return findBest(
        entries, qualifies, [](uint32_t, uint32_t) { return false; }, status);
}

// 0 stands for a value that the table lacks.
int32_t refuseZero(int32_t mapped, tStatus2& status)
{
    if (status.isError()) return 0;
    if (mapped == 0) report(status, statuses::valueNotInTable);
    return mapped;
}

}

const tTimingMode* findCapsEntryByID(std::span<const tTimingMode> entries, int32_t mode, tStatus2& status)
{
    return findFirst(
        entries, [&](const tTimingMode& entry) { return entry.mode == mode; }, status);
}

const tTimingMode* findEntryWithSmallestDivisor(std::span<const tTimingMode> entries, tStatus2& status)
{
    return findBest(
        entries, [](const tTimingMode&) { return true; }, std::less(), status);
}

const tTimingMode* findEntryForDivisor(std::span<const tTimingMode> entries, uint32_t limit, uint32_t count,
                                       tStatus2& status)
{
    return findBest(
        entries, [&](const tTimingMode& entry) { return fits(entry, limit, count); }, std::greater(), status);
}

const tTimingMode* findEntryForRateAndDivisor(std::span<const tTimingMode> entries, uint32_t limit, uint32_t count,
                                              double rate, tStatus2& status)
{
    const auto endsSearch = [&](const tTimingMode& entry) {
        return !entry.rate || (nKVMEX100::tTolerantDouble{*entry.rate} >= rate && fits(entry, limit, count));
    };
    const tTimingMode* found = findFirst(entries, endsSearch, status);
    return found && found->rate ? found : nullptr;
}

int32_t enumValueToCapsIndex(int32_t value, tStatus2& status)
{
    return refuseZero(value == adc::custom ? 0 : codeOf(capsIndices, value, 0), status);
}

int32_t capsIndexToEnumValue(int32_t index, tStatus2& status)
{
    return refuseZero(valueOfCode(capsIndices, index, 0), status);
}

}
