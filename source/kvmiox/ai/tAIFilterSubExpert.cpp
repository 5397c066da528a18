/*
 * Fits a channel's filter attributes to what the module offers, and collects the digital choice in
 * a settings block. coerceFilter first lets the delay follow the ADC timing mode, then searches
 * the module's table of digital filters for a response, an order and a cutoff. Errors gather in
 * the status that is passed along, so a block that comes back with an error isn't a finished
 * choice. initialize has to run first, since the other methods work through the pointers that it
 * keeps.
 */
#include "kvmiox/ai/tAIFilterSubExpert.h"

#include "kvmiorlp/timingModes.h"
#include "kvmiox/filterCutoffs.h"
#include "numbers/values.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tAIFilterSubExpert";

// Without an order, one of any order will do.
std::optional<uint8_t> firstRow(std::span<const tFilterCaps> rows, int32_t response, std::optional<uint32_t> order = {})
{
    // The lowest matching index wins. With rows of response and order (1, 2), (1, 4) and (2, 2),
    // response 1 alone gives index 0, and response 1 with order 4 gives index 1. A missing order
    // is replaced by the row's own, so that the comparison holds.
    for (uint8_t index = 0; index < rows.size(); ++index)
        if (rows[index].response == response && order.value_or(rows[index].order) == rows[index].order) return index;
    return std::nullopt;
}

}

void tAIFilterSubExpert::initialize(const tModuleAICaps& ai, tMIOAttributeMap& map, tStatus2& status)
{
    _ai = &ai;
    _map = &map;
    map.addAttributes(attributeList(), status);
}

tFilterSettingsBlock tAIFilterSubExpert::coerceFilter(double sampleRate, tStatus2& status)
{
    if (isSet(enable) && isSet(digitalEnable))
        report(status, statuses::valueOutOfRange, sourceFile, 118)
            .attributeWithValue(enable.getID(), enable.currentValue)
            .attributeWithValue(digitalEnable.getID(), digitalEnable.currentValue);

    tBlock block;
    if (followsTimingMode()) followTimingMode(status);
    // A module without digital filters leaves the cutoff attribute alone and gets the block as it
    // was created.
    if (!_ai->filters.empty()) cutoff.setValueIfChanged(coerceDigitalFilter(sampleRate, block, status), status);
    return block;
}

void tAIFilterSubExpert::followTimingMode(tStatus2& status)
{
    if (status.isError()) return;
    // A separate status lets a failed read be told as an internal fault of the driver, instead of
    // under its own code.
    tStatus2 reading;
    const auto mode = valueOfAttribute<int32_t>(*_map, attributes::adcTimingMode, reading);
    // The sample clock is verified before the filters, and has chosen a mode by now. So "automatic" would be a fault of
    // the driver.
    if (reading.isError() || mode == values::adcTimingMode::automatic)
        report(status, statuses::internalFault, sourceFile, 141);

    // The delay becomes 0 when the filter is switched off or the mode's entry has no rate. If no
    // entry is found, the delay stays as it is.
    if (const tTimingMode* entry =
            findCapsEntryByID(_ai->timingModes->entries, enumValueToCapsIndex(mode, status), status))
        delay.setValueIfChanged(enable.getValue(status) != 0 ? entry->rate.value_or(0) : 0, status);
}

double tAIFilterSubExpert::coerceDigitalFilter(double sampleRate, tBlock& block, tStatus2& status)
{
    if (block.rowIndex >= _ai->filters.size()) report(status, statuses::internalFault);
    if (status.isError()) return 0;
    block.enabled = digitalEnable.getValue(status) != 0;
    chooseRow(block, status);

    // The index is still in range after a failed search, because chooseRow then leaves it as it
    // was checked above.
    const tFilterCaps& row = _ai->filters[block.rowIndex];
    const tCutoff chosen = chooseCutoff(row, cutoff, sampleRate, {sourceFile, 477, 460}, status);
    if (status.isError()) return 0;
    block.cutoffIndex = chosen.index;

    // The lists may differ in length. One that doesn't reach the chosen cutoff leaves the block's
    // value for that kind unchanged.
    for (size_t kind = 0; kind < row.valuesAtCutoff.size(); ++kind)
        if (block.cutoffIndex < row.valuesAtCutoff[kind].size())
            block.valuesAtCutoff[kind] = row.valuesAtCutoff[kind][block.cutoffIndex];
    if (!block.enabled || row.valuesAtCutoff.back().empty()) block.valuesAtCutoff.back() = 0;
    return chosen.hertz;
}

void tAIFilterSubExpert::chooseRow(tBlock& block, tStatus2& status)
{
    const std::span<const tFilterCaps> rows = _ai->filters;
    const int32_t wanted = response.getValue(status);
    std::optional<uint8_t> index = response.isSetByUser() ? firstRow(rows, wanted) : block.rowIndex;
    if (!index)
        report(status, statuses::valueOutOfRange, sourceFile, 212).attribute(reportItem::attributeID, response.getID());

    // A set order starts a new search that replaces the row found so far. It has to match together
    // with the response, even if the user has set the order alone.
    if (order.isSetByUser()) index = firstRow(rows, wanted, order.getValue(status));
    if (!index)
    {
        // Only orders that exist for the wanted response are offered, since another response may
        // have others.
        tVector<uint32_t> orders;
        for (const tFilterCaps& row : rows)
            if (row.response == wanted) orders.append(row.order);
        checkAllocation(orders, status);
        report(status, statuses::valueOutOfRange, sourceFile, 250)
            .discreteRangeError(order.getID(), order.userDesiredValue, orders);
        return;
    }

    block.order = rows[*index].order;
    block.rowIndex = firstRow(rows, block.response).value_or(*index);
}

// The cutoff is compared as it was asked for. The current value won't do, since that of the channels before this one
// has been coerced already.
void tAIFilterSubExpert::verifyModuleFilter(bool isFirst, tBlock& common, tStatus2& status)
{
    if (status.isError() || _ai->filters.empty() || _ai->filterPerChannel) return;
    const tBlock own{.order = order.getValue(status),
                     .response = response.getValue(status),
                     .cutoff = cutoff.userDesiredValue,
                     .enabled = digitalEnable.getValue(status) != 0};
    // Just the first difference is reported, in the sequence below. The first channel fills
    // `common` and later ones leave it unchanged, so each is compared with the first.
    const auto differ = [&](uint32_t line) { return report(status, statuses::channelsDiffer, sourceFile, line); };
    if (isFirst)
        common = own;
    else if (own.enabled != common.enabled)
        differ(332).attributeWithValue(digitalEnable.getID(), digitalEnable.currentValue);
    else if (own.response != common.response)
        differ(339).attribute(reportItem::attributeID, response.getID());
    else if (own.order != common.order)
        differ(346).attributeWithValue(order.getID(), own.order);
    else if (own.cutoff != common.cutoff)
        differ(353).attributeWithValue(cutoff.getID(), own.cutoff);
}

}
