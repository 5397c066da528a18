#include "kvmiox/ctr/tCIFilterSubExpert.h"

#include "kvdiagu/tReport.h"
#include "numbers/values.h"

using nKVMRX100::tFilterCaps;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ctr\\tCIFilterSubExpert";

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

    const uint8_t index = selectFrequency(*caps, sampleRate, status);
    _width = index < caps->widths.size() ? caps->widths[index] : 0;
    return {.cutoffIndex = index, .order = caps->order, .enabled = enabled};
}

// The frequencies descend, so the last that isn't below the user's is the nearest.
uint8_t tCIFilterSubExpert::selectFrequency(const tFilterCaps& caps, double sampleRate, tStatus2& status)
{
    constexpr double slackHertz = 0.001;
    tVector<double> offered;
    offered.assign(caps.frequencies);
    if (caps.frequencies.empty())
        for (const double divisor : caps.divisors) offered.append(sampleRate / divisor);
    if (checkAllocation(offered, status) && offered.empty()) report(status, statuses::internalFault, sourceFile, 391);
    if (status.isError()) return 0;

    size_t count = _frequency.isSetByUser() ? offered.size() : 1;
    while (_frequency.isSetByUser() && count > 0 && !(offered[count - 1] > _frequency.userDesiredValue - slackHertz))
        --count;
    if (count == 0 && caps.frequencies.empty()) std::ranges::reverse(offered);
    if (count == 0)
        report(status, statuses::valueOutOfRange, sourceFile, 374)
            .attributeWithValue(attributes::sampleClockRate, sampleRate)
            .attribute(reportItem::entryHeader, _frequency.getID())
            .item(reportItem::requestedValue, _frequency.currentValue)
            .items(reportItem::allowedValues, std::span<const double>(offered));
    if (status.isError()) return 0;
    _frequency.setValueIfChanged(offered[count - 1], status);
    return static_cast<uint8_t>(count - 1);
}

}
