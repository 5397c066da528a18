/*
 * Turns what the device node holds into the records and DMA settings that stream a correlated
 * digital task's samples. A compile tells the DMA expert its settings, has it publish its stream,
 * copies the resulting IDs into a transfer record, commits that and gives the channel group the
 * stream's ID. Unbuffered change detection goes another way: its own record is the stream, fed by
 * port readers. Output also sets up a stream that reads the ports back. A successful compile ends
 * with registration as a provider of control operations, whose order differs between input and
 * output.
 */
#include "kvmiox/cdio/streamBuilders.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/cdio/changeDetectionLines.h"
#include "kvmiox/talsa/dmaStreams.h"
#include "numbers/attributes.h"

using namespace nKVDGX100;
using namespace nKVMRX100;
using nKVRTL100::tEnvironmentID;
using enum nKVUKPDX100::tDMASetting;

namespace nKVMEX100
{
namespace
{

namespace mechanisms = values::dataTransferActiveTransferMode;

constexpr char inputSource[] = "source\\kvmiox\\cdio\\tCDIOInputStreamSettingsBuilder";
constexpr char outputSource[] = "source\\kvmiox\\cdio\\tCDIOOutputStreamSettingsBuilder";

const tRegistration<tCDIOInputStreamSettingsBuilder> input{"nKVMEX100::tCDIOInputStreamSettingsBuilder"};
const tRegistration<tCDIOOutputStreamSettingsBuilder> output{"nKVMEX100::tCDIOOutputStreamSettingsBuilder"};

// A product may have no supervisor for the transfer. Then its name is empty, and the task fails when it is reserved.
template <class Record>
void bindRecord(tSettingsManager<Record>& manager, const tCDIOParts& parts, const char* supervisor,
                std::string_view resource, tStatus2& status)
{
    manager.initialize(*parts.task, tEnvironmentID::kernelMode(), supervisor ? supervisor : "", status);
    manager.settings.resource.assign(parts.context().device, resource, 0, status);
}

// The record has one word for all ports together.
uint32_t allPorts(const tVector<uint32_t>& masks)
{
    // The masks are combined without shifting, so each port's lines must already sit at their
    // place in the common word: 0x0F and 0xF00 give 0xF0F. No ports give 0.
    uint32_t lines = 0;
    for (const uint32_t mask : masks) lines |= mask;
    return lines;
}

}

bool tCDIOStreamSettingsBuilder::_checkIsDMA(int32_t mechanism, const char* path, uint32_t lineOfProgrammedIO,
                                             uint32_t lineOfUnknown, tStatus2& status)
{
    // Programmed I/O is a known mechanism that can't stream here, so it gets another status than a
    // value that nobody knows.
    if (mechanism == mechanisms::programmedIO)
        report(status, statuses::notSupported, path, lineOfProgrammedIO);
    else if (mechanism != mechanisms::dma && mechanism != mechanisms::usbBulk)
        report(status, statuses::unknownValue, path, lineOfUnknown);
    // The answer is also false if the status came in with an error, which keeps callers from going
    // on after an earlier failure.
    return !status.isError();
}

void tCDIOStreamSettingsBuilder::_registerAsProvider(tStatus2& status)
{
    _parts.collector->registerProvider(*this, tNesting::inner, tNesting::inner, status);
}

void tCDIOStreamSettingsBuilder::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // This method is final, so a derived builder can't get round the check; it puts its own steps
    // into _addControlOperations.
    if (_isReady(status)) _addControlOperations(step, list, status);
}

template <class Record> void tCDIOStreamSettingsBuilder::_compileStreamOf(Record& transfer, tStatus2& status)
{
    // The IDs are read after the expert has compiled, so every setting must have been told before
    // this call. The record is only filled here, and the caller has to commit it afterwards.
    _dma->compile(status);
    transfer.dmaBufferID = _dma->getBufferID();
    transfer.dmaChannelID = _dma->getChannelID();
    if (_parts.capabilities->isOnUsb())
        transfer.endpoint.assign(_parts.context().device, resourceNames::tandemEndpointManager, 0, status);
}

// Input

void tCDIOInputStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    _parts.open(parts, status);
    // The parts can't be used after a failed open, and the record is dereferenced below, so both
    // have to succeed before anything is bound.
    if (!status.isError()) _outsideLinesRecord = _createImmedDigSettings(status);
    if (status.isError()) return;

    bindRecord(_transfer, _parts, _parts.capabilities->streamCaps().inputSupervisor, resourceNames::cdiDMATransfer,
               status);
    bindRecord(_changeDetection, _parts, "nKVMRX100::tChangeDetectionSupervisor", resourceNames::changeDetection,
               status);
    // One record stands for the outside lines of all ports, so it is bound just once, with the
    // name of subdevice 0. Compiling later changes the record and commits it through this
    // registration.
    _outsideLines.initialize(*_outsideLinesRecord, *_parts.task, tEnvironmentID::kernelMode(),
                             tNarrowString(_parts.capabilities->getSubdeviceName(0, status)), status);
    _outsideLinesRecord->resource.assign(_parts.context().device, nKVDGR100::kImmedDigPrimName, 0, status);
    _readers.initialize(_parts, status);
    _dma = tDMAExpert::createInputExpert(*_parts.task, _parts.context().device, status);
}

std::unique_ptr<nKVDGR110::tImmedDigSettings> tCDIOInputStreamSettingsBuilder::_createImmedDigSettings(tStatus2& status)
{
    return newInstanceOf<nKVDGR110::tImmedDigSettings>("nKVDGR110::tImmedDigSettings", status);
}

void tCDIOInputStreamSettingsBuilder::_compile(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    const bool isUnbuffered = node.kind == digitalTransfer::unbufferedChangeDetection;
    // The readers go first, because they write their source into the change detection record,
    // which compileChangeDetection then commits.
    if (isUnbuffered) compileReaders(status);
    if (isUnbuffered || node.kind == digitalTransfer::bufferedChangeDetection) compileChangeDetection(status);
    // Without a buffer nothing goes through DMA, so the mechanism that the user chose isn't even
    // checked.
    if (!isUnbuffered && _checkIsDMA(node.input.mechanism.value, inputSource, 661, 192, status)) compileDMA(status);
    _registerAsProvider(status);
}

// Without a buffer, the record of change detection is the stream itself: at each change it has the ports read, and
// hands the sample to the user.
void tCDIOInputStreamSettingsBuilder::compileReaders(tStatus2& status)
{
    // With a single port its reader is the source itself, and no combining record is needed. The 0
    // asks for no padding after the last port.
    const tPortReaders::tSource source = _readers.compile(tPortReaders::onlySeveral, 0, status);
    _changeDetection.settings.immediateSourceID = source.id;
    _changeDetection.settings.sampleBytes = source.sampleBytes;
    // _addTerminals hands out this terminal when no transfer record has been added.
    _terminal = {tEnvironmentID::kernelMode(), source.sampleBytes, _changeDetection.getSettingsID(),
                 nKVEXS200::tStreamFlavor::input};
    _parts.channelGroup->setInputStreamID(_terminal.primitiveID, status);
}

void tCDIOInputStreamSettingsBuilder::compileChangeDetection(tStatus2& status)
{
    const tEdgeMasks masks = collectEdgeMasks(_parts, status);
    if (status.isError()) return;

    tCDIODeviceNode& node = *_parts.node;
    tChangeDetectionSettings& record = _changeDetection.settings;
    record.exportedSignalLine = node.exportedSignalLine;
    record.risingEdgeLines = allPorts(masks.rising);
    record.fallingEdgeLines = allPorts(masks.falling);
    record.usesDMA = node.kind == digitalTransfer::bufferedChangeDetection;
    // The transfer is committed only later, in compileDMA, so its ID is taken here before that.
    record.dmaSourceID = record.usesDMA && node.input.mechanism.value != mechanisms::byRequests
                             ? _transfer.getSettingsID()
                             : noRuntimePrimitiveID;
    record.finite = node.isFinite();
    record.samplesPerChannel = node.samplesPerChannel;
    _changeDetection.commit(status);
    if (status.isError()) return;
    // Whatever reads this ID from the node has to run after this compile; until then it holds
    // noRuntimePrimitiveID.
    node.changeDetectionID = _changeDetection.getSettingsID();

    const uint32_t outside = allPorts(masks.outside);
    // An earlier compile may have committed a record for outside lines. It is withdrawn when no
    // such lines are left, or they would stay claimed as inputs.
    if (outside == 0) return _outsideLines.uncommit(status);
    _outsideLinesRecord->lines = outside;
    // A derived builder completes the record before the commit, so that its additions go along.
    _completeImmedDigSettings(*_outsideLinesRecord, status);
    _outsideLines.commit(tUpdateMode::plain, status);
}

void tCDIOInputStreamSettingsBuilder::compileDMA(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    const uint32_t width = _parts.capabilities->streamCaps().dataWidth;
    // A sample has the full width of the chassis's data word, however few ports the task uses.
    // With a width of 4 bytes, 1000 samples of a single 8-line port still take 4000 bytes.
    _dma->set({{scanBytes, width},
               {endless, node.isContinuous()},
               {sampleRate, node.rate},
               {pretriggerSamples, 0},
               {samplesPerChannel, node.samplesPerChannel}},
              status);
    tellBlockSize(*_dma, attributes::inputBlockSize, node.inputBlockSize, node.bufferSize, status, inputSource, 712);
    // The node counts the buffer in 64 bits but the DMA expert in 32, so the size is converted,
    // with the status at hand for one that doesn't fit.
    _dma->set({{bufferScans, countIn32Bits(node.bufferSize, status)}, {overwrites, node.overwrites}}, status);
    tellWaitMode(*_dma, node.waitMode, node.sleepMilliseconds, status);
    if (_parts.capabilities->isOnUsb())
    {
        tellBursts(*_dma, status);
        tellUsbRequests(*_dma, node.input.usbRequestSize.value, node.input.usbRequestCount.value, status);
        tellLinkVariant(*_dma, _parts.context(), status);
    }
    tellPacketLayout(*_dma, width, width, status);
    _dma->set({{sampleBytes, width}}, status);

    // This has to follow all the settings above, and come before the commit, which needs the
    // buffer and channel IDs.
    _compileStreamOf(_transfer.settings, status);
    _transfer.settings.finite = node.isFinite();
    _transfer.commit(status);
    _parts.channelGroup->setInputStreamID(_dma->getStreamID(), status);
}

void tCDIOInputStreamSettingsBuilder::_addTerminals(tTerminals& terminals, tStatus2& status)
{
    bool handled = true;
    // A transfer record is added only by compileDMA, so its presence tells whether the DMA expert
    // or the change detection record is the stream.
    if (_transfer.isAdded())
        _dma->addTerminals(terminals, handled, status);
    else
        terminals.add(&_terminal, status);
}

void tCDIOInputStreamSettingsBuilder::_addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The host's stream is started before the transfer that fills it, and stopped afterwards.
    const bool streamGoesFirst = step == tStep::start || step == tStep::uncommit;
    if (streamGoesFirst) addOperationsOf(*_dma, step, list, status);
    // Change detection comes last, since its record can name the transfer as its DMA source;
    // uncommitting goes the other way round for the same reason.
    if (step == tStep::commit)
        addOperations(list, {{_transfer, step}, {_outsideLines, step}, {_changeDetection, step}}, status);
    // Change detection starts last, when the transfer is already able to take the samples it
    // causes.
    if (step == tStep::start)
        addOperations(list, {{_transfer, tStep::prepareStart}, {_transfer, step}, {_changeDetection, step}}, status);
    if (step == tStep::stop)
        addOperations(list, {{_transfer, step}, {_transfer, tStep::finishStop}, {_changeDetection, step}}, status);
    if (step == tStep::uncommit) addOperations(list, {{_changeDetection, step}, {_transfer, step}}, status);
    // Commit and stop reach the host's stream here, after the records. A step that no branch above
    // names reaches the DMA expert alone.
    if (!streamGoesFirst) addOperationsOf(*_dma, step, list, status);
}

// Output

void tCDIOOutputStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    _parts.open(parts, status);
    if (status.isError()) return;
    bindRecord(_transfer, _parts, _parts.capabilities->streamCaps().outputSupervisor, resourceNames::cdoDMATransfer,
               status);
    _readBack.initialize(_parts, status);
    _dma = tDMAExpert::createOutputExpert(*_parts.task, _parts.context().device, status);
}

void tCDIOOutputStreamSettingsBuilder::_compile(tStatus2& status)
{
    // A refused mechanism ends the compile before anything is committed or registered.
    if (!_checkIsDMA(_parts.node->output.mechanism.value, outputSource, 387, 169, status)) return;
    tellDMAExpert(status);
    _compileStreamOf(_transfer.settings, status);
    // The end must be described before the commit below, or the record would go out with the
    // values of the previous compile.
    describeEnd(status);
    _transfer.commit(status);
    _parts.channelGroup->setOutputStreamID(_dma->getStreamID(), status);
    // Reading back pads its samples to the width of the data word, so they are at least as wide as
    // those written.
    _readBack.compile(_parts.capabilities->streamCaps().dataWidth, status);
    _registerAsProvider(status);
}

void tCDIOOutputStreamSettingsBuilder::tellDMAExpert(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    const tCDIOCaps& caps = _parts.capabilities->streamCaps();
    const bool staysOnBoard = node.usesOnlyOnboardMemory.value != 0;

    tellBlockSize(*_dma, attributes::outputBlockSize, node.outputBlockSize, node.bufferSize, status, outputSource, 450);
    // For a continuous task that repeats a buffer of 500 samples on board, the expert is told 500
    // samples and no endless stream. Without onboard memory only, it is told an endless one.
    const uint32_t buffer = countIn32Bits(node.bufferSize, status);
    // Samples that the chassis repeats from its own memory cross the bus only once, so their number is that of the
    // buffer, and the stream ends.
    _dma->set({{scanBytes, caps.dataWidth},
               {regenerates, node.regenerates},
               {onboardOnly, staysOnBoard},
               {samplesPerChannel, staysOnBoard ? buffer : node.samplesPerChannel},
               {endless, !staysOnBoard && node.isContinuous()},
               {sampleRate, node.rate},
               {bufferScans, buffer},
               {firstScan, 0},
               {writeOffset, 0}},
              status);
    tellWaitMode(*_dma, node.waitMode, node.sleepMilliseconds, status);
    if (_parts.capabilities->isOnUsb())
    {
        tellBursts(*_dma, status);
        tellUsbRequests(*_dma, node.output.usbRequestSize.value, node.output.usbRequestCount.value, status);
        _dma->set({{sampleBytes, caps.dataWidth}}, status);
        tellLinkVariant(*_dma, _parts.context(), status);
    }
    // The FIFO's depth is counted in samples, so a width of 4 bytes and a depth of 2048 make 8192
    // bytes.
    _dma->set({{channelCount, 1}, {onboardBytes, caps.dataWidth * caps.outputFIFO}}, status);
    tellOutputPacketLayout(*_dma, caps.dataWidth, status);
}

void tCDIOOutputStreamSettingsBuilder::describeEnd(tStatus2& status)
{
    constexpr int32_t never = 0, afterTheCount = 1, repeatsOnBoard = 2;
    if (status.isError()) return;
    const tCDIODeviceNode& node = *_parts.node;
    tCDO_DMATransferSettings& record = _transfer.settings;
    const bool repeats = node.usesOnlyOnboardMemory.value != 0 && node.regenerates;
    // A finite task ends after its count even if it also repeats on board, because that is tested
    // first.
    record.endMode = node.isFinite() ? afterTheCount : repeats ? repeatsOnBoard : never;
    // The record outlives a compile, so the values of an earlier one are cleared before the early
    // return.
    record.endCount = record.fifoThreshold = 0;
    if (record.endMode == never) return;
    // A finite task of 1000 samples gives 1000; a repeated buffer of 500 gives 500, the length of
    // one round.
    record.endCount = static_cast<int32_t>(node.isFinite() ? node.samplesPerChannel : node.bufferSize);
    // With a depth of 2047, half depth gives (2047 + 1) / 2 = 1024, full depth gives 2047, and any
    // other condition gives 0.
    record.fifoThreshold = static_cast<int32_t>(
        fifoThresholdOf(node.output.condition.value, _parts.capabilities->streamCaps().outputFIFO));
}

void tCDIOOutputStreamSettingsBuilder::_addTerminals(tTerminals& terminals, tStatus2& status)
{
    bool handled = true;
    _dma->addTerminals(terminals, handled, status);
    _readBack.addTerminal(terminals, status);
}

// The transfer is ready before the host's stream sends to it, and until that has stopped.
void tCDIOOutputStreamSettingsBuilder::_addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // Start becomes prepareStart, the host's stream, then start of the transfer. Stop becomes
    // stop, the stream, then finishStop. Commit reaches the transfer only after the stream, and
    // uncommit only before it.
    if (step != tStep::commit) addOperation(list, _transfer, step == tStep::start ? tStep::prepareStart : step, status);
    addOperationsOf(*_dma, step, list, status);
    if (step != tStep::uncommit) addOperation(list, _transfer, step == tStep::stop ? tStep::finishStop : step, status);
}

}
