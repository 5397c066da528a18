#include "kvaqxfu/tTaskStreams.h"

#include "kvaqxfu/inputExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvaqxfu/streams.h"
#include "kvaqxfu/tItemList.h"
#include "kvaqxfu/tTaskRecords.h"
#include "kvaqxfu/tTerminal.h"
#include "numbers/attributes.h"

#include <cmath>
#include <optional>

using namespace nKVEXS200;
using namespace nKVSCL100;

namespace nKVEXL200
{
namespace
{

// A timeout is rounded up, so that a short one isn't none.
uint32_t toMilliseconds(double timeoutSeconds, tStatus2& status)
{
    if (timeoutSeconds == -1) return waitForever;
    const double milliseconds = std::ceil(timeoutSeconds * 1000);
    if (timeoutSeconds >= 0 && milliseconds < waitForever) return static_cast<uint32_t>(milliseconds);
    report(status, statuses::invalidTimeout).item(reportItem::timeout, timeoutSeconds);
    return 0;
}

// The stream of a primitive, which its supervisor has. A supervisor without one gives noReaderOrWriter.
template <class Supervisor, class Getter>
auto* streamOf(tTaskRecords& task, uint32_t id, Getter getStream, tStatus2& status)
{
    task.checkDevices(status);
    Supervisor* supervisor = castTo<Supervisor>(task.getSupervisor(id, status));
    auto* stream = supervisor ? (supervisor->*getStream)(status) : nullptr;
    if (!stream) report(status, statuses::noReaderOrWriter);
    return stream;
}

iInputStream* inputOf(tTaskRecords& task, uint32_t id, tStatus2& status)
{
    return streamOf<iInputStreamPrimitiveSupervisor>(task, id, &iInputStreamPrimitiveSupervisor::getInputStream,
                                                     status);
}

// The last step of the calibration: with auto-zero a subtraction, else the polynomial.
bool isMeasured(const iInputExpression* step)
{
    return dynamic_cast<const tInputSubtractExpression*>(step) ||
           dynamic_cast<const tInputPolynomialScaleExpression*>(step);
}

// The scaler for the wanted form. It begins at a later or earlier step of the expression, on the way from the value to
// the raw sample.
auto scalerOf(const iInputExpression* step, tSampleForm form, const iScalerContext& context, tStatus2& status)
{
    if (form == tSampleForm::values) return step->createScaler(context, status);
    for (; step->towardsSample(); step = step->towardsSample())
        if (form == tSampleForm::measured && isMeasured(step)) return step->createScaler(context, status);

    const auto* power = dynamic_cast<const tInputPowerScaleExpression*>(step);
    if (form == tSampleForm::measured || (form != tSampleForm::codes && !power)) report(status, statuses::notSupported);
    if (power && form == tSampleForm::currents) return power->createCurrentScaler(context, status);
    return power ? power->createCodeScaler(form == tSampleForm::currentCodes, context, status)
                 : step->createScaler(context, status);
}

// Codes go straight to the last step, which writes the raw sample.
auto scalerOf(const iOutputExpression* step, tSampleForm form, const iScalerContext& context, tStatus2& status)
{
    if (form != tSampleForm::values && form != tSampleForm::codes) report(status, statuses::notSupported);
    while (form == tSampleForm::codes && step->towardsSample()) step = step->towardsSample();
    return step->createScaler(context, status);
}

// Some counters show that a value is invalid by putting a mask in its place.
const iInputExpression& maskedIfOffered(iInputProviderExpert& provider, const iInputExpression& expression,
                                        bool& changed, tStatus2& status)
{
    auto* masking = castTo<iInputProviderExpert2>(&provider);
    const iInputExpression* masked = masking ? masking->getMaskedInputExpression(changed, expression, status) : nullptr;
    return masked ? *masked : expression;
}

// The values lie scan by scan, so those of one channel are as far apart as there are channels.
void takeOffSensorOffsets(tTaskStreams::tChannels channels, std::span<double> values, tStatus2& status)
{
    for (size_t i = 0; i < channels.size(); ++i)
    {
        // Spares most reads the look-up.
        if (channels[i]->leadOffset.currentValue == 0 && channels[i]->initialBridgeVoltage.currentValue == 0) continue;
        if (const tAttribute<double>* offset = channels[i]->sensorOffset(status))
            for (size_t at = i; at < values.size(); at += channels.size()) values[at] -= offset->currentValue;
    }
}

void checkAllScansMoved(uint32_t moved, uint32_t wanted, double timeoutSeconds, tStatus2& status)
{
    if (moved < wanted)
        report(status, statuses::sampleMissing)
            .item(reportItem::requestedValue, wanted)
            .item(reportItem::sampleCount, moved)
            .item(reportItem::timeout, timeoutSeconds);
}

}

void tTaskStreams::findTerminals(const tExpertTree& experts, tStatus2& status)
{
    forgetScalers();
    _streams.clear();
    _joinedWidth = 0;
    tItemList<const tTerminal*> terminals;
    experts.forEachRoot<iTerminalProviderExpert>(status, [&](iTerminalProviderExpert& chassis) {
        bool handled = false;
        chassis.addTerminals(terminals, handled, status);
    });
    for (const tTerminal* terminal : terminals.items)
    {
        _streams.append({terminal->primitiveID, terminal->rawDataWidth, _joinedWidth, terminal->isInput(),
                         terminal->isOutput(), terminal->flavor == tStreamFlavor::bufferInput});
        _joinedWidth += terminal->rawDataWidth;
    }
    checkAllocation(_streams, status);

    _isLossIntended = true;
    for (const tExpertTree::tNode& node : experts.nodes())
        if (node.isRoot() && node.channels != 0)
            if (const iAttribute* mode = node.expert->queryDeviceAttributePtr(attributes::overwriteMode, status))
                _isLossIntended = _isLossIntended && mode->isSetByUser();
}

void tTaskStreams::startOver()
{
    forgetScalers();
    for (tStream& stream : _streams) stream.nextScan = 0;
    _isLossTold = false;
}

void tTaskStreams::forgetScalers()
{
    _inputScalers.clear();
    _outputScalers.clear();
}

tSampleForm tTaskStreams::exchangeForm(tSampleForm form)
{
    if (form != _form) forgetScalers();
    return std::exchange(_form, form);
}

size_t tTaskStreams::locate(uint32_t streamID, size_t offset, size_t bytes, tStatus2& status) const
{
    // An expert that has only one stream needn't name it.
    const bool isTheOnlyOne = streamID == nKVRTL100::noRuntimePrimitiveID && _streams.size() == 1;
    const tStream* stream = isTheOnlyOne ? _streams.begin() : std::ranges::find(_streams, streamID, &tStream::id);
    if (stream == _streams.end() || offset > stream->width || bytes > stream->width - offset)
        report(status, statuses::internalFault);
    return status.isError() ? 0 : stream->offset + offset;
}

uint32_t tTaskStreams::makeRoomForScans(size_t values, size_t channels, tStatus2& status)
{
    if (_streams.empty()) report(status, statuses::noReaderOrWriter);
    if (status.isError()) return 0;
    const size_t scans = values / channels;
    if (values % channels != 0) report(status, statuses::sampleMissing).item(reportItem::channelCount, channels);
    if (scans > UINT32_MAX) report(status, statuses::numberTooLarge);
    if (status.isError()) return 0;
    _raw.clear();
    _joined.clear();
    if (!_raw.resize(scans * _joinedWidth) || !_joined.resize(_joinedWidth)) report(status, statuses::outOfMemory);
    return static_cast<uint32_t>(scans);
}

// A setting that is changed while the task runs may bring a new expression.
template <class Provider, class Scaler, class Getter>
void tTaskStreams::refreshScalers(tVector<std::unique_ptr<Scaler>>& scalers, tChannels channels, Getter getExpression,
                                  tStatus2& status)
{
    if (!status.isError() && !scalers.resize(channels.size())) report(status, statuses::outOfMemory);
    for (size_t i = 0; i < channels.size() && !status.isError(); ++i)
    {
        auto* provider = castTo<Provider>(
            channels[i]->expert->queryChannelExpertInterfaceChainToParent(staticGetClass<Provider>(), status));
        bool changed = !scalers[i];
        const auto* expression = provider ? (provider->*getExpression)(changed, status) : nullptr;
        if (!expression) report(status, statuses::noReaderOrWriter);
        if constexpr (std::is_same_v<Provider, iInputProviderExpert>)
            if (expression) expression = &maskedIfOffered(*provider, *expression, changed, status);
        if (changed) scalers[i] = status.isError() ? nullptr : scalerOf(expression, _form, *this, status);
        addChannelNameToStatusDescription(channels[i]->name, status);
    }
}

uint64_t tTaskStreams::furthestLost(nKVSCL100::iBufferedInputStream& source) const
{
    uint64_t furthest = 0;
    for (const tStream& each : _streams)
    {
        if (each.firstScan <= std::max(each.nextScan, furthest)) continue;
        // A source that hasn't come that far answers an earlier scan. One that may not lose any refuses only where it
        // ends up, for it may have to skip more.
        const uint64_t first = withDroppedStatus([&](tStatus2& own) { return source.beginRead(each.firstScan, own); });
        if (first >= each.firstScan) furthest = each.firstScan;
    }
    return furthest;
}

// What one stream has lost the others skip, or the parts of a joined scan would belong to different times. A slower
// chassis that hasn't come that far keeps its scans, and nothing is reported: a read takes as many scans of each, so a
// faster one always loses some.
void tTaskStreams::beginRead(tTaskRecords& task, tStatus2& status)
{
    for (tStream& stream : _streams) stream.firstScan = stream.nextScan;
    uint64_t lost = 0;
    int32_t overflowError = 0;
    for (std::optional<uint64_t> agreed; agreed != lost && !status.isError();)
    {
        agreed = std::exchange(lost, 0);
        for (tStream& stream : _streams)
        {
            auto* source = stream.isBuffered ? castTo<iBufferedInputStream>(inputOf(task, stream.id, status)) : nullptr;
            if (!source) continue;
            stream.firstScan = source->beginRead(std::max(furthestLost(*source), stream.nextScan), status);
            if (stream.firstScan > stream.nextScan) lost += stream.firstScan - stream.nextScan;
            overflowError = source->overflowError();
        }
    }
    if (status.isError()) return;
    const auto keepsAll = [](const tStream& each) { return each.isBuffered && each.firstScan <= each.nextScan; };
    const bool haveAllLost = lost != 0 && std::ranges::none_of(_streams, keepsAll);
    for (tStream& stream : _streams) stream.nextScan = stream.firstScan;
    // Scans go on getting lost until the user reads again, so a second refusal would tell nothing new.
    _isLossTold = haveAllLost && !_isLossIntended && !_isLossTold;
    if (_isLossTold) report(status, overflowError);
}

// First all streams are read, each into its own part of _raw. Then each scan is put together from its parts, and every
// channel takes its sample from that.
size_t tTaskStreams::read(tTaskRecords& task, tChannels channels, std::span<double> values, double timeoutSeconds,
                          tStatus2& status)
{
    const uint32_t timeout = toMilliseconds(timeoutSeconds, status);
    // Only a compile changes these, and their experts go on calling them new until the next.
    if (_inputScalers.empty() || !_inputScalers.back())
        refreshScalers<iInputProviderExpert>(_inputScalers, channels, &iInputProviderExpert::getInputExpression,
                                             status);
    const uint32_t wanted = makeRoomForScans(values.size(), channels.size(), status);
    beginRead(task, status);
    if (status.isError()) return 0;

    uint32_t scans = wanted;
    for (const tStream& stream : _streams)
    {
        if (stream.isOutput) continue;
        iInputStream* source = inputOf(task, stream.id, status);
        if (status.isError()) return 0;
        const std::span bytes(_raw.data() + stream.offset * wanted, stream.width * scans);
        scans = std::min(scans, source->read(scans, timeout, bytes, nullptr, status));
    }
    if (status.isError()) return 0;
    for (tStream& stream : _streams) stream.nextScan += scans;

    double* value = values.data();
    for (size_t scan = 0; scan < scans; ++scan)
    {
        for (const tStream& stream : _streams)
            std::copy_n(_raw.data() + stream.offset * wanted + stream.width * scan, stream.width,
                        _joined.data() + stream.offset);
        for (const auto& scaler : _inputScalers) *value++ = scaler->scale(_joined.data());
    }
    if (_form == tSampleForm::values) takeOffSensorOffsets(channels, values.first(scans * channels.size()), status);
    checkAllScansMoved(scans, wanted, timeoutSeconds, status);
    return scans;
}

// Each scan is put together first, and then taken apart by streams.
size_t tTaskStreams::write(tTaskRecords& task, tChannels channels, std::span<const double> values,
                           double timeoutSeconds, tStatus2& status)
{
    const uint32_t timeout = toMilliseconds(timeoutSeconds, status);
    refreshScalers<iOutputProviderExpert>(_outputScalers, channels, &iOutputProviderExpert::getOutputExpression,
                                          status);
    const uint32_t wanted = makeRoomForScans(values.size(), channels.size(), status);

    // All values are scaled first, so that nothing goes out of a write that has a wrong one.
    const double* value = values.data();
    for (size_t scan = 0; scan < wanted && !status.isError(); ++scan)
    {
        std::ranges::fill(_joined, uint8_t{0});
        for (size_t i = 0; i < channels.size() && !status.isError(); ++i)
        {
            _outputScalers[i]->scale(*value++, _joined.data(), status);
            if (status.isError()) addChannelNameToStatusDescription(channels[i]->name, status);
        }
        for (const tStream& stream : _streams)
            std::copy_n(_joined.data() + stream.offset, stream.width,
                        _raw.data() + stream.offset * wanted + stream.width * scan);
    }

    uint32_t scans = wanted;
    for (const tStream& stream : _streams)
    {
        if (stream.isInput) continue;
        iOutputStream* sink = streamOf<iOutputStreamPrimitiveSupervisor>(
            task, stream.id, &iOutputStreamPrimitiveSupervisor::getOutputStream, status);
        if (status.isError()) return 0;
        const std::span bytes(_raw.data() + stream.offset * wanted, stream.width * scans);
        scans = std::min(scans, sink->write(scans, timeout, bytes, status));
    }
    if (status.isError()) return 0;
    checkAllScansMoved(scans, wanted, timeoutSeconds, status);
    return scans;
}

}
