/*
 * Turns the stored calibration bytes of an output module into lines from value to code, and into
 * zero codes. Both public methods first get the module's capabilities from outputCaps and stop
 * when it answers null. A simulated module has no stored constants, so its line is computed from
 * its range and its zero codes are 0.
 */
#include "kvmiox/tBaseKFPX_AO_DSACalibrationDataRetriever.h"

#include "kvdiagu/tReport.h"
#include "kvmiorlp/inputConstants.h"
#include "kvmiorlp/moduleCaps.h"

#include <cmath>

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

const tRegistration<tBaseKFPX_AO_DSACalibrationDataRetriever> registration{
    "nKVMEX100::tBaseKFPX_AO_DSACalibrationDataRetriever"};

constexpr size_t zeroCodeBytes = 3;

}

const tModuleAOCaps* tBaseKFPX_AO_DSACalibrationDataRetriever::outputCaps(tStatus2& status) const
{
    if (!_product || !_product->aoCaps.module || !_product->calibrationCaps->outputFormat)
        report(status, statuses::internalFault);
    // An error from before the call also gives null, so callers need to test only the pointer.
    return status.isError() ? nullptr : _product->aoCaps.module;
}

void tBaseKFPX_AO_DSACalibrationDataRetriever::getScalingCoefficients(tVector<double>& out,
                                                                      nKVEXL200::iChannelExpert& channel,
                                                                      tStatus2& status)
{
    const tModuleAOCaps* ao = outputCaps(status);
    if (!ao) return;
    const std::optional<size_t> number = _channelNumberOf(channel, _product->channelCaps->analogOutput, status);
    if (!number) report(status, statuses::internalFault);
    if (status.isError()) return;

    const tOutputConstantsFormat& format = *_product->calibrationCaps->outputFormat;
    // A simulated gain is the output range divided by the number of codes: -10 to 10 at 16 bits
    // gives 20 / 65536, about 0.000305 per code.
    const tConstants constants =
        _isSimulated ? tConstants{.gain = (ao->outputLimits.high - ao->outputLimits.low) / std::exp2(ao->resolution)}
                     : _constants(*number, format.gainExponent, format.offsetExponent, status);
    // Solves value = gain * code + offset for the code. With gain 0.5 and offset 1 it appends -2
    // and 2, so the value 3 gives the code 4. Subtracting from 0 keeps an offset of 0 from
    // becoming a negative zero.
    if (!status.isError()) _appendLine(out, 0 - constants.offset / constants.gain, 1 / constants.gain, status);
}

void tBaseKFPX_AO_DSACalibrationDataRetriever::readZeroCodes(tVector<int32_t>& out, tStatus2& status) const
{
    const tModuleAOCaps* ao = outputCaps(status);
    if (!ao) return;
    // The zero codes start behind the gain and offset entries of all channels.
    const size_t first = size_t{ao->channelCount} * constantsEntryBytes;
    if (!_isSimulated && _calibrationData.size() < first + ao->channelCount * zeroCodeBytes)
        return _reportUnreadable(status);

    out.clear();
    out.resize(ao->channelCount);
    if (!checkAllocation(out, status) || _isSimulated) return;
    for (size_t channel = 0; channel < out.size(); ++channel)
    {
        // A zero code is a signed number of 24 bits, whose highest byte comes first.
        const uint8_t* bytes = &_calibrationData[first + channel * zeroCodeBytes];
        // Only the highest byte carries the sign: FF FF FE gives -65536 + 65280 + 254 = -2.
        out[channel] = static_cast<int8_t>(bytes[0]) * 0x10000 + bytes[1] * 0x100 + bytes[2];
    }
}

}
