/*
 * Makes the records with which a digital task reads and writes its ports, in two steps that share
 * the line tree. First each port gets an immediate record and an ID, and its commit is listed.
 * Then the stream builder makes a reader for each port and a combining reader over them, and for
 * an output task also the writers and a splitting writer; these refer to the ports by the IDs of
 * the first step. Records keep their IDs from one compile to the next where they can, so each
 * hand-over is either a first one or a replacement. Both builders give their IDs back when they
 * are destroyed.
 */
#include "kvdgxu/settingsBuilders.h"

#include "kvaqxfu/tTerminal.h"
#include "kvdgru/digitalStreams.h"
#include "numbers/controls.h"

#include <optional>

using namespace nKVDGR100;
using namespace nKVEXS200;
using nKVDGR110::tImmedDigSettings;
using nKVRTL100::tEnvironmentID;

namespace nKVDGX100
{

PLATFORM_CLASS_KEY(tImmedDigSettingsBuilder);
PLATFORM_CLASS_KEY(iDigStreamBuilder);

namespace
{

// Hands a record over for the first time, or in place of the one that the task has under its ID.
void hand(const nKVRTL100::iPrimitiveSettings& record, std::string_view supervisor, bool isNew,
          nKVEXL200::iTaskFacade& task, tStatus2& status)
{
    // Only a new record names its supervisor. A replacement must therefore suit the supervisor
    // that its ID was added with.
    if (isNew)
        task.addPrimitiveSettings(record, supervisor, tEnvironmentID::kernelMode(), status);
    else
        task.updatePrimitiveSettings(record, tEnvironmentID::kernelMode(), 1, status);
}

}

tImmedDigSettingsBuilder::~tImmedDigSettingsBuilder()
{
    // _parts is null if initialize() hasn't succeeded, and then no port has got an ID from here.
    // Otherwise the parts must outlive this builder.
    if (!_parts) return;
    for (const auto& port : _parts->lineTree->subdevices())
        withDroppedStatus([&](tStatus2& dropped) { removeSubdevice(*port, dropped); });
}

void tImmedDigSettingsBuilder::initialize(const tDigDeviceParts& parts, std::string_view primitiveName,
                                          tStatus2& status)
{
    if (status.isError()) return;
    _parts = &parts;
    _primitiveName = primitiveName;
}

void tImmedDigSettingsBuilder::compile(tStatus2& status)
{
    if (status.isError()) return;
    for (const auto& port : _parts->lineTree->subdevices()) publish(*port, status);
    // The commits are listed by ID, so they come after the loop that gives each port one. Listing
    // appends, so without a cleared collector a second compile would list each port twice.
    _setupControlProviderExpert(status);
}

// Makes the record of a port, and hands it to the task.
void tImmedDigSettingsBuilder::publish(tSubdeviceNode& port, tStatus2& status)
{
    std::unique_ptr<tImmedDigSettings> record = status.isError() ? nullptr : _createNewSettings(status);
    if (!record) return;
    record->lines = record->claimedLines = record->directedLines = port.lineMask;
    record->hasOutputs = _parts->channelGroup->isOutput();
    for (const auto& line : port.lines)
        if (line && record->hasOutputs && !line->tristated) record->outputLines |= line->bit();
    const std::string_view supervisor = _populateIDAndAdditionalSettings(*record, port, status);

    if (port.immediateID == noRuntimePrimitiveID) port.immediateID = _parts->task->allocateRuntimePrimitiveID(status);
    record->setRuntimePrimitiveID(port.immediateID, status);
    if (status.isError()) return;
    hand(*record, supervisor, !port.immediateSettings, *_parts->task, status);
    // The record is kept only once the task has taken it. If the first hand-over fails,
    // immediateSettings stays null, and the next compile adds the record under the same ID instead
    // of updating it.
    if (!status.isError()) port.immediateSettings = std::move(record);
}

void tImmedDigSettingsBuilder::removeSubdevice(tSubdeviceNode& port, tStatus2& status)
{
    if (status.isError() || port.immediateID == noRuntimePrimitiveID) return;
    // The port loses its ID even if freeing it fails, so a second call does nothing and a later
    // compile allocates a new one.
    _parts->task->freeRuntimePrimitiveID(std::exchange(port.immediateID, noRuntimePrimitiveID), status);
    port.immediateSettings = nullptr;
}

std::unique_ptr<tImmedDigSettings> tImmedDigSettingsBuilder::_createNewSettings(tStatus2& status)
{
    return newInstanceOf<tImmedDigSettings>(staticGetClass<tImmedDigSettings>(), status);
}

std::string_view tImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(tImmedDigSettings& record,
                                                                            const tSubdeviceNode& port,
                                                                            tStatus2& status)
{
    record.resource.assign(_parts->capabilities->getDeviceGUID(), _primitiveName, static_cast<int32_t>(port.number),
                           status);
    return {};
}

void tImmedDigSettingsBuilder::_setupControlProviderExpert(tStatus2& status)
{
    for (const auto& port : _parts->lineTree->subdevices())
        _parts->collector->addCommit({port->immediateID, controls::supervisor::commit}, tPlacement::end, status);
}

namespace
{

// Builds a stream of several records: each port has a reader or writer, and another primitive puts their bytes side by
// side.
class tOnDemandStreamBuilder final : public iDigStreamBuilder
{
public:
    ~tOnDemandStreamBuilder() override
    {
        // Without initialize() there are no IDs, so the loop in withdraw() doesn't touch the null
        // _parts.
        withDroppedStatus([&](tStatus2& dropped) { withdraw(dropped); });
    }

private:
    void _initialize(const tDigDeviceParts& parts, tStatus2&) override { _parts = &parts; }

    void _compile(tStatus2& status) override
    {
        tChannelGroup& channels = *_parts->channelGroup;
        // As long as there are as many ports, each record replaces one of the last compile.
        const std::pair shape(_parts->lineTree->subdevices().size(), channels.isOutput());
        // A replacement must be of the same kind as the record before it, and the kind follows
        // from the place in _ids. With two ports, an output task has reader, reader, combining
        // reader, writer, writer, splitting writer. Another number of ports or another direction
        // would shift these, so all are withdrawn first. The first compile also comes through
        // here, with nothing to withdraw.
        if (std::exchange(_shape, shape) != shape) withdraw(status);
        _next = 0;
        // An output task gets a reader as well, so that its ports can be read back. The readers
        // come first in both directions.
        _reader = addStream(kImmedDigReaderSupName, kDigCombiningReaderSupName, tStreamFlavor::input, status);
        channels.setInputStreamID(_reader.primitiveID, status);
        if (!channels.isOutput()) return;
        _writer = addStream(kImmedDigWriterSupName, kDigSplittingWriterSupName, tStreamFlavor::output, status);
        channels.setOutputStreamID(_writer.primitiveID, status);
    }

    void _addTerminals(tTerminals& terminals, tStatus2& status) override
    {
        for (const tTerminal* terminal : {&_writer, &_reader})
            if (terminal->flavor != tStreamFlavor::none) terminals.add(terminal, status);
    }

    void withdraw(tStatus2& status)
    {
        // Each ID is freed under a status of its own, and the list is emptied whatever comes of
        // it.
        for (const uint32_t id : _ids)
            withOwnStatus(status, [&](tStatus2& own) { _parts->task->freeRuntimePrimitiveID(id, own); });
        _ids.clear();
        _reader = _writer = {};
    }

    // Makes the records of a stream, and answers its terminal.
    tTerminal addStream(std::string_view ofPort, std::string_view ofAll, tStreamFlavor flavor, tStatus2& status)
    {
        // The parts follow the order of the ports in the line tree. Two ports of 1 and 4 bytes
        // give parts of 1 and 4 bytes and a sample of 5. The combined record goes last, because it
        // lists the IDs of the others.
        tSplittingCombiningSettings all;
        tImmedDigStreamSettings one;
        uint32_t sampleBytes = 0;
        for (const auto& port : _parts->lineTree->subdevices())
        {
            one.lines = port->lineMask;
            one.portID = port->immediateID;
            one.sampleBytes = port->byteCount();
            all.parts.append({addRecord(one, ofPort, status), one.sampleBytes});
            sampleBytes += one.sampleBytes;
        }
        return {tEnvironmentID::kernelMode(), sampleBytes, addRecord(all, ofAll, status), flavor};
    }

    // Hands a record to the task, and answers its ID. The ID is kept, so that it can be given back.
    uint32_t addRecord(nKVRTL100::iPrimitiveSettings& record, std::string_view supervisor, tStatus2& status)
    {
        // Room for the ID is made before it is allocated, so that the append below needs no memory
        // and no allocated ID gets lost.
        if (!status.isError() && !_ids.reserve(_next + 1)) report(status, statuses::outOfMemory);
        const bool isNew = _next == _ids.size();
        const uint32_t id = isNew ? _parts->task->allocateRuntimePrimitiveID(status) : _ids[_next];
        if (status.isError()) return noRuntimePrimitiveID;
        record.setRuntimePrimitiveID(id, status);
        // The ID is noted before the hand-over, so that withdraw() gives it back even if the task
        // refuses the record.
        if (isNew) _ids.append(id);
        ++_next;
        hand(record, supervisor, isNew, *_parts->task, status);
        // After a failure the next compile makes all records anew.
        if (status.isError()) _shape.reset();
        return id;
    }

    const tDigDeviceParts* _parts = nullptr;
    // How many ports there are, and whether they are outputs.
    std::optional<std::pair<size_t, bool>> _shape;
    // The IDs of the records, in the order in which each compile makes them.
    tVector<uint32_t> _ids;
    // The place of the next record among these.
    size_t _next = 0;
    tTerminal _reader;
    tTerminal _writer;
};

}

void iDigStreamBuilder::initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    if (!status.isError()) _initialize(parts, status);
    // A later initialize() that fails makes the builder unusable again.
    _isInitialized = !status.isError();
}

bool iDigStreamBuilder::_isReady(tStatus2& status) const
{
    if (!_isInitialized) report(status, statuses::missingObject);
    return !status.isError();
}

void iDigStreamBuilder::compile(tStatus2& status)
{
    if (_isReady(status)) _compile(status);
}

void iDigStreamBuilder::addTerminals(tTerminals& terminals, bool& handled, tStatus2& status)
{
    if (!_isReady(status)) return;
    // The question counts as handled as soon as the builder is ready, even if adding a terminal
    // then fails.
    handled = true;
    _addTerminals(terminals, status);
}

std::unique_ptr<iDigStreamBuilder> createOnDemandStreamBuilder(tStatus2& status)
{
    return status.isError() ? nullptr : takeNew(new tOnDemandStreamBuilder, status);
}

}
