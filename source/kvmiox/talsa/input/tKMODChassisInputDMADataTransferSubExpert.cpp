/*
 * Sets up a DMA stream for buffered input and ties it to the records of the shared
 * tInputSubsystem. Attributes of the device and timing experts, together with the subsystem's
 * parameters, become settings of _dma, and the resulting IDs go back into the subsystem.
 * streamsOverLink decides in initialize, tellWaiting and compile alike which of two paths is
 * taken, so its answer must stay the same throughout. initialize has to succeed before compile,
 * addTerminals or addControlOperations, as these use _dma directly. release undoes the work of
 * compile but keeps the experts.
 */
#include "kvmiox/talsa/input/tKMODChassisInputDMADataTransferSubExpert.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/dmaStreams.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/input/inputSubsystem.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{
namespace
{

using enum nKVUKPDX100::tDMASetting;

// Replaces the request count in the parameters when the length of the stream is open; otherwise
// the count given there stays.
constexpr uint32_t requestsOfOpenUsbStream = 16;

}

tKMODChassisInputDMADataTransferSubExpert::tKMODChassisInputDMADataTransferSubExpert(tInputSubsystem& subsystem)
    : _subsystem(subsystem)
{}

// Defaulted here because the header only declares tDMAExpert, and the unique_ptr needs the
// complete type to delete it.
tKMODChassisInputDMADataTransferSubExpert::~tKMODChassisInputDMADataTransferSubExpert() = default;

void tKMODChassisInputDMADataTransferSubExpert::initialize(tStatus2& status)
{
    if (status.isError()) return;
    const tExpertContext& context = _subsystem.context;
    _dma = tDMAExpert::createInputExpert(*context.task, context.chassis, status);
    // Without a DMA expert nothing else is set up, and release tests for the same null pointer.
    if (!_dma) return;

    if (!streamsOverLink(context))
    {
        tellChipEngine(*_dma, context, chipTransferKind::hostMemory, _subsystem.record.getSettingsID(), status);
        initializeChipAdaptor(_chipAdaptor, context, status);
    }
    _merger.initialize(context, true, status);
    // The merger is used on both paths, so its ID is entered here once and release leaves it in
    // place.
    _subsystem.data.streamFPGAID = _merger.getSettingsID();
}

void tKMODChassisInputDMADataTransferSubExpert::compile(tStatus2& status)
{
    if (status.isError()) return;
    tellWaiting(status);
    // Comes before either path, because both pass parameters.scanBytes on to the DMA expert.
    _subsystem.padScanToWords(status);
    if (streamsOverLink(_subsystem.context))
        compileOverLink(status);
    else
        compileOnTimingChip(status);
    // The stream is described to the subsystem, and the merger configured, only after the chosen
    // path has succeeded.
    if (status.isError()) return;

    _subsystem.parameters.dataID = _dma->getStreamID();
    _subsystem.describeStreams(tInputSubsystem::tStreamUse::dma, status);
    _merger.configure(_subsystem.device.getSlotMask(status), streamWordBytes, _subsystem.parameters.bytesBySegment,
                      status);
}

// The two paths take the wait time in different units: 0.25 seconds goes over the link as 250
// milliseconds, but to the timing chip as 0.25.
void tKMODChassisInputDMADataTransferSubExpert::tellWaiting(tStatus2& status)
{
    const auto mode = valueOfAttribute<int32_t>(_subsystem.device, attributes::inputWaitMode, status);
    const auto seconds = valueOfAttribute<double>(_subsystem.device, attributes::inputWaitTime, status);
    if (streamsOverLink(_subsystem.context))
        tellWaitMode(*_dma, mode, wholeMilliseconds(seconds), status);
    else
        _dma->set({{waitMode, mode}, {sleepSeconds, seconds}}, status);
}

void tKMODChassisInputDMADataTransferSubExpert::compileOverLink(tStatus2& status)
{
    const tExpertContext& context = _subsystem.context;
    const tInputTransferParameters& given = _subsystem.parameters;
    const auto bufferSize = valueOfAttribute<uint64_t>(_subsystem.device, attributes::inputBufferSize, status);
    // A retriggerable task counts as endless here even when each trigger takes a fixed number of
    // samples, since the stream must go on after the first of them. The timing chip is told of the
    // two properties separately.
    const bool isEndless = given.isRetriggerable || _subsystem.timing.isEndless(status);

    _dma->set({{channelCount, 1}, {scanBytes, given.scanBytes}, {endless, isEndless}}, status);
    // The rate may be unknown, and then the setting is left alone rather than read from an unset
    // value.
    if (given.rate.isSet()) _dma->set({{sampleRate, given.rate.getValue(status)}}, status);
    _dma->set({{pretriggerSamples, given.pretriggerSamples},
               {samplesPerChannel, given.samplesPerChannel},
               {transferCondition, values::inputDataTransferCondition::standard},
               {requestSize, given.usbRequestSize},
               {referenceTrigger, given.referenceTriggerWord}},
              status);
    if (context.product->busCaps->kind == busKind::usb) tellUsbRequestCount(status);

    tellBlockSize(*_dma, attributes::inputBlockSize, _subsystem.timing.getInputBlockSize(status), bufferSize, status);
    // The buffer size is a 64-bit attribute, but the link takes a 32-bit count. The timing chip
    // gets all 64 bits.
    _dma->set({{bufferScans, countIn32Bits(bufferSize, status)}}, status);
    const auto onOverflow = valueOfAttribute<int32_t>(_subsystem.device, attributes::overwriteMode, status);
    // The link only wants to know whether old data may be overwritten, while the timing chip takes
    // the value of the attribute itself.
    _dma->set({{overwrites, onOverflow == values::overwriteMode::overwrite}, {bufferKind, 3}}, status);
    tellBursts(*_dma, status);
    _dma->set({{sampleBytes, given.widestSampleBytes}}, status);
    tellLinkVariant(*_dma, context, status);
    tellPacketLayout(*_dma, given.widestSampleBytes, given.scanBytes, status);
    if (context.product->busCaps->kind == busKind::network)
        tellNetworkAddress(*_dma, context, transferClasses::networkInput, status);
    // The error code for an overflow is chosen in advance: a retriggerable task reports
    // timerOverflow, any other inputOverflow.
    _dma->set({{overflowError, given.isRetriggerable ? statuses::timerOverflow : statuses::inputOverflow}}, status);
    tellTimestampQuery(status);
    _dma->compile(status);
    // The buffer and channel IDs are read after a successful compile, so a failure leaves the
    // subsystem's entries as they were.
    if (status.isError()) return;

    _subsystem.data.dmaBufferID = _dma->getBufferID();
    _subsystem.data.dmaChannelID = _dma->getChannelID();
    _subsystem.data.endpoint.assign(context.chassis, nKVMRX100::resourceNames::tandemEndpointManager, 0, status);
    // The width is given in bits: a chassis with samples of 2 bytes gets 16.
    _subsystem.endpoint = {.isUsed = 1, .widthBits = context.product->aiCaps.chassis->sampleBytes * 8};
}

// The host can't know how many scans will come before a reference trigger, or for a start trigger that fires again. So
// it keeps many USB requests pending.
void tKMODChassisInputDMADataTransferSubExpert::tellUsbRequestCount(tStatus2& status)
{
    tInputTransferParameters& given = _subsystem.parameters;
    // With 100 pretrigger samples the length is open, so 16 requests are told and also kept in
    // usbPretriggerRequests. With none, and no retriggering, the given count is told but
    // usbPretriggerRequests becomes 0.
    const bool lengthIsOpen = given.pretriggerSamples != 0 || given.isRetriggerable;
    if (lengthIsOpen) given.usbRequestCount = requestsOfOpenUsbStream;
    _dma->set({{requestCount, given.usbRequestCount}, {usesRequestCount, lengthIsOpen}}, status);
    if (!status.isError()) _subsystem.usbPretriggerRequests = lengthIsOpen ? given.usbRequestCount : 0;
}

void tKMODChassisInputDMADataTransferSubExpert::compileOnTimingChip(tStatus2& status)
{
    const tInputTransferParameters& given = _subsystem.parameters;
    iKMODChassisInputTimingExpert& timing = _subsystem.timing;
    showChipLimits(*_dma, _subsystem.context, timing, status);

    namespace type = values::acquisitionType;
    // The last entry links the stream to _chipAdaptor by its settings ID, which initialize must
    // have prepared on this path.
    _dma->set({{scanBytes, given.scanBytes},
               {acquisitionType, timing.isEndless(status) ? type::continuous : type::finite},
               {samplesPerChannel, given.samplesPerChannel},
               {firstScan, 0},
               {retriggerable, given.isRetriggerable},
               {bufferScans, valueOfAttribute<uint64_t>(_subsystem.device, attributes::inputBufferSize, status)},
               {linkAlignment, 0},
               {largestPacket, chipPacketBytes},
               {preferredPacket, chipPacketBytes},
               {blockScans, timing.getInputBlockSize(status)},
               {overwriteMode, valueOfAttribute<int32_t>(_subsystem.device, attributes::overwriteMode, status)},
               {referenceTrigger, timing.getReferenceTriggerType(status)},
               {pretriggerSamples, given.pretriggerSamples},
               {sampleRate, given.rate.getValue(status)},
               {transferCondition, given.condition},
               {requestCount, 0},
               {usesAdaptor, 1},
               {adaptorID, _chipAdaptor.getSettingsID()}},
              status);
    tellTimestampQuery(status);
    if (status.isError()) return;

    _subsystem.data.dataID = _dma->getStreamID();
    // Has to be in the adaptor's settings before they are committed. The adaptor in turn is
    // committed before the DMA expert, which refers to it, compiles.
    _chipAdaptor.settings.controllerTransferValue =
        valueOfAttribute<uint32_t>(timing, attributes::controllerTransferValue, status);
    _chipAdaptor.commit(status);
    _dma->compile(status);
}

// The ID is written in both cases, so that a query from an earlier compile doesn't linger in the
// settings.
void tKMODChassisInputDMADataTransferSubExpert::tellTimestampQuery(tStatus2& status)
{
    if (const auto& query = _subsystem.parameters.timestampQuery)
        _dma->set({{timestampID, query->runtimePrimitiveID}, {timestampCode, query->code}}, status);
    else
        _dma->set({{timestampID, noRuntimePrimitiveID}}, status);
}

void tKMODChassisInputDMADataTransferSubExpert::release(tStatus2& status)
{
    if (!_dma || status.isError()) return;
    // This releases what the expert holds, not the pointer: _dma stays set, so that compile can
    // use it again.
    _dma->release(status);
    _chipAdaptor.uncommit(status);
    _merger.release(status);

    // The record of the subsystem tells of the stream, too.
    _subsystem.control.bytesPerScan = specialValue::none;
    _subsystem.usbPretriggerRequests = 0;
    _subsystem.endpoint = {};
    _subsystem.data.endpoint = {};
    // These go back to the value for no primitive, so that the record doesn't name a buffer or
    // channel that has been released.
    _subsystem.data.dmaBufferID = _subsystem.data.dmaChannelID = noRuntimePrimitiveID;
}

void tKMODChassisInputDMADataTransferSubExpert::addTerminals(tTerminalList& terminals, bool& handled, tStatus2& status)
{
    if (status.isError()) return;
    // Tells the caller that the terminals are taken care of here; after an error the flag stays
    // untouched.
    handled = true;
    _dma->addTerminals(terminals, handled, status);
}

void tKMODChassisInputDMADataTransferSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The stream is there before the merger sends to it, and goes only after it.
    if (!goesUp(step)) _merger.addControlOperations(step, list, status);
    // Just one of the two tests around this call holds for a step, so the merger's operations
    // enter the list once: after those of the stream on the way up, before them on the way down.
    addOperationsOf(*_dma, step, list, status);
    if (goesUp(step)) _merger.addControlOperations(step, list, status);
}

}
