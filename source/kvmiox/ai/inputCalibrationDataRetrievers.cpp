/*
 * Turns calibration constants into the two coefficients of a line, the negative offset first and
 * then the gain. Both entry points check the product's capabilities, build the limits of a range
 * and get the constants for it from the same lookup. They differ in where the range comes from and
 * in how the offset is expressed.
 */
#include "kvmiox/ai/inputCalibrationDataRetrievers.h"

#include "kvaqxfu/iChannelExpert.h"
#include "kvdiagu/tReport.h"
#include "kvmiorlp/inputConstants.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

#include <cmath>

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

const tRegistration<tBaseKFPX_AICalibrationDataRetriever> input{"nKVMEX100::tBaseKFPX_AICalibrationDataRetriever"};
const tRegistration<tKFPX_PCalCalibrationDataRetriever> selfCalibrating{
    "nKVMEX100::tKFPX_PCalCalibrationDataRetriever"};

}

double tBaseKFPX_AICalibrationDataRetriever::_weightOfOneCode(const tLimits& range) const
{
    // With a resolution of 16 and a range from -10 to 10, one code weighs 20 / 65536, or 20 /
    // 65534 on a simulated device.
    const double codes = std::exp2(_product->aiCaps.module->resolution);
    return (range.high - range.low) / (_isSimulated ? codes - 2 : codes);
}

auto tBaseKFPX_AICalibrationDataRetriever::_inputConstants(const tLimits& range, std::optional<size_t> channel,
                                                           tStatus2& status) const -> tConstants
{
    const tModuleAICaps& ai = *_product->aiCaps.module;
    // This precedes the search for the range, so a simulated device needs no matching calibration
    // entry.
    if (_isSimulated || (!channel && !sharesInputConstants(ai))) return {.gain = _weightOfOneCode(range)};

    const auto& ranges = *_product->calibrationCaps->ranges;
    const std::optional<size_t> index = ranges.indexOfRange(range.low, range.high);
    if (!index)
    {
        report(status, statuses::internalFault);
        return {};
    }
    const auto& scaling = ranges.scalings[*index];
    // A missing channel number gets this far only if all channels share their constants, so entry
    // 0 serves for it.
    return _constants(inputConstantsEntry(ai, *index, channel.value_or(0)), scaling.gainExponent,
                      scaling.offsetExponent, status);
}

void tBaseKFPX_AICalibrationDataRetriever::getScalingCoefficients(tVector<double>& out,
                                                                  nKVEXL200::iChannelExpert& channel, tStatus2& status)
{
    if (!_product || !_product->aiCaps.module) report(status, statuses::internalFault);
    if (status.isError()) return;
    const tLimits range{valueOfAttribute<double>(channel, attributes::aiRangeLow, status),
                        valueOfAttribute<double>(channel, attributes::aiRangeHigh, status)};
    const tConstants constants =
        _inputConstants(range, _channelNumberOf(channel, _product->channelCaps->analogInput, status), status);
    // The line is gain * code - offset, so its constant term is the negated offset. Subtracting
    // from 0 keeps an offset of 0 from becoming -0.0.
    _appendLine(out, 0 - constants.offset, constants.gain, status);
}

void tKFPX_PCalCalibrationDataRetriever::retrieve(tVector<double>& out, const tKFPXScaledRange* range,
                                                  tStatus2& status) const
{
    if (!range || !_product || !_product->aiCaps.module) report(status, statuses::internalFault);
    if (status.isError()) return;
    const tLimits limits{valueToDouble(range->low), valueToDouble(range->high)};
    const tConstants constants = _inputConstants(limits, {}, status);
    // Dividing by the real gain turns the offset into codes, and the ideal weight turns these back
    // into a signal. With offset 1.1, gain 0.55 and weight 0.5, that is 2 codes, so -1.0 is
    // appended.
    _appendLine(out, 0 - constants.offset * _weightOfOneCode(limits) / constants.gain, constants.gain, status);
}

}
