/*
 * Reduces a point's samples to numbers and files them by channel in the calibration data. Plain
 * inputs give a mean, and sinusoids an amplitude, an RMS value and an offset; both find their
 * channels through the names that the supplier keeps from its last task. Supplies and outputs need
 * two steps for a pair: the output step only leaves its code in the processor, and the measurement
 * step after it stores the pair. The same processor must therefore see both steps, in that order.
 */
#include "kvmior/talsa/cal/postProcessors.h"

#include "kvaqxfu/channelNames.h"
#include "kvclbgu/doubleMean.h"
#include "kvkiwano/numbers.h"
#include "kvmior/talsa/cal/channelIndex.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "signal-analysis/singleTone.h"
#include "signal-analysis/windows.h"

#include <numbers>

using nKVCLBG100::doubleMean;

namespace nKVMRX100
{
namespace
{

namespace id = attributes;
namespace steps = values::calibrationStepKind;

// Calls reduce with the channel index and the samples of each channel, and stops at the first
// error. The supplier's last task must be the one that the data came from, because names and lists
// are matched by position alone.
template <class Reduce>
void forEachChannel(const tAIDataSupplier& supplier, const tProductDescriptor& product,
                    const tCalibrationContext& context, const tPointData& data, tStatus2& status, Reduce reduce)
{
    const auto names = supplier.channelNames();
    if (data.size() < names.size()) report(status, statuses::internalFault);
    // The index comes from the channel's name and not from i, so a task that reads only some
    // channels still files each under its own index.
    for (size_t i = 0; i < names.size() && !status.isError(); ++i)
        reduce(getChannelIndexFromName(names[i], context, &product, status), data[i]);
}

void reportAnalysis(int32_t result, tStatus2& status)
{
    if (result == 0) return;
    report(status, result == statuses::analysisOptionNotAllowed ? statuses::unknownValue
                   : result == statuses::analysisOutOfMemory    ? statuses::outOfMemory
                                                                : statuses::internalFault);
}

int32_t countOf(const tVector<double>& samples, tStatus2& status)
{
    // The analysis functions take a signed 32-bit count. The cast below would be wrong for a
    // larger one, so callers must look at the status before they use it.
    if (samples.size() > INT32_MAX) report(status, statuses::internalFault);
    return static_cast<int32_t>(samples.size());
}

double amplitudeOf(const tVector<double>& samples, double rate, tStatus2& status)
{
    // The rate is inverted below to give the time between samples, so 1000 samples per second
    // become 0.001 seconds. Zero and NaN would give no usable interval.
    if (rate == 0 || std::isnan(rate)) report(status, statuses::internalFault);
    const int32_t count = countOf(samples, status);
    nSignalAnalysis::tSingleTone tone;
    if (!status.isError())
        reportAnalysis(extractSingleTone(samples.data(), count, 1 / rate, nullptr, toneOutput::none, tone), status);
    return tone.amplitude;
}

// The window keeps a part of a cycle at the block's ends out of the mean.
double offsetOf(tVector<double> samples, tStatus2& status)
{
    const int32_t count = countOf(samples, status);
    nSignalAnalysis::WindowGains gains;
    // The window is applied in place, which is why the samples come as a copy. That copy may have
    // failed to get its memory, so it is checked first.
    if (checkAllocation(samples, status))
        reportAnalysis(applyWindow(samples.data(), count, windowType::blackmanHarris7, 0, gains), status);
    return doubleMean(samples, status);
}

}

void tAIAveragingPostProcessor::process(const tCalibrationContext& context, const tPointData& data, tStatus2& status)
{
    // A point without a reference is no error here, so the failure to read one goes into a status
    // that is dropped.
    const double reference =
        withDroppedStatus([&](tStatus2& own) { return context.getValue<double>(id::calibrationReferenceValue, own); });
    forEachChannel(_supplier, _product, context, data, status, [&](uint32_t channel, const tVector<double>& samples) {
        _data.setPoint(channel, doubleMean(samples, status), reference, status);
    });
}

void tAISinusoidPostProcessor::process(const tCalibrationContext& context, const tPointData& data, tStatus2& status)
{
    forEachChannel(_supplier, _product, context, data, status, [&](uint32_t channel, const tVector<double>& samples) {
        // The tone is analysed once for both results, and not at all if only the offset is wanted.
        if (_stores.amplitude || _stores.rms)
        {
            const double amplitude =
                amplitudeOf(samples, context.getValue<double>(id::sampleClockRate, status), status);
            // Only the measured list grows here. Until the references are added elsewhere,
            // verifyComplete reports that the counts differ.
            if (_stores.amplitude) _stores.amplitude->setMeasuredValue(channel, amplitude, status);
            // An amplitude of 10 gives an RMS value of about 7.071. Unlike in the averaging, the
            // reference is read with the caller's status.
            if (_stores.rms)
                _stores.rms->setPoint(channel, amplitude / std::numbers::sqrt2,
                                      context.getValue<double>(id::calibrationReferenceValue, status), status);
        }
        if (_stores.offset) _stores.offset->setPoint(channel, offsetOf(samples, status), 0, status);
    });
}

void tAIPwrPostProcessor::process(const tCalibrationContext& context, const tPointData& data, tStatus2& status)
{
    const auto step = context.getValue<int32_t>(id::calibrationStepKind, status);
    if (step != steps::outputStep && step != steps::measurementStep) report(status, statuses::unknownValue);
    // This also proves that data[0] exists and isn't empty, which the mean at the end relies on.
    const double first = singleValueOf(data, status);
    if (status.isError()) return;

    if (step == steps::outputStep)
    {
        const auto kind = context.getValue<int32_t>(id::powerChannelKind, status);
        const bool isVoltage = powerChannelKind::isVoltage(kind);
        const tSetpointScale& scale = isVoltage ? _caps.scales.voltage : _caps.scales.current;
        // With a divisor of 0.5 and an offset of 10, a value of 20 becomes code 50.
        if (isVoltage || kind == powerChannelKind::current)
            _code = nKVMEX100::clampedCast<uint32_t>(first / scale.divisor + scale.offset);
        return;
    }
    const auto reference = context.getValue<double>(id::calibrationReferenceValue, status);
    // The meter's value goes in as the measured one, and the code or the module's reading as its
    // reference.
    _setpoints.setPoint(0, reference, _code, status);
    _readings.setPoint(0, reference, doubleMean(data[0], status), status);
}

void tAOPostProcessor::process(const tCalibrationContext& context, const tPointData& data, tStatus2& status)
{
    const auto step = context.getValue<int32_t>(id::calibrationStepKind, status);
    const double value = singleValueOf(data, status);
    if (status.isError()) return;
    if (step == steps::outputStep)
    {
        // The code stays until the next output step, so each measurement step up to then is paired
        // with it.
        _code = value;
        return;
    }

    tCaseInsensitiveWString device, name;
    nKVTAI100::parseNameToComponentsW(context.getValue<tCaseInsensitiveWString>(id::physicalChannelName, status),
                                      device, name, status);
    // The lookup takes the name without its device. A product without channel caps ends in the
    // same internal fault as an unknown channel.
    const tChannelCaps* channel =
        _product.channelCaps ? findAOChannelCaps(*_product.channelCaps, name, status) : nullptr;
    if (!channel) report(status, statuses::internalFault);
    if (status.isError()) return;
    _data.setPoint(static_cast<uint32_t>(channel->index), value, _code, status);
}

}
