/*
 * Takes a task for input from a chassis through its life: reserving picks a timing engine,
 * configuring reads the modules and finds the transfer, and a start joins them into a run. The
 * record read in reserve stays in _setup and the later steps work from it, so reserve has to come
 * first. Starts and stops come as codes to this primitive or through the transfer's callback, and
 * both ways end in _start and _stop.
 */
#include "engines/tInputSubsystem.h"

#include "numbers/controls.h"
#include "sim/resources.h"

using namespace controls::supervisor;

namespace nSimulation
{

void tInputSubsystem::reserve(tStatus2& status)
{
    _setup = _readSetup(status);
    // The record is followed before the status is looked at, so _readSetup has to set data even
    // when it reports an error.
    const tGeneralIdentifier& resource = _setup.data->inputSubsystem;
    const std::optional<int32_t> index = heldIndexAmong(resource, getID(), _setup.data->engineMask);
    _chassis = index ? tSimulation::inUse()->findDevice(resource.getGUID()) : nullptr;
    if (!_chassis || !productOf(*_chassis) || !productOf(*_chassis)->aiCaps.chassis)
        report(status, statuses::notSupported);
    if (status.isError()) return;

    const auto guard = tSimulation::inUse()->lock();
    const auto choice = chooseInputEngine(*_chassis, *index, _setup.mode.segment);
    if (!choice || (_setup.data->engineMask >> *index & 1) == 0)
    {
        report(status, statuses::deviceTaken).item(reportItem::deviceGUID, resource.getGUID());
        return;
    }
    _engineChoice = *choice;
    _engine.emplace(*_chassis, choice->name);
}

void tInputSubsystem::configure(tStatus2& status)
{
    if (!_engine || !tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (status.isError()) return;
    const auto guard = tSimulation::inUse()->lock();
    _readModules(status);
    // Here _transfer stays null, which is how _start knows that the scans go to the polled stream.
    if (_setup.mode.transferKind == dataTransfer::polled) return;

    const uint32_t id = _setup.usesEndpoint ? _setup.data->dmaBufferID : _setup.data->dataID;
    _transfer = castTo<tInputTransfer>(_runtime->getPrimitiveSupervisor(id, status), status);
    if (_transfer) _transfer->onStartOrStop = [this](bool isStarted) { isStarted ? _start() : _stop(); };
}

void tInputSubsystem::unconfigure(tStatus2& status)
{
    tSimulatedPrimitive::unconfigure(status);
    _stop();
    _polled.forget();
    _forgetModules();
    // The callback holds this object, so the transfer must not keep it once the two are parted.
    if (_transfer) std::exchange(_transfer, nullptr)->onStartOrStop = nullptr;
}

tAnswer tInputSubsystem::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    // The supervisor that routes sync pulses and triggers sends these codes between its steps. They need no answer.
    constexpr uint32_t firstRoutingStep = 4107, lastRoutingStep = 4111;
    if (code == controls::primitive::getTimingEngine && _engine) return {_engineChoice.answer};
    if (code >= firstRoutingStep && code <= lastRoutingStep) return {};
    if (code == start) _start();
    if (code == stop || code == finishStop || code == controls::device::reportSyncLoss) _stop();
    if (code == controls::device::reportSyncLoss) return {};
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

tRunPlan tInputSubsystem::_plan() const
{
    constexpr int32_t finiteAcquisition = 2;
    const nKVMRX100::tTimingEngineRecord& timing = *_setup.timing;
    // The usual delay only makes up for the engine's own latency, so only what exceeds it delays the ticks.
    const uint32_t latency = productOf(*_chassis)->aiCaps.chassis->defaultDelayTicks;
    const bool isFinite = timing.acquisitionMode == finiteAcquisition && !timing.onDemand;
    // With a latency of 3 ticks, a delay of 10 in the record gives 7, and one of 2 gives 0.
    // Without the maximum, the unsigned difference would wrap around.
    return {.divisor = timing.sampleClockDivisor,
            .delayTicks = std::max(timing.sampleClockDelayTicks, latency) - latency,
            .ticks = isFinite ? timing.postTriggerCount : countless,
            .pretriggerTicks = timing.pretriggerCount};
}

// A chassis starts its transfer first and then the subsystem; a controller starts only its transfer, last of all. So
// both events come here, and the engine starts when everything has been committed and made ready.
void tInputSubsystem::_start()
{
    if (!_engine || _engine->isRunning() || !hasAccepted(commit) || !hasAccepted(prepareStart)) return;
    const tScans scans = _startModules();
    const std::shared_ptr<const tEngineRun> run = _engine->start(scans.planOfModules.value_or(_plan()));

    const uint32_t scanBytes = _transfer ? _setup.bytesPerScan : scans.bytes;
    const bool agreesOnClock = run->ticksOnDemand() == (_setup.timing->onDemand != 0);
    // The taker is null when the modules deliver more bytes than a scan of the transfer holds, or
    // when record and run disagree on the clock. Fewer bytes are accepted: 6 fit a scan of 8.
    const tScanTaker takeScan = scans.bytes <= scanBytes && agreesOnClock ? scans.take : nullptr;
    if (_transfer)
        _transfer->carry(run, takeScan, scanBytes);
    else
        _polled.follow(run, takeScan, {.scanBytes = scanBytes});
}

void tInputSubsystem::_stop()
{
    // The engine stops first, so that the modules' signals last as long as it runs.
    if (_engine) _engine->stop();
    _moduleSignals.clear();
}

}
