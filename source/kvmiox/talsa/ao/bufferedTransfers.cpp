/*
 * Moves the samples of a buffered output task from the host to the chassis, along one of two
 * paths: over a link (USB or network) with a record and a merger of its own, or through the engine
 * of the timing chip. Initialising picks the path and creates the stream expert. Compiling sizes
 * the scan, checks the user's settings, describes the transfer to that expert and then fills the
 * records from what it answers. Committing ties the controller's record to the stream, so it
 * relies on a finished compile. The streaming subclass wraps its adaptors around these same steps.
 */
#include "kvmiox/talsa/ao/bufferedTransfers.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ao/tOutputSubsystem.h"
#include "kvmiox/talsa/dmaStreams.h"

using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{
namespace
{

using enum nKVUKPDX100::tDMASetting;
namespace id = attributes;

bool isContinuous(const tOutputSubsystem& subsystem, tStatus2& status)
{
    return subsystem.timingValue<int32_t>(id::acquisitionType, status) == values::acquisitionType::continuous;
}

}

tChassisAOBulkTransferSubExpert::tChassisAOBulkTransferSubExpert(tOutputSubsystem& subsystem) : _subsystem(subsystem) {}
tChassisAOBulkTransferSubExpert::~tChassisAOBulkTransferSubExpert() = default;

void tChassisAOBulkTransferSubExpert::initialize(tStatus2& status)
{
    _initialize(chipTransferKind::onboardAnalog, status);
}

void tChassisAOBulkTransferSubExpert::_initialize(uint32_t kind, tStatus2& status)
{
    const tExpertContext& context = _subsystem.context;
    // Both paths need the stream expert, so it comes first. Without one there is nothing to set
    // up, and the method ends.
    _dma = tDMAExpert::createOutputExpert(*context.task, context.chassis, status);
    if (!_dma) return;
    const uint32_t controllerID = _subsystem.controller->getSettingsID();
    // On the timing chip the engine only has to learn the kind of transfer and its controller. The
    // link's record and the merger are set up for a link alone.
    if (!streamsOverLink(context)) return tellChipEngine(*_dma, context, kind, controllerID, status);

    _link.initialize(*context.task, tEnvironmentID::kernelMode(), context.product->aoCaps.chassis->bulkSupervisor,
                     status);
    _merger.initialize(context, false, status);
    nKVMRX100::tDMAChannelRecord& channel = _link.settings.channel;
    channel.resource.assign(context.chassis, nKVMRX100::resourceNames::tandemEndpointManager, 0, status);
    channel.timingControllerID = controllerID;
    // The channel names the merger by its settings ID, which is why the merger is initialised
    // before this record is filled.
    channel.streamFPGAID = _merger.getSettingsID();
    channel.hasWatchdog = context.chassisCaps().watchdog != nullptr;
}

void tChassisAOBulkTransferSubExpert::compile(tStatus2& status)
{
    // Here the unit is one widest sample. The streaming subclass passes the size of a stream word
    // instead, which can add padding to a segment's share.
    _compile(_subsystem.widestSampleBytes, status);
}

// The order matters. The scan's size goes into the description of the stream, both paths read the
// wait mode that checkSettings may fill in, and the records copy IDs from the stream expert after
// it has compiled.
void tChassisAOBulkTransferSubExpert::_compile(uint32_t unitBytes, tStatus2& status)
{
    if (status.isError()) return;
    const uint32_t bytes = mergeSegments(unitBytes, status);
    checkSettings(status);
    // This precedes the choice of path because the timing chip's path passes on the transfer
    // condition of the first channel.
    _subsystem.setTransferCondition(values::outputDataTransferCondition::fullDepth, status);
    if (streamsOverLink(_subsystem.context))
        compileOverLink(bytes, status);
    else
        compileOnTimingChip(bytes, status);
    fillRecords(unitBytes, status);
}

// Tells the merger how much each segment gets of a scan, and answers the bytes of the whole scan.
uint32_t tChassisAOBulkTransferSubExpert::mergeSegments(uint32_t unitBytes, tStatus2& status)
{
    const uint32_t widest = _subsystem.widestSampleBytes;
    std::array<uint32_t, 2> bytes =
        bytesBySegment(_subsystem.channels, _subsystem.context.chassisCaps(), widest, status);
    // Rounds each segment's share up to whole units. With units of 4 bytes, 6 bytes become (6 + 3)
    // / 4 * 4 = 8, while 8 stay 8 and an unused segment stays at 0.
    for (uint32_t& ofSegment : bytes) ofSegment = (ofSegment + unitBytes - 1) / unitBytes * unitBytes;
    _merger.configure(slotMaskOf(_subsystem.channels, status), widest, bytes, status);
    // The sum includes the padding, so it is what one scan takes in the stream and not just the
    // bytes of its samples.
    return bytes[0] + bytes[1];
}

void tChassisAOBulkTransferSubExpert::checkSettings(tStatus2& status)
{
    const uint64_t size = _subsystem.bufferSize.currentValue;
    // A wait mode means nothing without a buffer. This comes before the default is filled in
    // below, so that it judges only a mode that was there already.
    if (size == 0) _subsystem.refuseWaitModeIfSet(status);
    if (!isSet(_subsystem.waitMode)) _subsystem.waitMode.setValueIfChanged(values::waitMode::sleep, status);

    const tKMODChassisAOChannelExpert& first = _subsystem.firstChannel();
    if (first.mechanism.currentValue == values::dataTransferActiveTransferMode::programmedIO)
        report(status, statuses::programmedIOForBulkTransfer)
            .conflictingAttribute(id::outputBufferSize, size)
            .conflictingAttribute(first.mechanism.getID(), first.mechanism.currentValue);

    // The need is counted in samples of all channels: 1000 scans of 4 channels need 4000. A
    // product that overflows becomes the largest number, so that it fails the comparison below
    // instead of wrapping to a small one that passes.
    uint64_t needed = 0;
    if (__builtin_mul_overflow(size, _subsystem.channelCount(), &needed)) needed = UINT64_MAX;
    const uint32_t memory = _subsystem.context.product->aoCaps.chassis->fifoDepth;
    // This only matters when the chassis repeats the buffer from its own memory, since the whole
    // buffer then has to fit. A buffer that fills the memory exactly is accepted.
    if (first.onboardOnly.currentValue != 0 && needed > memory)
        report(status, statuses::bufferLargerThanOnboardMemory)
            .item(reportItem::onboardMemorySize, memory)
            .item(reportItem::memoryNeeded, needed);

    // Only settings that were made explicitly are checked, so that a default never causes an error
    // on a chassis without USB or in a task without a buffer.
    if (_subsystem.usbRequestSizeIsSet) checkRequestSetting(id::aoUsbRequestSize, status);
    if (_subsystem.usbRequestCountIsSet) checkRequestSetting(id::aoUsbRequestCount, status);
}

void tChassisAOBulkTransferSubExpert::checkRequestSetting(uint32_t attributeID, tStatus2& status)
{
    refuseRequestSettingOffUsb(_subsystem.context, attributeID, status);
    if (_subsystem.bufferSize.currentValue == 0)
        report(status, statuses::outputRequestSettingWithoutBuffer).attribute(reportItem::attributeID, attributeID);
}

uint32_t tChassisAOBulkTransferSubExpert::fifoBytes(tStatus2& status) const
{
    // Every sample counts as wide as the widest one. An onboard buffer of 2048 scans with 2
    // channels of 4 bytes gives 2048 * 4 * 2 = 16384 bytes.
    return countIn32Bits(
        _subsystem.onboardBufferSize.currentValue * _subsystem.widestSampleBytes * _subsystem.channelCount(), status);
}

void tChassisAOBulkTransferSubExpert::compileOverLink(uint32_t bytes, tStatus2& status)
{
    const tExpertContext& context = _subsystem.context;
    const tKMODChassisAOChannelExpert& first = _subsystem.firstChannel();
    const bool fromMemory = first.onboardOnly.currentValue != 0;
    const uint64_t size = _subsystem.bufferSize.currentValue;
    const uint32_t widest = _subsystem.widestSampleBytes;

    // This path takes the wait time in whole milliseconds, while the timing chip's path hands it
    // over in seconds.
    tellWaitMode(*_dma, _subsystem.waitMode.currentValue, wholeMilliseconds(_subsystem.waitTime.userDesiredValue),
                 status);
    tellBlockSize(*_dma, id::outputBlockSize, _subsystem.timingValue<uint64_t>(id::outputBlockSize, status), size,
                  status);
    // When the chassis plays from its own memory, the host sends the buffer just once. The stream
    // is then finite and as long as the buffer, even in a continuous task: with a buffer of 1000
    // scans it ends after 1000. Otherwise its length and its end follow the task's timing.
    _dma->set({{scanBytes, bytes},
               {regenerates, _subsystem.regenerationMode.currentValue == values::regenerationMode::allow},
               {onboardOnly, fromMemory},
               {samplesPerChannel, fromMemory ? size : _subsystem.timingValue<uint64_t>(id::samplesPerChannel, status)},
               {endless, !fromMemory && isContinuous(_subsystem, status)},
               {sampleRate, _subsystem.timingValue<double>(id::sampleClockRate, status)},
               {bufferScans, countIn32Bits(size, status)},
               {firstScan, 0}},
              status);
    if (!fromMemory) tellProgressQuery(*_dma, _subsystem.controller->getSettingsID(), status);
    // The stream is described as a single channel because scanBytes already covers the samples of
    // all channels.
    _dma->set({{writeOffset, 0}, {channelCount, 1}}, status);
    tellOnboardBytes(*_dma, context, fifoBytes(status), status);
    // The product's minimum is given in samples, and the stream wants bytes.
    _dma->set({{leastBytes, context.product->aoCaps.chassis->leastSamplesPerTransfer * widest}}, status);
    tellBursts(*_dma, status);
    _dma->set({{sampleBytes, widest}}, status);
    tellLinkVariant(*_dma, context, status);

    // Only USB and network chassis come this way, so whatever isn't USB needs a network address.
    if (context.product->busCaps->kind == busKind::usb)
        tellUsbRequests(*_dma, first.usbRequestSize.currentValue, first.usbRequestCount.currentValue, status);
    else
        tellNetworkAddress(*_dma, context, transferClasses::networkOutput, status);
    _dma->compile(status);
}

void tChassisAOBulkTransferSubExpert::compileOnTimingChip(uint32_t bytes, tStatus2& status)
{
    const tExpertContext& context = _subsystem.context;
    const tKMODChassisAOChannelExpert& first = _subsystem.firstChannel();
    showChipLimits(*_dma, context, *_subsystem.timing, status);

    // The same count serves as the onboard size and as the amount for priming.
    const uint32_t held = fifoBytes(status);
    // Unlike the link's path, this one passes the acquisition type and the regeneration mode on as
    // attribute values, not as yes or no. The scan again counts as one channel, with scanBytes
    // covering all of it.
    _dma->set({{scanBytes, bytes},
               {acquisitionType, _subsystem.timingValue<int32_t>(id::acquisitionType, status)},
               {samplesPerChannel, _subsystem.timingValue<uint64_t>(id::samplesPerChannel, status)},
               {retriggerable, 0},
               {bufferScans, _subsystem.bufferSize.currentValue},
               {waitMode, _subsystem.waitMode.currentValue},
               {sleepSeconds, _subsystem.waitTime.currentValue},
               {blockScans, _subsystem.timingValue<uint64_t>(id::outputBlockSize, status)},
               {regenerationMode, _subsystem.regenerationMode.currentValue},
               {onboardOnly, first.onboardOnly.currentValue},
               {onboardBytes, held},
               {primingBytes, held},
               {channelCount, 1},
               {transferCondition, first.condition.currentValue},
               {packetSampleBytes, 2},
               {packetAlignment, 2},
               {mappedIntoUser, first.mappedIntoUser.currentValue},
               {linkAlignment, context.product->busCaps->packetBytes},
               {largestPacket, chipPacketBytes}},
              status);
    _dma->compile(status);
}

void tChassisAOBulkTransferSubExpert::fillRecords(uint32_t unitBytes, tStatus2& status)
{
    const bool continuous = isContinuous(_subsystem, status);
    const auto samples = _subsystem.timingValue<uint64_t>(id::samplesPerChannel, status);
    // Stops before any record is touched, so that values read under an error don't get into them.
    if (status.isError()) return;
    const uint32_t fromMemory = _subsystem.firstChannel().onboardOnly.currentValue;

    auto& engine = _subsystem.controller->settings.output;
    engine.requestCondition = 2;
    engine.slotMask = _subsystem.deltaSigmaSlots;
    // The largest number stands for a task without end. A finite task of 500 samples stores 500.
    // This is the engine's count, which stays endless in a continuous task even where the stream
    // sends its buffer only once.
    engine.samplesPerChannel = continuous ? UINT64_MAX : samples;
    engine.onboardMemoryOnly = fromMemory;
    _subsystem.layOutScan(_dma->getStreamID(), _subsystem.widestSampleBytes, unitBytes, status);

    nKVMRX100::tOutputDMATransferSettings& link = _link.settings;
    link.continuous = continuous;
    link.onboardMemoryOnly = fromMemory;
    link.dmaBufferID = _dma->getBufferID();
    link.channel.dmaChannelID = _dma->getChannelID();
    // The link works in units, so it gets the unit's size here and not that of the widest sample.
    link.channel.sampleBytes = unitBytes;
}

void tChassisAOBulkTransferSubExpert::commit(tStatus2& status)
{
    if (status.isError()) return;
    const bool overLink = streamsOverLink(_subsystem.context);
    auto& controller = _subsystem.controller->settings.controller;
    // The engine's record is handed over later, and has to name the stream that feeds the engine.
    controller.transferID = _link.getSettingsID();
    // The data comes from the link's record if there is a link, and otherwise straight from the
    // stream. The link's record itself is handed over only in the first case.
    controller.dataID = overLink ? _link.getSettingsID() : _dma->getStreamID();
    if (overLink) _link.commit(status);
}

void tChassisAOBulkTransferSubExpert::release(tStatus2& status)
{
    _dma->release(status);
    _link.uncommit(status);
    _merger.release(status);
}

void tChassisAOBulkTransferSubExpert::addTerminals(tTerminalList& terminals, bool& handled, tStatus2& status)
{
    _dma->addTerminals(terminals, handled, status);
}

// The link and the merger can take samples before the host's stream sends any, and until it has stopped.
void tChassisAOBulkTransferSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    const auto addMerger = [&] { _merger.addControlOperations(step, list, status); };
    const auto addStream = [&] { addOperationsOf(*_dma, step, list, status); };
    // The command is a parameter because the link takes part twice in a start and in a stop, with
    // a preparing or a finishing command besides the step itself.
    const auto addLink = [&](tStep command) { addOperation(list, _link, command, status); };
    if (step == tStep::commit)
    {
        addMerger();
        addLink(step);
        addStream();
    }
    if (step == tStep::start)
    {
        // The link is prepared first but started last, when the merger and the stream are already
        // running.
        addLink(tStep::prepareStart);
        addMerger();
        addStream();
        addLink(step);
    }
    if (step == tStep::stop)
    {
        // The exact reverse of the start: what was started last stops first, and the link finishes
        // after all others.
        addLink(step);
        addStream();
        addMerger();
        addLink(tStep::finishStop);
    }
    if (step == tStep::uncommit)
    {
        // The reverse of the commit. Steps other than these four add nothing here.
        addStream();
        addLink(step);
        addMerger();
    }
}

void tChassisAOBulkNonRegenTransferSubExpert::initialize(tStatus2& status)
{
    _initialize(chipTransferKind::hostMemory, status);
    // The chip adaptor belongs to the timing chip's path only. The check for errors also keeps the
    // code below from using a stream expert that couldn't be created.
    if (status.isError() || streamsOverLink(_subsystem.context)) return;
    initializeChipAdaptor(_chipAdaptor, _subsystem.context, status);
    _dma->set({{adaptorID, _chipAdaptor.getSettingsID()}}, status);
}

void tChassisAOBulkNonRegenTransferSubExpert::compile(tStatus2& status)
{
    _compile(streamWordBytes, status);
    // The chip adaptor and the segment adaptors have to carry the same transfer value, so it is
    // fetched once and given to both.
    const uint32_t transferValue = _subsystem.controllerTransferValue(status);
    _chipAdaptor.settings.controllerTransferValue = transferValue;
    _adaptors.rebuild(_subsystem.context, slotMaskOf(_subsystem.channels, status),
                      {.transferID = _link.getSettingsID(), .controllerTransferValue = transferValue}, status);
}

void tChassisAOBulkNonRegenTransferSubExpert::commit(tStatus2& status)
{
    tChassisAOBulkTransferSubExpert::commit(status);
    // The same condition as in initialize, since the chip adaptor is set up only off the link.
    if (!streamsOverLink(_subsystem.context)) _chipAdaptor.commit(status);
    _adaptors.commit(status);
}

void tChassisAOBulkNonRegenTransferSubExpert::release(tStatus2& status)
{
    if (status.isError()) return;
    _adaptors.release(status);
    // The base is released after the adaptors, the reverse of commit. It gets a status of its own,
    // so its errors don't reach the caller.
    withDroppedStatus([&](tStatus2& dropped) { tChassisAOBulkTransferSubExpert::release(dropped); });
}

void tChassisAOBulkNonRegenTransferSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The adaptors enclose the base's operations: on the way up they come before the stream, and
    // on the way down they follow it, so that they are there for as long as samples can flow.
    if (goesUp(step)) _adaptors.addControlOperations(step, list, status);
    tChassisAOBulkTransferSubExpert::addControlOperations(step, list, status);
    if (!goesUp(step)) _adaptors.addControlOperations(step, list, status);
}

}
