/*
 * Turns the settings of a digital task into DMA settings, transfer records and stream terminals.
 * After wire and initialize, each compile picks one of three ways for the samples: single points,
 * DMA over USB or the network, or the timing chip's own transfer. The shared base makes that
 * choice, and calls back into the input or output builder for what differs by direction before it
 * compiles the DMA expert and commits the record. The ID of the chosen stream then goes to the
 * channel group, and the control operations wrap the transfer's steps around those of the stream.
 * Change detection without an engine has a builder of its own, with no DMA expert.
 */
#include "kvmiox/tmx5/cdio/streamBuilders.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/talsa/dmaStreams.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

using nKVDGX100::tDigDeviceParts;
using nKVEXS200::tStreamFlavor;
using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{
namespace
{

using enum nKVUKPDX100::tDMASetting;

// The device expert asks for these builders by the same className strings, so a builder that isn't
// registered here can't be made by name.
const tRegistration<tTMX5CDIOInputStreamSettingsBuilder> inputRegistration{
    tTMX5CDIOInputStreamSettingsBuilder::className};
const tRegistration<tTMX5CDIOOutputStreamSettingsBuilder> outputRegistration{
    tTMX5CDIOOutputStreamSettingsBuilder::className};
const tRegistration<tTMX5ProgIOChangeDetectionStreamSettingsBuilder> changesRegistration{
    tTMX5ProgIOChangeDetectionStreamSettingsBuilder::className};

}

// Needs wire to have been called, since a null timing expert is reported as a missing object. The
// derived builders call this before they touch _parts.
void tTMX5StreamBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    if (!_timing) report(status, statuses::missingObject);
    _parts.open(parts, status);
}

tTMX5CDIOStreamSettingsBuilder::tTMX5CDIOStreamSettingsBuilder() = default;
tTMX5CDIOStreamSettingsBuilder::~tTMX5CDIOStreamSettingsBuilder() = default;

// Keeps pointers to the direction and to the record's parts, so all of them have to live as long
// as the builder. Over a link it also sets up the record, while a controller goes on to
// initializeTimingChip and leaves the record alone.
void tTMX5CDIOStreamSettingsBuilder::_initializeTransfer(const tDirection& direction, tSettingsRegistration& transfer,
                                                         nKVRTL100::iPrimitiveSettings& record,
                                                         nKVMRX100::tDMAChannelRecord& channel, tStatus2& status)
{
    // An error from the base's _initialize arrives here, where _parts may not be open. Nothing is
    // stored then, and the pointers stay null.
    if (status.isError()) return;
    _direction = &direction;
    _transfer = &transfer;
    _channel = &channel;
    // The condition picks the factory function, and both factories take the same arguments.
    _dma = (direction.isInput ? tDMAExpert::createInputExpert
                              : tDMAExpert::createOutputExpert)(*_parts.task, _context().device, status);
    // Both paths below dereference the DMA expert, so a failed creation ends here with the error
    // left in status.
    if (!_dma) return;
    if (!streamsOverLink(_context())) return initializeTimingChip(status);

    const nKVMRX100::tCDIOCaps& caps = _parts.capabilities->streamCaps();
    transfer.initialize(record, *_parts.task, tEnvironmentID::kernelMode(),
                        direction.isInput ? caps.inputSupervisor : caps.outputSupervisor, status);
    // The record names the engine by its controller ID, which ties the transfer to the timing
    // expert given in wire.
    channel.timingControllerID = _timing->getControllerID();
    channel.resource.assign(_context().device, nKVMRX100::resourceNames::tandemEndpointManager, 0, status);
}

void tTMX5CDIOStreamSettingsBuilder::initializeTimingChip(tStatus2& status)
{
    // This reports an error for a product without the chip, which has no such transfer.
    _parts.capabilities->getBusType(status);
    // Host memory is the kind to begin with. The output builder sets the kind again at compile,
    // because whether the samples stay onboard is a setting of the task.
    tellChipEngine(*_dma, _context(), chipTransferKind::hostMemory, _timing->getControllerID(), status);
    initializeChipAdaptor(_chipAdaptor, _context(), status);
    showChipLimits(*_dma, _context(), *_timing, status);
}

// Over a link the samples belong to the transfer's own record, and in a controller to the stream
// of the DMA expert. Needs a successful initialize, as neither pointer is checked.
uint32_t tTMX5CDIOStreamSettingsBuilder::getDataID() const
{
    return streamsOverLink(_context()) ? getTransferID() : _dma->getStreamID();
}

// The order of the tests matters: a single-point task has no use for a buffer, so it has to be
// recognized before a buffer size of zero is refused.
void tTMX5CDIOStreamSettingsBuilder::_compile(tStatus2& status)
{
    if (status.isError()) return;
    const bool isSinglePoint = _parts.node->isSinglePoint();
    if (isSinglePoint)
    {
        // An earlier compile of the same task may have committed a buffered stream. Both records
        // and the DMA expert are let go, whichever of them was in use, so that nothing of it stays
        // behind.
        _transfer->uncommit(status);
        _chipAdaptor.uncommit(status);
        _dma->release(status);
        // The user reaches single points directly, so the terminal is in user mode and names the
        // primitive from wire instead of a DMA stream.
        _terminal = {tEnvironmentID::userMode(), getRawDataWidth(), _singlePointID,
                     _direction->isInput ? tStreamFlavor::input : tStreamFlavor::output};
    }
    else if (_parts.node->bufferSize == 0)
        report(status, statuses::clockedWithoutBuffer, _direction->sourceFile, _direction->noBufferLine);
    else if (streamsOverLink(_context()))
    {
        // The settings come first because the DMA expert compiles from them. The channel ID is
        // read after that compile, and the commit is last so that the record holds the sample size
        // and the channel ID.
        _configureLink(status);
        _dma->compile(status);
        _channel->sampleBytes = _wordBytes();
        _channel->dmaChannelID = _dma->getChannelID();
        _transfer->commit(status);
    }
    else
    {
        _configureTimingChip(status);
        _dma->compile(status);
        // Read from the timing expert at this moment, so the timing has to be settled before the
        // stream is compiled.
        _chipAdaptor.settings.controllerTransferValue = _timing->controllerTransferValue.currentValue;
        _chipAdaptor.commit(status);
    }

    // The DMA expert has been released for single points, so its stream ID is read only on the
    // buffered paths.
    const uint32_t stream = isSinglePoint ? _singlePointID : _dma->getStreamID();
    if (_direction->isInput)
        _parts.channelGroup->setInputStreamID(stream, status);
    else
        _parts.channelGroup->setOutputStreamID(stream, status);
}

void tTMX5CDIOStreamSettingsBuilder::_tellBlockSize(uint64_t blockSize, tStatus2& status)
{
    // The direction supplies the attribute and the place in the source, so one function can report
    // errors for input and output alike.
    tellBlockSize(*_dma, _direction->blockSizeID, blockSize, _parts.node->bufferSize, status, _direction->sourceFile,
                  _direction->blockSizeLine);
}

// One of the wait modes is only for transfers without a buffer, so a stream refuses it.
void tTMX5CDIOStreamSettingsBuilder::_tellLinkWaitMode(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    if (node.waitMode == values::waitMode::waitMode0)
        report(status, statuses::waitModeNeedsNoBuffer, _direction->sourceFile, _direction->waitModeLine)
            .conflictingAttribute(_direction->waitModeID, node.waitMode)
            .conflictingAttribute(attributes::acquisitionType, node.acquisitionType)
            .conflictingAttribute(_direction->bufferSizeID, node.bufferSize);
    // This call takes the sleep time in milliseconds, unlike the seconds that _tellChipAcquisition
    // sets.
    tellWaitMode(*_dma, node.waitMode, node.sleepMilliseconds, status);
}

// Sets what input and output have in common in a controller. Each direction calls this from its
// _configureTimingChip and adds its own settings.
void tTMX5CDIOStreamSettingsBuilder::_tellChipAcquisition(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    // The sample count is the timing expert's current value, not the one in the node. The sleep
    // time is divided in floating point, so 5 ms becomes 0.005 s and not zero.
    _dma->set({{scanBytes, getRawDataWidth()},
               {acquisitionType, node.acquisitionType},
               {samplesPerChannel, _timing->samplesPerChannel.currentValue},
               {retriggerable, node.retriggerable},
               {bufferScans, node.bufferSize},
               {waitMode, node.waitMode},
               {sleepSeconds, node.sleepMilliseconds / 1000.0}},
              status);
}

// Follows the choice of the last compile: _terminal is filled in there for single points only, and
// a buffered stream has its terminals from the DMA expert.
void tTMX5CDIOStreamSettingsBuilder::_addTerminals(tTerminals& terminals, tStatus2& status)
{
    bool handled = true;
    if (_parts.node->isSinglePoint())
        terminals.add(&_terminal, status);
    else
        _dma->addTerminals(terminals, handled, status);
}

void tTMX5CDIOStreamSettingsBuilder::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The transfer is ready before the stream, and let go after it.
    if (step != tStep::uncommit)
        addOperation(list, *_transfer, step == tStep::start ? tStep::prepareStart : step, status);
    // A start gives prepareStart of the transfer, start of the stream, start of the transfer. A
    // stop gives stop of the transfer, stop of the stream, finishStop of the transfer. A commit
    // reaches the transfer first and an uncommit reaches it last, once each.
    addOperationsOf(*_dma, step, list, status);
    if (step != tStep::commit) addOperation(list, *_transfer, step == tStep::stop ? tStep::finishStop : step, status);
}

void tTMX5CDIOInputStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    // Static because the base keeps a pointer to it, which would dangle if this were an ordinary
    // local.
    static constexpr tDirection input{.isInput = true,
                                      .blockSizeID = attributes::inputBlockSize,
                                      .bufferSizeID = attributes::inputBufferSize,
                                      .waitModeID = attributes::inputWaitMode,
                                      .sourceFile = "source\\kvmiox\\tmx5\\cdio\\tTMX5CDIOInputStreamSettingsBuilder",
                                      .noBufferLine = 188,
                                      .blockSizeLine = 480,
                                      .waitModeLine = 515};
    tTMX5CDIOStreamSettingsBuilder::_initialize(parts, status);
    // The last three arguments are all views of one record: its registration, its settings and the
    // channel within them. What the base writes to the channel is therefore committed with the
    // rest.
    _initializeTransfer(input, _record, _record.settings, _record.settings.channel, status);
}

void tTMX5CDIOInputStreamSettingsBuilder::_compile(tStatus2& status)
{
    // The masks have to be applied before the base compiles, since that commits the record.
    // Collecting them can fail by itself, even where the hook does nothing with them.
    if (_parts.node->kind == digitalTransfer::bufferedChangeDetection)
        _applyChangeDetectionMasks(collectEdgeMasks(_parts, status), status);
    tTMX5CDIOStreamSettingsBuilder::_compile(status);
}

void tTMX5CDIOInputStreamSettingsBuilder::_configureLink(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    _tellBlockSize(node.inputBlockSize, status);
    // A finite task that can be retriggered counts as endless too, because its transfer has to go
    // on after the samples of the first trigger.
    _dma->set({{scanBytes, getRawDataWidth()},
               {endless, node.isContinuous() || node.retriggerable != 0},
               {sampleRate, node.rate},
               {pretriggerSamples, node.pretriggerSamples},
               {samplesPerChannel, node.samplesPerChannel},
               {referenceTrigger, node.referenceTriggerWord},
               {bufferScans, countIn32Bits(node.bufferSize, status)},
               {overwrites, node.overwrites}},
              status);
    tellPacketLayout(*_dma, _wordBytes(), _wordBytes(), status);
    _tellLinkWaitMode(status);
    tellBursts(*_dma, status);
    if (_parts.capabilities->isOnUsb())
    {
        // USB moves samples in requests of a given size and count, which a network doesn't have.
        // The count is marked as used only when there are pretrigger samples.
        tellUsbRequests(*_dma, node.input.usbRequestSize.value, node.input.usbRequestCount.value, status);
        tellLinkVariant(*_dma, _context(), status);
        _dma->set({{transferClass, transferClasses::usbInput}, {usesRequestCount, node.pretriggerSamples != 0}},
                  status);
    }
    else
        tellNetworkAddress(*_dma, _context(), transferClasses::networkInput, status);
    _dma->set({{sampleBytes, _wordBytes()}, {timestampID, node.timestampID}, {timestampCode, node.timestampCode}},
              status);

    // A retriggerable finite task keeps mode 2 here although the DMA expert was told that it is
    // endless. The field below carries the difference.
    _record.settings.acquisitionMode = node.isFinite() ? 2 : 1;
    _record.settings.retriggerable = node.retriggerable;
}

void tTMX5CDIOInputStreamSettingsBuilder::_configureTimingChip(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    const uint32_t packetBytes = _context().product->busCaps->packetBytes;
    _tellChipAcquisition(status);
    // The largest and the preferred packet are the same, so the product's packet size is both
    // limit and aim. The reference trigger is derived from the pretrigger count: with 0 samples it
    // is none, with 100 it is a digital edge.
    _dma->set(
        {{linkAlignment, 0},
         {largestPacket, packetBytes},
         {preferredPacket, packetBytes},
         {blockScans, node.inputBlockSize},
         {overwriteMode, node.overwrites ? values::overwriteMode::overwrite : values::overwriteMode::doNotOverwrite},
         {referenceTrigger, node.pretriggerSamples != 0 ? values::triggerType::digitalEdge : values::triggerType::none},
         {pretriggerSamples, node.pretriggerSamples},
         {sampleRate, node.rate},
         {transferCondition, node.input.condition.value},
         {timestampID, node.timestampID}},
        status);
    // Settings outlive a compile, so the code of an earlier one is dropped first. Otherwise it
    // would still be set after the user turns timestamps off.
    _dma->forget({timestampCode});
    if (node.timestampEnabled) _dma->set({{timestampCode, node.timestampCode}}, status);
    // The adaptor's ID links the DMA expert to the record that the base commits after this.
    _dma->set({{requestCount, 0}, {adaptorID, _chipAdaptor.getSettingsID()}}, status);
}

void tTMX5CDIOOutputStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    static constexpr tDirection output{.isInput = false,
                                       .blockSizeID = attributes::outputBlockSize,
                                       .bufferSizeID = attributes::outputBufferSize,
                                       .waitModeID = attributes::outputWaitMode,
                                       .sourceFile = "source\\kvmiox\\tmx5\\cdio\\tTMX5CDIOOutputStreamSettingsBuilder",
                                       .noBufferLine = 213,
                                       .blockSizeLine = 565,
                                       .waitModeLine = 632};
    tTMX5CDIOStreamSettingsBuilder::_initialize(parts, status);
    _initializeTransfer(output, _record, _record.settings, _record.settings.channel, status);
    // Comes after the base has opened _parts, which the read-back stream shares.
    _readBack.initialize(_parts, status);
}

void tTMX5CDIOOutputStreamSettingsBuilder::_compile(tStatus2& status)
{
    tTMX5CDIOStreamSettingsBuilder::_compile(status);
    // The read-back stream is compiled after the main one, and is left out when that failed.
    if (!status.isError()) _readBack.compile(_wordBytes(), status);
}

void tTMX5CDIOOutputStreamSettingsBuilder::tellLinkAcquisition(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    // The onboard case sends the buffer once and then ends. A continuous task with a buffer of
    // 1000 scans is told endless false and 1000 samples per channel, while without onboard memory
    // it is endless and takes the count of the timing expert.
    const bool isOnboard = node.usesOnlyOnboardMemory.value != 0;
    const uint32_t bufferSize = countIn32Bits(node.bufferSize, status);
    // What the chassis repeats by itself crosses the link only once.
    _dma->set({{scanBytes, getRawDataWidth()},
               {regenerates, node.regenerates},
               {onboardOnly, isOnboard},
               {endless, !isOnboard && (node.isContinuous() || node.retriggerable != 0)},
               {samplesPerChannel, isOnboard ? bufferSize : _timing->samplesPerChannel.currentValue}},
              status);
    // Nothing asks for progress when the samples stay onboard, so what an earlier compile set for
    // that is dropped.
    if (isOnboard)
        _dma->forget({engineID, progressCode});
    else
        tellProgressQuery(*_dma, _timing->getControllerID(), status);
    _dma->set({{sampleBytes, _wordBytes()},
               {sampleRate, node.rate},
               {bufferScans, bufferSize},
               {firstScan, 0},
               {writeOffset, 0}},
              status);
}

// Runs before the base compiles the DMA expert and commits the record, so both the settings and
// the record's fields have to be complete when it returns.
void tTMX5CDIOOutputStreamSettingsBuilder::_configureLink(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    const bool isOnUsb = _parts.capabilities->isOnUsb();
    _tellBlockSize(node.outputBlockSize, status);
    tellLinkAcquisition(status);
    _tellLinkWaitMode(status);
    tellBursts(*_dma, status);
    if (isOnUsb) tellUsbRequests(*_dma, node.output.usbRequestSize.value, node.output.usbRequestCount.value, status);
    tellLinkVariant(*_dma, _context(), status);
    _dma->set({{channelCount, 1}}, status);
    // Rounds the memory down to whole words: with words of 4 bytes, 1022 bytes become 255 words,
    // or 1020 bytes. The default size is a multiple already, but an override of _fifoSizeInBytes
    // needn't be. The word size must not be zero.
    tellOnboardBytes(*_dma, _context(), _fifoSizeInBytes() / _wordBytes() * _wordBytes(), status);
    _dma->set({{transferClass, transferClasses::usbOutput}}, status);
    tellOutputPacketLayout(*_dma, _wordBytes(), status);
    // The USB class above is set on a network as well, so the call with the network class has to
    // follow it.
    if (!isOnUsb) tellNetworkAddress(*_dma, _context(), transferClasses::networkOutput, status);

    nKVMRX100::tOutputDMATransferSettings& record = _record.settings;
    record.continuous = !node.isFinite();
    // Onboard memory alone isn't enough for the record: the task has to regenerate too. The DMA
    // expert was told the onboard setting by itself.
    record.onboardMemoryOnly = node.usesOnlyOnboardMemory.value != 0 && node.regenerates;
    record.triggersOnce = node.retriggerable == 0;
    record.regenerates = node.regenerates;
    record.parallelPorts = !node.serial;
    record.dmaBufferID = _dma->getBufferID();
}

void tTMX5CDIOOutputStreamSettingsBuilder::_configureTimingChip(tStatus2& status)
{
    const tCDIODeviceNode& node = *_parts.node;
    const bool isOnboard = node.usesOnlyOnboardMemory.value != 0;
    // Samples that stay onboard need no adaptor, so the ID is set to none. Both settings are
    // written at each compile, which lets a task change between the two kinds.
    _dma->set({{adaptorID, isOnboard ? noRuntimePrimitiveID : _chipAdaptor.getSettingsID()},
               {transferKind, isOnboard ? chipTransferKind::onboardDigital : chipTransferKind::hostMemory}},
              status);
    _tellChipAcquisition(status);
    // The product's packet size is the alignment here, while input uses it for the packets
    // themselves. The onboard and priming sizes both come from _fifoSizeInBytes, so an override
    // changes them together.
    _dma->set(
        {{linkAlignment, _context().product->busCaps->packetBytes},
         {largestPacket, chipPacketBytes},
         {preferredPacket, chipPacketBytes},
         {blockScans, node.outputBlockSize},
         {regenerationMode, node.regenerates ? values::regenerationMode::allow : values::regenerationMode::doNotAllow},
         {onboardOnly, isOnboard},
         {onboardBytes, _fifoSizeInBytes()},
         {primingBytes, _fifoSizeInBytes()},
         {leastBytes, 1},
         {transferCondition, node.output.condition.value},
         {bufferKind, 2},
         {burstKind, 2}},
        status);
}

void tTMX5CDIOOutputStreamSettingsBuilder::_addTerminals(tTerminals& terminals, tStatus2& status)
{
    // The task's own stream is added first, and the read-back terminal follows it.
    tTMX5CDIOStreamSettingsBuilder::_addTerminals(terminals, status);
    _readBack.addTerminal(terminals, status);
}

void tTMX5ProgIOChangeDetectionStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    // Calls the common base directly, as this builder has no DMA expert or transfer record. The
    // readers need the parts that it opens.
    tTMX5StreamBuilder::_initialize(parts, status);
    _readers.initialize(_parts, status);
}

void tTMX5ProgIOChangeDetectionStreamSettingsBuilder::_compile(tStatus2& status)
{
    // The masks themselves are dropped. The call is made for the errors that it puts in status.
    collectEdgeMasks(_parts, status);
}

void tTMX5ProgIOChangeDetectionStreamSettingsBuilder::_addTerminals(tTerminals& terminals, tStatus2& status)
{
    // Neither this class nor its base fills the terminal in, so that is left to a derived builder.
    terminals.add(&_terminal, status);
}

}
