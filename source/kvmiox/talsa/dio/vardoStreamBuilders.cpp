/*
 * Joins the slots of a chassis to the digital sample streams of its timing chip. For input and
 * output, the merger is set up first and its ID entered in the transfer's channel record. Each
 * compile then lets the base class work, and after it derives the adaptors and the merger from the
 * slot mask and from the bytes that each segment adds to a sample. The control operations of these
 * parts are placed around those of the transfer, in an order that depends on the step. The third
 * builder, for change detection, has neither adaptors nor merger and compiles without its base.
 */
#include "kvmiox/talsa/dio/vardoStreamBuilders.h"

#include "kvmiox/talsa/dmaStreams.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

#include <bit>

using nKVDGX100::tDigDeviceParts;

namespace nKVMEX100
{
namespace
{

const tRegistration<tVardoChassisCDIOInputStreamSettingsBuilder> inputRegistration{
    tVardoChassisCDIOInputStreamSettingsBuilder::className};
const tRegistration<tVardoChassisCDIOOutputStreamSettingsBuilder> outputRegistration{
    tVardoChassisCDIOOutputStreamSettingsBuilder::className};
const tRegistration<tVardoChassisProgIOChangeDetectionStreamSettingsBuilder> changesRegistration{
    tVardoChassisProgIOChangeDetectionStreamSettingsBuilder::className};

// Each segment fills whole words with the bytes of its slots.
std::array<uint32_t, 2> bytesOfSlots(const tCDIOParts& parts, uint32_t bytesOfSlot)
{
    const nKVMRX100::tChassisCaps& chassis = parts.context().chassisCaps();
    const uint32_t word = parts.capabilities->streamCaps().dataWidth;
    std::array<uint32_t, 2> bytes{};
    // Only two segments have a place in the result, and one without slots of the task keeps 0
    // bytes. With words of 4 bytes and 1 byte for each slot, 3 slots give 4 bytes and 5 slots give
    // 8. The minimum of one word also covers a `bytesOfSlot` of 0, which a port width below 8
    // yields after its division by 8.
    for (uint32_t segment = 0; segment < std::min<size_t>(chassis.segments, bytes.size()); ++segment)
        if (const uint32_t slots = slotsInSegment(parts.capabilities->slotMask, segment, chassis))
            bytes[segment] =
                (std::max(static_cast<uint32_t>(std::popcount(slots)) * bytesOfSlot, word) + word - 1) / word * word;
    return bytes;
}

tAdaptorLink linkTo(const tTMX5StreamBuilder& builder, bool isInput, const tCDIOParts& parts,
                    const tTMX5CDIOTimingExpert& timing)
{
    // The transfer's ID and the controller's ID are read here and not kept up to date, so a link
    // has to be made anew at each compile, after the base class has compiled. The controller is
    // named only on a chassis that numbers its engines.
    return {.isInput = isInput,
            .singlePoint = parts.node->isSinglePoint(),
            .transferID = builder.getTransferID(),
            .timingControllerID = parts.context().numbersEngines() ? timing.getControllerID() : noRuntimePrimitiveID,
            .controllerTransferValue = timing.controllerTransferValue.currentValue};
}

// Tells the transfer of the merger of its chassis, and whether that has a watchdog.
void joinChassis(nKVMRX100::tDMAChannelRecord& channel, tStreamFpgaSettingsBlock& merger, bool isInput,
                 const tExpertContext& context, tStatus2& status)
{
    // The merger has to be initialized before its settings ID is read, because the channel record
    // refers to the merger by that ID.
    merger.initialize(context, isInput, status);
    channel.streamFPGAID = merger.getSettingsID();
    channel.hasWatchdog = context.chassisCaps().watchdog != nullptr;
}

}

void tVardoChassisCDIOInputStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    static constexpr tSlotChangeDetectionRecords::tUse use{
        false, "source\\kvmiox\\talsa\\dio\\tVardoChassisCDIOInputStreamSettingsBuilder", 690, 708};
    tTMX5CDIOInputStreamSettingsBuilder::_initialize(parts, status);
    _changes.initialize(_parts, use, status);
    // After an error nothing may touch `_channel`, which is dereferenced here.
    if (!status.isError()) joinChassis(*_channel, _merger, true, _context(), status);
}

std::array<uint32_t, 2> tVardoChassisCDIOInputStreamSettingsBuilder::bytesBySegment() const
{
    // A serial task takes 4 bytes from each slot whatever its port width, unlike output, which
    // goes by the port width. Three serial slots thus give 12 bytes, and three parallel ones a
    // single word of 4.
    return bytesOfSlots(_parts, _parts.node->serial ? 4 : 1);
}

uint32_t tVardoChassisCDIOInputStreamSettingsBuilder::getRawDataWidth() const
{
    const auto [first, second] = bytesBySegment();
    return first + second;
}

void tVardoChassisCDIOInputStreamSettingsBuilder::_compile(tStatus2& status)
{
    // The base comes first, since the link of the adaptors uses the transfer's ID and the timing's
    // current transfer value. If it fails, adaptors and merger stay as the last compile left them.
    tTMX5CDIOInputStreamSettingsBuilder::_compile(status);
    if (status.isError()) return;
    const uint32_t slots = _parts.capabilities->slotMask;
    _adaptors.rebuild(_context(), slots, linkTo(*this, true, _parts, *_timing), status);
    _adaptors.commit(status);
    // The cast keeps the mask's lower 16 bits, so the merger can be told of slots 0 to 15 only.
    _merger.configure(static_cast<uint16_t>(slots), streamWordBytes, bytesBySegment(), status);
}

void tVardoChassisCDIOInputStreamSettingsBuilder::_applyChangeDetectionMasks(tEdgeMasks masks, tStatus2& status)
{
    _changes.commit(std::move(masks), _timing->getSegment(), status);
}

// The events of the change detection clock the samples. So it starts when the way of the samples is open, and stops
// before that is closed.
void tVardoChassisCDIOInputStreamSettingsBuilder::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    const auto addTransfer = [&] { tTMX5CDIOInputStreamSettingsBuilder::addControlOperations(step, list, status); };
    // The fold over the comma operator runs from left to right, so the order of the arguments is
    // the order of the commands in the list.
    const auto add = [&](auto&... parts) { (parts.addControlOperations(step, list, status), ...); };
    if (step == tStep::commit)
    {
        add(_adaptors, _changes, _merger);
        addTransfer();
    }
    if (step == tStep::start)
    {
        add(_merger, _adaptors);
        addTransfer();
        add(_changes);
    }
    if (step == tStep::stop)
    {
        // The base class isn't asked here, because the merger has to stop between the two halves
        // of the transfer's stop. The transfer and its DMA are therefore listed one by one, and a
        // part that the base adds to its own stop has to be added here too.
        add(_changes);
        addOperation(list, *_transfer, step, status);
        addOperationsOf(*_dma, step, list, status);
        add(_merger);
        addOperation(list, *_transfer, tStep::finishStop, status);
        add(_adaptors);
    }
    if (step == tStep::uncommit)
    {
        addTransfer();
        add(_merger, _changes, _adaptors);
    }
}

void tVardoChassisCDIOOutputStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    tTMX5CDIOOutputStreamSettingsBuilder::_initialize(parts, status);
    if (!status.isError()) joinChassis(*_channel, _merger, false, _context(), status);
}

bool tVardoChassisCDIOOutputStreamSettingsBuilder::needsAdaptors() const
{
    // Samples that are generated from onboard memory alone bypass the adaptors, whatever the
    // chassis or the task. Otherwise either a chassis that numbers its engines or a serial task is
    // reason enough to have them.
    return (_context().numbersEngines() || _parts.node->serial) && _parts.node->usesOnlyOnboardMemory.value == 0;
}

// The first own port of a segment serves its upper slots. With it a sample takes two words.
bool tVardoChassisCDIOOutputStreamSettingsBuilder::usesUpperOwnPort(uint32_t segment) const
{
    // Port 0 stands for segment 0 and port 2 for segment 1. The comparison comes first, so that a
    // segment the chassis doesn't have is never looked up.
    return segment < _context().chassisCaps().segments && _parts.lineTree->find(2 * segment);
}

std::array<uint32_t, 2> tVardoChassisCDIOOutputStreamSettingsBuilder::bytesBySegment() const
{
    std::array<uint32_t, 2> bytes = bytesOfSlots(_parts, _parts.node->serial ? _parts.node->portWidth / 8 : 1);
    for (uint32_t segment = 0; segment < bytes.size(); ++segment)
        if (usesUpperOwnPort(segment)) bytes[segment] = 2 * _wordBytes();
    return bytes;
}

uint32_t tVardoChassisCDIOOutputStreamSettingsBuilder::getRawDataWidth() const
{
    const auto [first, second] = bytesBySegment();
    return first + second;
}

uint32_t tVardoChassisCDIOOutputStreamSettingsBuilder::_fifoSizeInBytes() const
{
    // With adaptors the chassis's stream FIFO sets the size: of 4096 bytes, a serial task counts
    // 1024 and a parallel one 2048. Without them it is the timing chip's FIFO, whose size is given
    // in words. As a sample with an upper port takes two words, only half of them count: 2048
    // words of 4 bytes then give 4096 bytes instead of 8192.
    if (needsAdaptors()) return _context().chassisCaps().streamFIFOBytes / (_parts.node->serial ? 4 : 2);
    const uint32_t words = _parts.capabilities->streamCaps().outputFIFO;
    return _wordBytes() * (usesUpperOwnPort(0) || usesUpperOwnPort(1) ? words / 2 : words);
}

void tVardoChassisCDIOOutputStreamSettingsBuilder::_compile(tStatus2& status)
{
    tTMX5CDIOOutputStreamSettingsBuilder::_compile(status);
    if (status.isError()) return;
    const uint32_t slots = _parts.capabilities->slotMask;
    // A slot mask of 0 asks for no adaptors. The call is made all the same, since the need can
    // change from one compile to the next.
    _adaptors.rebuild(_context(), needsAdaptors() ? slots : 0, linkTo(*this, false, _parts, *_timing), status);
    _adaptors.commit(status);
    _merger.configure(static_cast<uint16_t>(slots), streamWordBytes, bytesBySegment(), status);
}

void tVardoChassisCDIOOutputStreamSettingsBuilder::addControlOperations(tStep step, tControlList& list,
                                                                        tStatus2& status)
{
    // On the way up, adaptors and merger come before the transfer, and on the way down they follow
    // it in reverse. So the transfer runs only while the parts around it are ready.
    if (goesUp(step))
    {
        _adaptors.addControlOperations(step, list, status);
        _merger.addControlOperations(step, list, status);
    }
    tTMX5CDIOOutputStreamSettingsBuilder::addControlOperations(step, list, status);
    if (goesUp(step)) return;
    _merger.addControlOperations(step, list, status);
    _adaptors.addControlOperations(step, list, status);
}

void tVardoChassisProgIOChangeDetectionStreamSettingsBuilder::_initialize(const tDigDeviceParts& parts,
                                                                          tStatus2& status)
{
    static constexpr tSlotChangeDetectionRecords::tUse use{
        true, "source\\kvmiox\\talsa\\dio\\tVardoChassisProgIOChangeDetectionStreamSettingsBuilder", 473, 491};
    tTMX5ProgIOChangeDetectionStreamSettingsBuilder::_initialize(parts, status);
    _changes.initialize(_parts, use, status);
}

void tVardoChassisProgIOChangeDetectionStreamSettingsBuilder::_compile(tStatus2& status)
{
    // The readers of the ports are compiled first, because their ID and the bytes of a sample go
    // into both the event's record and the terminal. After an error neither can be relied on, so
    // nothing is filled in.
    const tPortReaders::tSource ports = _readers.compile(tPortReaders::always, 0, status);
    if (status.isError()) return;
    auto& event = _changes.event;
    event.settings.modules.combiningID = ports.id;
    event.settings.sampleBytes = ports.sampleBytes;
    _terminal = {nKVRTL100::tEnvironmentID::kernelMode(), ports.sampleBytes, event.getSettingsID(),
                 nKVEXS200::tStreamFlavor::input};
    _parts.channelGroup->setInputStreamID(event.getSettingsID(), status);

    event.settings.finite = _parts.node->isFinite();
    event.settings.samplesPerChannel = _parts.node->samplesPerChannel;
    // The commit comes last, when the event's record has its readers, its sample size and its
    // sample count.
    _changes.commit(collectEdgeMasks(_parts, status), _timing->getSegment(), status);
}

void tVardoChassisProgIOChangeDetectionStreamSettingsBuilder::addControlOperations(tStep step, tControlList& list,
                                                                                   tStatus2& status)
{
    // The base class's operations are left out, as its compile is: the records of the slots are
    // all that this stream controls.
    _changes.addControlOperations(step, list, status);
}

}
