// The analog-input subsystem of a chassis: it takes a timing engine, and puts the samples of its modules together into
// scans. It knows what its record and those that it names tell, and what is routed. When a module isn't set up to
// convert, no scan is ever complete; the debug output says why.
#include "analogInput/tInputModule.h"
#include "engines/tInputTransfer.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"
#include "sim/resources.h"

using namespace nKVMRX100;
using nKVRTL100::iDriverProxyProvider;

namespace nSimulation
{
namespace
{

constexpr int32_t finiteAcquisition = 2;
constexpr uint32_t firstRoutingStep = 4107;
constexpr uint32_t lastRoutingStep = 4111;

// Each segment's part of a scan starts on a word.
struct tScanLayout
{
    void append(tModuleSampler sampler, bool startsSegment)
    {
        if (startsSegment) bytes = (bytes + 3) / 4 * 4;
        const size_t offset = std::exchange(bytes, bytes + sampler.bytes());
        modules.emplace_back(offset, std::move(sampler));
    }

    void operator()(tTime tick, std::span<uint8_t> scan) const
    {
        for (const auto& [offset, sampler] : modules) sampler.sample(tick, scan.subspan(offset, sampler.bytes()));
    }

    std::vector<std::pair<size_t, tModuleSampler>> modules;
    size_t bytes = 0;
};

class tAISubsystem : public tSimulatedPrimitive, public nKVSCL100::iInputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tAISubsystem> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iInputStreamPrimitiveSupervisor>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void reserve(tStatus2&) override;
    void configure(tStatus2&) override;
    void unconfigure(tStatus2&) override;
    void unreserve(tStatus2&) override { _engine.reset(); }

    // Scans on demand need no transfer.
    nKVSCL100::iInputStream* getInputStream(tStatus2& status) override { return status.isError() ? nullptr : &_polled; }

private:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;
    void _readModules(tStatus2&);
    tRunPlan _plan() const;
    const char* _whySilent(const tInputModule&) const;
    std::optional<tScanLayout> _startModules();
    void _start();
    void _stop();

    iDriverProxyProvider* _runtime = nullptr;
    tTalsaAISubsystemSettings _record;
    tDevice* _chassis = nullptr;
    tInputEngineChoice _engineChoice;
    std::optional<tTimingEngine> _engine;

    std::vector<tInputModule> _modules; // by slot
    std::vector<tTerminalHold> _moduleSignals;
    tInputTransfer* _transfer = nullptr;
    tScanReader _polled;
};

void tAISubsystem::reserve(tStatus2& status)
{
    readRecord(*this, _record, status);
    const tGeneralIdentifier& resource = _record.data.inputSubsystem;
    const std::optional<int32_t> index = heldIndex(resource, getID());
    _chassis = index ? tSimulation::inUse()->findDevice(resource.getGUID()) : nullptr;
    if (!_chassis || !productOf(*_chassis) || !productOf(*_chassis)->aiCaps.chassis)
        report(status, statuses::notSupported);
    if (status.isError()) return;

    const auto guard = tSimulation::inUse()->lock();
    const auto choice = chooseInputEngine(*_chassis, *index, _record.subsystem.mode.segment);
    if (!choice || (_record.data.engineMask >> *index & 1) == 0)
    {
        report(status, statuses::deviceTaken).item(reportItem::deviceGUID, resource.getGUID());
        return;
    }
    _engineChoice = *choice;
    _engine.emplace(*_chassis, choice->name);
}

void tAISubsystem::configure(tStatus2& status)
{
    if (!_engine || !tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (status.isError()) return;
    const auto guard = tSimulation::inUse()->lock();
    _readModules(status);
    if (_record.subsystem.mode.transferKind == dataTransfer::polled) return;

    const tTalsaAISubsystemData& data = _record.data;
    const uint32_t id = _record.subsystem.endpoint.isUsed ? data.firstDMAResult : data.dataID;
    _transfer = castTo<tInputTransfer>(_runtime->getPrimitiveSupervisor(id, status), status);
    if (_transfer) _transfer->onStartOrStop = [this](bool isStarted) { isStarted ? _start() : _stop(); };
}

void tAISubsystem::_readModules(tStatus2& status)
{
    for (const uint32_t id : _record.data.frontEndOrCounterIDs) _modules.emplace_back(*_chassis, *_runtime, id, status);
    for (const uint32_t id : _record.data.moduleTimingControllerIDs)
    {
        tInputTimingControllerSettings timing;
        if (!readRecordOf(*_runtime, id, timing, status)) continue;
        for (tInputModule& module : _modules) module.takeTiming(timing);
    }
    std::ranges::sort(_modules, {}, [](const tInputModule& module) { return module.place().position; });
}

void tAISubsystem::unconfigure(tStatus2& status)
{
    tSimulatedPrimitive::unconfigure(status);
    _stop();
    _polled.forget();
    _modules.clear();
    if (_transfer) std::exchange(_transfer, nullptr)->onStartOrStop = nullptr;
}

tAnswer tAISubsystem::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    using namespace controls::supervisor;
    if (code == controls::primitive::getTimingEngine && _engine) return {_engineChoice.answer};
    if (code >= firstRoutingStep && code <= lastRoutingStep) return {};
    if (code == start) _start();
    if (code == stop || code == finishStop || code == controls::device::reportSyncLoss) _stop();
    if (code == controls::device::reportSyncLoss) return {};
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

tRunPlan tAISubsystem::_plan() const
{
    const tTimingEngineRecord& timing = _record.subsystem.timing.engine;
    // The usual delay only makes up for the engine's own latency.
    const uint32_t latency = productOf(*_chassis)->aiCaps.chassis->defaultDelayTicks;
    const bool isFinite = timing.acquisitionMode == finiteAcquisition && !timing.onDemand;
    return {.divisor = timing.sampleClockDivisor,
            .delayTicks = std::max(timing.sampleClockDelayTicks, latency) - latency,
            .ticks = isFinite ? timing.postTriggerCount : countless,
            .pretriggerTicks = timing.pretriggerCount};
}

const char* tAISubsystem::_whySilent(const tInputModule& module) const
{
    const tTalsaAISubsystemSettings::tSubsystemRecord& subsystem = _record.subsystem;
    const tSlotPlace& place = module.place();
    const auto& stream =
        place.segment == subsystem.mode.segment ? subsystem.ownSegmentStream : subsystem.otherSegmentStream;
    if ((stream.slotMask >> place.withinSegment & 1) == 0) return "its slot isn't in the stream";
    return module.whySilent(_engine->terminals(), subsystem.control.widestSampleBytes);
}

std::optional<tScanLayout> tAISubsystem::_startModules()
{
    tScanLayout layout;
    uint32_t segment = 0;
    for (const tInputModule& module : _modules)
    {
        if (const char* reason = _whySilent(module))
        {
            outputDebugString((module.device().name + " is silent: " + reason + "\n").c_str());
            return {};
        }
        const bool startsSegment = module.place().segment != segment;
        segment = module.place().segment;
        layout.append(module.start(_moduleSignals), startsSegment);
    }
    return layout;
}

// A chassis starts its transfer first and then the subsystem, a controller only its transfer, last.
void tAISubsystem::_start()
{
    using namespace controls::supervisor;
    if (!_engine || _engine->isRunning() || !hasAccepted(commit) || !hasAccepted(prepareStart)) return;
    const std::optional<tScanLayout> layout = _startModules();
    const bool usesTimer = _record.subsystem.timing.engine.usesTimerTimebase && !_modules.empty();
    const std::optional<tRunPlan> ofModules = usesTimer ? _modules.front().ownPlan() : std::nullopt;
    if (ofModules)
        _moduleSignals.push_back(_engine->terminals().sampleClock.connect(_modules.front().ownSampleClock(), false));
    const std::shared_ptr<const tEngineRun> run = _engine->start(ofModules.value_or(_plan()));

    const auto layoutBytes = static_cast<uint32_t>(layout ? layout->bytes : 0);
    const uint32_t scanBytes = _transfer ? _record.subsystem.control.bytesPerScan : layoutBytes;
    const bool agreesOnClock = run->ticksOnDemand() == (_record.subsystem.timing.engine.onDemand != 0);
    const tScanTaker takeScan = layout && layoutBytes <= scanBytes && agreesOnClock ? tScanTaker(*layout) : nullptr;
    if (_transfer)
        _transfer->carry(run, takeScan, scanBytes);
    else
        _polled.follow(run, takeScan, {.scanBytes = scanBytes});
}

void tAISubsystem::_stop()
{
    if (_engine) _engine->stop();
    _moduleSignals.clear();
}

constexpr std::string_view usbName = "nKVMRX100::tTalsaAISubsystemSupervisor";
constexpr std::string_view twoSegmentName = "nKVMRX100::tTovinAISubsystemSupervisor";
constexpr std::string_view networkName = "nKVMRX100::tOrlenAISubsystemSupervisor";
constexpr std::string_view controllerName = "nKVMRX100::tBrimcoAISubsystemSupervisor";

const tPrimitiveRegistration<tAISubsystem, usbName> usb;
const tPrimitiveRegistration<tAISubsystem, twoSegmentName> twoSegment;
const tPrimitiveRegistration<tAISubsystem, networkName> network;
const tPrimitiveRegistration<tAISubsystem, controllerName> controller;

}
}
