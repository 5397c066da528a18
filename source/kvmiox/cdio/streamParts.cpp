#include "kvmiox/cdio/streamParts.h"

#include "kvmiox/talsa/transferChoice.h"
#include "kvukpu/tDMAExpert.h"

using namespace nKVDGR100;
using nKVRTL100::tEnvironmentID;
using nKVUKPDX100::tDMAExpert;
using nKVUKPDX100::tDMASetting;

namespace nKVMEX100
{

static void describePort(tImmedDigStreamSettings& reader, const nKVDGX100::tSubdeviceNode& port, uint32_t sampleBytes)
{
    reader.lines = port.lineMask;
    reader.portID = port.immediateID;
    reader.sampleBytes = sampleBytes;
}

void tReadBackStream::initialize(const tCDIOParts& parts, tStatus2& status)
{
    if (status.isError()) return;
    _parts = parts;
    _reader.initialize(*parts.task, tEnvironmentID::kernelMode(), tNarrowString(kImmedDigReaderSupName), status);
    _stream.initialize(*parts.task, tEnvironmentID::kernelMode(), tNarrowString(kDigInputStreamSupName), status);
}

void tReadBackStream::compile(uint32_t sampleBytes, tStatus2& status)
{
    if (status.isError()) return;
    const nKVDGX100::tSubdeviceNode* port = _parts.lineTree->subdeviceFrom(0);
    if (!port) return removeFromRuntime(status);

    describePort(_reader.settings, *port, sampleBytes);
    _stream.settings.sourceID = _reader.getSettingsID();
    _stream.settings.sampleBytes = sampleBytes;
    _reader.commit(0, status);
    _stream.commit(0, status);
    _terminal = {tEnvironmentID::kernelMode(), sampleBytes, _stream.getSettingsID(), nKVEXS200::tStreamFlavor::input};
    _parts.channelGroup->setInputStreamID(_stream.getSettingsID(), status);
}

void tReadBackStream::removeFromRuntime(tStatus2& status)
{
    _reader.uncommit(status);
    _stream.uncommit(status);
}

void tReadBackStream::addTerminal(nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>& terminals, tStatus2& status) const
{
    if (_stream.isAdded()) terminals.add(&_terminal, status);
}

void tPortReaders::initialize(const tCDIOParts& parts, tStatus2& status)
{
    if (status.isError()) return;
    _parts = parts;
    _readers.clear();
    if (!_readers.resize(parts.capabilities->getSubdevices().size())) report(status, statuses::outOfMemory);
    for (std::unique_ptr<tOwnedReader>& reader : _readers)
    {
        if (!status.isError()) reader = takeNew(new tOwnedReader, status);
        if (reader)
            reader->initialize(*parts.task, tEnvironmentID::kernelMode(), tNarrowString(kImmedDigReaderSupName),
                               status);
    }
    if (status.isError()) return _readers.clear();
    _combining.initialize(*parts.task, tEnvironmentID::kernelMode(), tNarrowString(kDigCombiningReaderSupName), status);
}

tPortReaders::tSource tPortReaders::compile(tCombining combining, tStatus2& status)
{
    for (const auto& reader : _readers) reader->uncommit(status);
    if (status.isError()) return {};

    tSource source;
    auto& combined = _combining.settings.parts;
    combined.clear();
    for (const auto& port : _parts.lineTree->subdevices())
    {
        tReader& reader = *_readers[port->number];
        describePort(reader.settings, *port, port->byteCount());
        reader.commit(0, status);
        combined.append({reader.getSettingsID(), port->byteCount()});
        source = {reader.getSettingsID(), source.sampleBytes + port->byteCount()};
    }
    checkAllocation(combined, status);

    if (combining == onlySeveral && combined.size() < 2)
    {
        _combining.uncommit(status);
        return source;
    }
    _combining.commit(1, status);
    return {_combining.getSettingsID(), source.sampleBytes};
}

void tPortReaders::removeFromRuntime(tStatus2& status)
{
    for (const auto& reader : _readers) withOwnStatus(status, [&](tStatus2& own) { reader->uncommit(own); });
    withOwnStatus(status, [&](tStatus2& own) { _combining.uncommit(own); });
}

void tellWaitMode(tDMAExpert& dma, const tCDIODeviceNode& node, tStatus2& status)
{
    setWaitKind(dma, node.waitMode, node.sleepMilliseconds, status);
}

void tellPacketLayout(tDMAExpert& dma, uint32_t wordBytes, tStatus2& status)
{
    dma.set({{tDMASetting::packetSampleBytes, wordBytes},
             {tDMASetting::packetAlignment, 4},
             {tDMASetting::packetScanBytes, wordBytes}},
            status);
}

void tellBursts(tDMAExpert& dma, tStatus2& status)
{
    dma.set({{tDMASetting::largestBurst, 255}, {tDMASetting::burstKind, 2}}, status);
}

void tellUsbRequests(tDMAExpert& dma, const tDigitalTransferSettings& transfer, tStatus2& status)
{
    dma.set({{tDMASetting::requestSize, transfer.usbRequestSize.value},
             {tDMASetting::requestCount, transfer.usbRequestCount.value}},
            status);
}

}
