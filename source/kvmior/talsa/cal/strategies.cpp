/*
 * Holds the pairs of a calibration by channel, and packs a single number as point data.
 * setChannelCount must come first, since values are only taken for channels that it has made.
 * Points are then appended, verifyComplete can check their number, and pairsOf gives out the
 * lists.
 */
#include "kvmior/talsa/cal/strategies.h"

namespace nKVMRX100
{

void setSingleValue(tPointData& data, double value, tStatus2& status)
{
    if (status.isError()) return;
    data.clear();
    data.append({value});
    checkAllocation(data, status);
}

double singleValueOf(const tPointData& data, tStatus2& status)
{
    if (data.empty() || data[0].empty()) report(status, statuses::internalFault);
    return status.isError() ? 0 : data[0][0];
}

void tCalibrationData::setChannelCount(uint32_t channels, uint32_t pointsPerChannel, tStatus2& status)
{
    if (status.isError()) return;
    _pointsPerChannel = pointsPerChannel;
    _channels.clear();
    _channels.resize(channels);
    checkAllocation(_channels, status);
}

void tCalibrationData::_append(uint32_t channel, tVector<double> tPairs::*list, double value, tStatus2& status)
{
    if (channel >= _channels.size()) report(status, statuses::calibrationChannelOutOfRange);
    // The status is tested first, so a channel that is out of range is never used as an index.
    if (!status.isError() && !(_channels[channel].*list).tryAppend(value)) report(status, statuses::outOfMemory);
}

void tCalibrationData::setMeasuredValue(uint32_t channel, double value, tStatus2& status)
{
    _append(channel, &tPairs::measured, value, status);
}

void tCalibrationData::setReferenceValue(uint32_t channel, double value, tStatus2& status)
{
    _append(channel, &tPairs::reference, value, status);
}

void tCalibrationData::setPoint(uint32_t channel, double measured, double reference, tStatus2& status)
{
    // If this fails, the status keeps the reference out too, and the lists stay equally long.
    setMeasuredValue(channel, measured, status);
    setReferenceValue(channel, reference, status);
}

void tCalibrationData::verifyComplete(tStatus2& status) const
{
    for (const tPairs& pairs : _channels)
    {
        const auto count = static_cast<uint32_t>(pairs.measured.size());
        if (count != pairs.reference.size()) report(status, statuses::calibrationCountsDiffer);
        // An untouched channel is fine. With 5 points expected, counts of 0 and 5 pass, and 3 is
        // reported.
        if (count != 0 && count != _pointsPerChannel)
            report(status, statuses::calibrationPointsMissing)
                .item(reportItem::pointCount, count)
                .item(reportItem::expectedPointCount, _pointsPerChannel);
    }
}

auto tCalibrationData::pairsOf(uint32_t channel) const -> const tPairs*
{
    // The pointer leads into _channels, so it is no longer valid after the next setChannelCount.
    return channel < _channels.size() && !_channels[channel].measured.empty() ? &_channels[channel] : nullptr;
}

}
