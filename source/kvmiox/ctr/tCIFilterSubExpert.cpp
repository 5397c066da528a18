/*
 * Checks the user's low-pass settings against what the module and the measurement allow, and turns
 * them into the filter block for the counter's record. One call of compile does all of this: it
 * reports each refusal to the status and goes on, then writes the chosen cutoff back to the
 * frequency attribute. It also stores the filter's width, so width has to be asked for after it.
 */
#include "kvmiox/ctr/tCIFilterSubExpert.h"

#include "kvdiagu/tReport.h"
#include "kvmiox/filterCutoffs.h"
#include "numbers/values.h"

using nKVMRX100::tFilterCaps;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ctr\\tCIFilterSubExpert";

// The filter smooths what is measured over time, and has nothing to do with counts, positions and widths.
bool canBeFiltered(int32_t usage)
{
    using namespace values::usageTypeCI;
    return usage == frequency || usage == period || usage == angularVelocity || usage == linearVelocity;
}

}

nKVMRX100::tFilterSettingsBlock tCIFilterSubExpert::compile(const tFilterCaps* caps, double sampleRate, int32_t usage,
                                                            tStatus2& status)
{
    if (!caps) return {.enabled = true};
    const bool enabled = _enable.getValue(status) != 0;
    // Only what the user has set counts, and only while the filter is on. Switching the filter off
    // for a position measurement therefore passes.
    const auto refuseIfUnfiltered = [&](const iAttribute& attribute, uint32_t line) {
        if (attribute.isSetByUser() && enabled && !canBeFiltered(usage))
            report(status, statuses::attributeNotSupported, sourceFile, line)
                .attribute(reportItem::attributeID, attribute.getID());
    };
    refuseIfUnfiltered(_enable, 109);
    refuseIfUnfiltered(_response, 129);
    if (_response.isSetByUser() && _response.getValue(status) != caps->response)
        report(status, statuses::valueOutOfRange, sourceFile, 150)
            .attribute(reportItem::attributeID, _response.getID());
    refuseIfUnfiltered(_order, 168);
    if (_order.isSetByUser() && _order.getValue(status) != caps->order)
        report(status, statuses::valueOutOfRange, sourceFile, 202)
            .discreteRangeError(_order.getID(), _order.userDesiredValue, std::span(&caps->order, 1));
    refuseIfUnfiltered(_frequency, 297);

    const auto [index, hertz] = chooseCutoff(*caps, _frequency, sampleRate, {sourceFile, 391, 374}, status);
    _frequency.setValueIfChanged(hertz, status);
    // An index past the end of the widths gives 0 rather than a read beyond the list.
    _width = index < caps->widths.size() ? caps->widths[index] : 0;
    return {.cutoffIndex = index, .order = caps->order, .enabled = enabled};
}

}
