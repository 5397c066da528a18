// The timing controller, and the two kinds of transfer that can bring its scans from the host: a buffered stream, and
// single points. The controller finds its transfer by the IDs in its record.
#include "engines/outputController.h"

#include "engines/tScanReader.h"
#include "kvmior/records/timingEngineNames.h"
#include "kvmior/records/transferRecords.h"
#include "kvukpu/tDMAStreamSettings.h"
#include "numbers/controls.h"
#include "os/tUnscriptedAllocations.h"
#include "sim/resources.h"
#include "sim/singlePoint.h"
#include "simulatedProducts.h"

using namespace nKVMRX100;
using namespace controls::supervisor;
using nKVRTL100::iDriverProxyProvider;
using nKVSCL100::iOutputStream;
using nKVSCL100::iOutputStreamPrimitiveSupervisor;

namespace nSimulation
{
namespace
{

// The registered functions. They are in a function, because registrations run before other static objects of this file
// may exist.
auto& connectors()
{
    static std::map<std::string_view, void (*)(const tOutputStart&)> byResourceName;
    return byResourceName;
}

// The host's end of an output task: a stream that takes scans and keeps them for the engine. When the host was too slow
// and the scans ran out, the next write tells that, and so does the stop.
class tScanWriter final : public iOutputStream
{
public:
    // Begins anew without scans.
    void setUp(const tOutputRules& rules)
    {
        _rules = rules;
        _run = std::make_shared<tOutputRun>(rules);
        _isRepeat = false;
    }
    bool lacksScans() const { return _run->isEmpty() && _rules.refill != tRefill::singlePoint; }
    const tOutputRun& run() const { return *_run; }
    // Lets the engine put out the scans that are there.
    std::shared_ptr<const tOutputRun> begin(std::shared_ptr<const tEngineRun>);
    // Prepares the scans that a regenerating task has, for another start.
    void rewind();

    uint32_t write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> buffer, tStatus2&) override;
    uint32_t getRoomInScans(tStatus2&) override;

private:
    tOutputRules _rules;
    std::shared_ptr<tOutputRun> _run = std::make_shared<tOutputRun>(_rules);
    // It holds the scans of the last run, until others are written.
    bool _isRepeat = false;
};

std::shared_ptr<const tOutputRun> tScanWriter::begin(std::shared_ptr<const tEngineRun> engine)
{
    rewind();
    _isRepeat = false;
    _run->begin(std::move(engine));
    return _run;
}

void tScanWriter::rewind()
{
    if (!_run->hasBegun()) return;
    _run = std::make_shared<tOutputRun>(_run->rewound());
    _isRepeat = true;
}

uint32_t tScanWriter::write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> buffer, tStatus2& status)
{
    if (!tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (buffer.size() != uint64_t{scans} * _rules.scanBytes) report(status, statuses::internalFault);
    if (status.isError()) return 0;
    const auto guard = tSimulation::inUse()->lock();
    if (_run->hasUnderflowed())
    {
        report(status, statuses::sampleMissing);
        return 0;
    }
    if (_isRepeat && scans != 0) setUp(_rules);

    const tTime deadline = deadlineAfter(timeoutMs);
    uint32_t taken = 0;
    while (taken < scans && _run->append(buffer.subspan(size_t{taken} * _rules.scanBytes, _rules.scanBytes), deadline))
        ++taken;
    return taken;
}

uint32_t tScanWriter::getRoomInScans(tStatus2& status)
{
    if (status.isError() || !tSimulation::inUse()) return 0;
    const auto guard = tSimulation::inUse()->lock();
    return static_cast<uint32_t>(std::min<uint64_t>(_isRepeat ? _rules.capacity : _run->room(), UINT32_MAX));
}

// The primitive of a transfer. It runs only after it was committed and started, and refuses to start without scans.
class tOutputTransfer : public tSimulatedPrimitive, public iOutputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tOutputTransfer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iOutputStreamPrimitiveSupervisor>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    iOutputStream* getOutputStream(tStatus2& status) override { return status.isError() ? nullptr : &writer; }
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        writer.setUp({});
        _isStarted = false;
    }
    bool isStarted() const { return _isStarted && hasAccepted(commit); }

    tScanWriter writer;
    // Tells the timing controller, because some chassis start their engine by the transfer.
    std::function<void()> onStartOrStop;

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code != start && code != stop) return tSimulatedPrimitive::_answer(simulation, code, in);
        if (code == start && writer.lacksScans()) return {.status = statuses::sampleMissing};
        _isStarted = code == start;
        if (onStartOrStop) onStartOrStop();
        if (_isStarted) return {};
        const bool hasUnderflowed = writer.run().hasUnderflowed();
        writer.rewind();
        return {.status = hasUnderflowed ? statuses::sampleMissing : 0};
    }

    bool _isStarted = false;
};

// Plays the DMA stream of a task with a buffer on the host. Its record tells the size of a scan and of the buffer, and
// whether the buffer is repeated.
class tBufferedOutput : public tOutputTransfer
{
public:
    using tOutputTransfer::tOutputTransfer;

    void configure(tStatus2& status) override
    {
        if (const auto* record = castTo<nKVUKPRL100::tDMAStreamSettings>(getSettings(), status))
            writer.setUp({record->scanBytes(), record->bufferScans(),
                          record->regenerates() ? tRefill::regenerated : tRefill::streamed});
    }
};

// Plays the transfer of hardware-timed single points, in a controller. Its record tells the size of a scan, and the
// names by which the library finds the stream and waits for the next tick.
class tSinglePointOutput : public tOutputTransfer, iSinglePointTransfer
{
public:
    using tOutputTransfer::tOutputTransfer;
    ~tSinglePointOutput() override { withdrawSinglePointTransfer(*this); }

    void bind(iDriverProxyProvider&, tStatus2& status) override
    {
        readRecord(*this, _record, status);
        if (status.isError()) return;
        publishSinglePointTransfer(_record.link.waitSupervisorName.c_str(), *this);
        publishSinglePointTransfer(_record.link.streamSupervisorName.c_str(), *this);
    }
    void configure(tStatus2&) override { writer.setUp({.scanBytes = _record.frameBytes}); }
    void unbind(tStatus2&) override { withdrawSinglePointTransfer(*this); }

private:
    bool waitForSampleClock(uint32_t timeoutMs) override
    {
        const auto guard = tSimulation::inUse()->lock();
        const tTime deadline = deadlineAfter(timeoutMs);
        const tEdges tick = writer.run().ticks(now(), deadline, 1);
        tick.count != 0 ? waitUntil(tick.last) : runOut(deadline);
        return tick.count != 0;
    }
    iOutputStream* outputStream() override { return &writer; }

    tOutputHWTSPControllerSettings _record;
};

// Plays the timing controller. It takes its engine when it is reserved, and from then on follows its record: divisor,
// delay, number of ticks, and which transfer brings the scans.
class tOutputController : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void reserve(tStatus2&) override;
    void configure(tStatus2&) override;
    void unconfigure(tStatus2&) override;
    void unreserve(tStatus2&) override { _engine.reset(); }

private:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;
    tAnswer _changeDivisor(const tBytes& in);
    tRunPlan _plan() const;
    bool _shallRun() const;
    void _startOrStop();
    void _stop();

    iDriverProxyProvider* _runtime = nullptr;
    tOutputTimingControllerSettings _record;
    tDevice* _chassis = nullptr;
    bool _numbersEngines = false;
    uint16_t _engineNumber = 0;
    std::optional<tTimingEngine> _engine;
    std::shared_ptr<const tEngineRun> _run;

    // The primitive at the chassis's end of a transfer over USB or the network. A controller has none.
    const tSimulatedPrimitive* _endpoint = nullptr;
    tOutputTransfer* _transfer = nullptr;
    bool _isStarted = false;
    std::vector<tTerminalHold> _whileRunning;
};

void tOutputController::reserve(tStatus2& status)
{
    readRecord(*this, _record, status);
    const tGeneralIdentifier& resource = _record.controller.resource;
    const std::optional<int32_t> index = heldIndex(resource, getID());
    _chassis = index ? tSimulation::inUse()->findDevice(resource.getGUID()) : nullptr;
    const tChassisCaps* caps = _chassis && productOf(*_chassis) ? productOf(*_chassis)->chassisCaps : nullptr;
    if (!caps) report(status, statuses::notSupported);
    if (status.isError()) return;

    using namespace timingEngineNames;
    _numbersEngines = caps->engineScheme == chassisKind::controller;
    const auto names = _numbersEngines ? std::span(numberedOutput).first(caps->outputEngines)
                                       : std::span<const std::u16string_view>(namedOutput);
    if (*index < 0 || *index >= std::ssize(names) ||
        (_numbersEngines && !(_record.controller.engineMask >> *index & 1)))
    {
        report(status, statuses::deviceTaken).item(reportItem::deviceGUID, resource.getGUID());
        return;
    }
    _engineNumber = static_cast<uint16_t>(*index);
    const std::u16string_view name = names[_engineNumber];
    const auto guard = tSimulation::inUse()->lock();
    _engine.emplace(*_chassis,
                    segmentPrefix(*caps, _record.output.engineIndex) + std::string(name.begin(), name.end()));
}

void tOutputController::configure(tStatus2& status)
{
    const auto transferOf = [&](uint32_t id) {
        return castTo<tOutputTransfer>(_runtime->getPrimitiveSupervisor(id, status));
    };
    if (status.isError() || _record.output.runsOnDemand) return;
    _transfer = transferOf(_record.controller.dataID);
    tOutputDMATransferSettings endpoint;
    _endpoint = _transfer ? nullptr : readRecordOf(*_runtime, _record.controller.transferID, endpoint, status);
    for (const uint32_t id : {endpoint.dmaBufferID, endpoint.channel.dmaChannelID})
        if (_endpoint && !_transfer) _transfer = transferOf(id);
    if (_transfer) _transfer->onStartOrStop = [this] { _startOrStop(); };
}

void tOutputController::unconfigure(tStatus2& status)
{
    tSimulatedPrimitive::unconfigure(status);
    _isStarted = false;
    _stop();
    _endpoint = nullptr;
    if (_transfer) std::exchange(_transfer, nullptr)->onStartOrStop = nullptr;
}

tAnswer tOutputController::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    if (code == controls::primitive::getTimingEngine && _engine)
        return {bytesOf(_engineNumber, uint8_t{!_numbersEngines})};
    if (code == controls::primitive::setSampleClockDivisor && _engine) return _changeDivisor(in);
    if (code == start || code == stop) _isStarted = code == start;
    if (code == start) _startOrStop();
    if (code == stop || code == finishStop || code == controls::device::reportSyncLoss) _stop();
    if (code == controls::device::reportSyncLoss) return {};
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

// Changes the rate of a running task. Answers whether it took the divisor.
tAnswer tOutputController::_changeDivisor(const tBytes& in)
{
    if (in.size() != sizeof(uint32_t)) return {.status = statuses::unknownValue};
    const auto divisor = numberAt<uint32_t>(in, 0);
    if (divisor == 0) return {bytesOf(uint32_t{0})};
    _record.output.divisor = divisor;
    _engine->changeDivisor(divisor);
    return {bytesOf(uint32_t{1})};
}

tRunPlan tOutputController::_plan() const
{
    const auto& output = _record.output;
    const uint64_t fullLoops = std::max(output.loopCount, 1u) - 1;
    return {.divisor = output.divisor,
            .delayTicks = output.startDelayTicks,
            .ticks = output.continuous ? countless : fullLoops * output.samplesPerLoop + output.lastLoopSamples,
            .records = output.continuous || output.triggersOnce ? 1 : UINT32_MAX};
}

// The engine runs only when everything on its way was set up and started. In a controller a buffered transfer starts
// the engine by itself; all others wait for the start of this primitive too.
bool tOutputController::_shallRun() const
{
    const bool waitsForStart = !_numbersEngines || _record.output.singlePoint;
    return hasAccepted(commit) && hasAccepted(prepareStart) && (_isStarted || !waitsForStart) && _transfer &&
           _transfer->isStarted() && (!_endpoint || _endpoint->hasAccepted(start));
}

void tOutputController::_startOrStop()
{
    if (!_shallRun()) return _stop();
    if (!_engine || _engine->isRunning()) return;
    _run = _engine->start(_plan());
    const std::shared_ptr<const tOutputRun> run = _transfer->writer.begin(_run);
    const auto found = connectors().find(_record.controller.resource.getName().units());
    const nAllocationScript::tUnscriptedAllocations unscripted;
    if (found != connectors().end())
        found->second({*_chassis, *_runtime, _record, _engine->terminals(), run, _whileRunning});
}

void tOutputController::_stop()
{
    if (const auto run = std::exchange(_run, nullptr); run && run->ticks({}, now(), 1).count == 0)
        tellWhatIsMissing(*run);
    if (_engine) _engine->stop();
    _whileRunning.clear();
}

constexpr std::string_view controllerName = "nKVMRX100::tOutputTimingControllerSupervisor";
constexpr std::string_view singlePointName = "nKVMRX100::tOutputHWTSPControllerSupervisor";

const tPrimitiveRegistration<tOutputController, controllerName> controller;
const tPrimitiveRegistration<tBufferedOutput, nKVUKPRL100::outputStreamSupervisorClassName> bufferedOutput;
const tPrimitiveRegistration<tSinglePointOutput, singlePointName> singlePointOutput;

}

tOutputRegistration::tOutputRegistration(std::string_view resourceName, void (*connect)(const tOutputStart&))
{
    connectors()[resourceName] = connect;
}

}
