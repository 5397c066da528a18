/*
 * Builds the kernel-mode records that read a task's ports directly, without DMA. Each port gets a
 * reader, whose widths add up to one whole sample, and a combining record joins the readers when
 * there are several. For output, the resulting source is wrapped in an input stream whose ID goes
 * to the channel group. Initialization has to come before compiling, and a terminal is offered
 * only once the stream has been added.
 */
#include "kvmiox/cdio/streamParts.h"
#include "kvmiox/talsa/dmaStreams.h"

using namespace nKVDGR100;
using nKVRTL100::tEnvironmentID;

namespace nKVMEX100
{

void tPortReaders::initialize(const tCDIOParts& parts, tStatus2& status)
{
    if (status.isError()) return;
    _parts = parts;
    _combining.initialize(*parts.task, tEnvironmentID::kernelMode(), tNarrowString(kDigCombiningReaderSupName), status);
}

// Readers are kept from one compile to the next and made on demand. The index may be at most the
// current count, since a new reader is appended at the end.
auto tPortReaders::readerAt(size_t index, tStatus2& status) -> tReader*
{
    if (status.isError()) return nullptr;
    if (index < _readers.size()) return _readers[index].get();
    std::unique_ptr<tReader> made = takeNew(new tReader, status);
    if (made)
        made->initialize(*_parts.task, tEnvironmentID::kernelMode(), tNarrowString(kImmedDigReaderSupName), status);
    if (!status.isError() && !_readers.tryAppend(std::move(made))) report(status, statuses::outOfMemory);
    return status.isError() ? nullptr : _readers.back().get();
}

tPortReaders::tSource tPortReaders::compile(tCombining combining, uint32_t leastSampleBytes, tStatus2& status)
{
    tSource source;
    auto& combined = _combining.settings.parts;
    combined.clear();
    for (const auto& port : _parts.lineTree->subdevices())
    {
        tReader* reader = readerAt(combined.size(), status);
        if (!reader) return {};
        // A reader also fills the gap up to the next port, which may begin another segment's word.
        const nKVDGX100::tSubdeviceNode* next = _parts.lineTree->subdeviceFrom(port->number + 1);
        // Say a 1-byte port is followed by another whose offset is 4: the first reader covers
        // bytes 0 to 3. If the second is the last, 1 byte wide, and at least 8 bytes are wanted,
        // it covers 4 to 7; with a minimum of 0 it covers just byte 4.
        const uint32_t end =
            next ? next->streamByteOffset : std::max(source.sampleBytes + port->byteCount(), leastSampleBytes);
        reader->settings.lines = port->lineMask;
        reader->settings.portID = port->immediateID;
        reader->settings.sampleBytes = end - source.sampleBytes;
        reader->commit(tUpdateMode::plain, status);
        combined.append({reader->getSettingsID(), reader->settings.sampleBytes});
        source = {reader->getSettingsID(), end};
    }
    if (!checkAllocation(combined, status)) return {};
    // Ports may have left the task since the last compile.
    _readers.resize(combined.size());

    // An earlier compile with more ports may have left a combining record, so it is withdrawn.
    // Without ports the source stays as it was constructed.
    if (combining == onlySeveral && combined.size() < 2)
    {
        _combining.uncommit(status);
        return source;
    }
    _combining.commit(status);
    return {_combining.getSettingsID(), source.sampleBytes};
}

void tReadBackStream::initialize(const tCDIOParts& parts, tStatus2& status)
{
    if (status.isError()) return;
    _parts = parts;
    _ports.initialize(parts, status);
    _stream.initialize(*parts.task, tEnvironmentID::kernelMode(), tNarrowString(kDigInputStreamSupName), status);
}

void tReadBackStream::compile(uint32_t wordBytes, tStatus2& status)
{
    const auto [sourceID, sampleBytes] = _ports.compile(tPortReaders::onlySeveral, wordBytes, status);
    if (status.isError()) return;
    _stream.settings.sourceID = sourceID;
    _stream.settings.sampleBytes = sampleBytes;
    _stream.commit(tUpdateMode::plain, status);
    _terminal = {tEnvironmentID::kernelMode(), sampleBytes, _stream.getSettingsID(), nKVEXS200::tStreamFlavor::input};
    _parts.channelGroup->setInputStreamID(_stream.getSettingsID(), status);
}

void tReadBackStream::addTerminal(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>& terminals, tStatus2& status) const
{
    // The list gets a pointer to the member, so this object has to outlive its use.
    if (_stream.isAdded()) terminals.add(&_terminal, status);
}

void tellOutputPacketLayout(tDMAExpert& dma, uint32_t wordBytes, tStatus2& status)
{
    tellPacketLayout(dma, wordBytes, wordBytes, status);
    // Inputs use the plain layout alone; this setting comes after it so that it holds for outputs.
    dma.set({{nKVUKPDX100::tDMASetting::packetFormat, 0x1000F}}, status);
}

}
