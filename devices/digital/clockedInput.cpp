// Plays the timing controller of clocked digital input. It takes one of the chassis's timing engines, and at each tick
// it reads the lines of the slots in its stream. Its record tells the divisor, the number of samples, and which
// transfer brings them to the host. In a task that detects changes, their event is routed to the sample clock.
#include "digital/ports.h"
#include "engines/tInputTransfer.h"
#include "kvmior/records/timingRecords.h"
#include "kvmior/records/transferRecords.h"
#include "numbers/controls.h"
#include "os/tUnscriptedAllocations.h"
#include "sim/resources.h"
#include "simulatedProducts.h"

using namespace nKVMRX100;
using namespace controls::supervisor;

namespace nSimulation
{
namespace
{

constexpr int32_t finiteAcquisition = 2;

// Writes the levels of all lines at a tick into a scan.
void takeScan(const tLineLayout& layout, tTime tick, std::span<uint8_t> scan)
{
    for (const tStreamedLines& port : layout.modules)
    {
        const uint32_t levels = port.module->sensedAt(tick);
        for (uint32_t byte = 0; 8 * byte < port.module->count(); ++byte)
            scan[port.byteOffset + byte] = static_cast<uint8_t>(levels >> 8 * byte);
    }
}

class tInputController : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void reserve(tStatus2&) override;
    void configure(tStatus2&) override;
    void unconfigure(tStatus2&) override;
    void unreserve(tStatus2&) override { _engine.reset(); }

private:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;
    tRunPlan _plan() const;
    void _start();
    void _stop();

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
    tTMX5InputTimingControllerSettings _record;
    tDevice* _chassis = nullptr;
    tInputEngineChoice _engineChoice;
    std::optional<tTimingEngine> _engine;

    // The primitive at the chassis's end of a transfer over USB or the network. A controller has none.
    const tSimulatedPrimitive* _endpoint = nullptr;
    tInputTransfer* _transfer = nullptr;
};

void tInputController::reserve(tStatus2& status)
{
    readRecord(*this, _record, status);
    const tGeneralIdentifier& resource = _record.controller.resource;
    const std::optional<int32_t> index = heldIndex(resource, getID());
    _chassis = index ? tSimulation::inUse()->findDevice(resource.getGUID()) : nullptr;
    if (!_chassis || !productOf(*_chassis) || !productOf(*_chassis)->cdioCaps) report(status, statuses::notSupported);
    if (status.isError()) return;

    const auto guard = tSimulation::inUse()->lock();
    const auto choice = chooseInputEngine(*_chassis, *index, _record.timing.engineIndex);
    if (!choice || (_record.controller.engineMask >> *index & 1) == 0)
    {
        report(status, statuses::deviceTaken).item(reportItem::deviceGUID, resource.getGUID());
        return;
    }
    _engineChoice = *choice;
    _engine.emplace(*_chassis, choice->name);
}

void tInputController::configure(tStatus2& status)
{
    const auto transferOf = [&](uint32_t id) {
        return castTo<tInputTransfer>(_runtime->getPrimitiveSupervisor(id, status));
    };
    if (status.isError()) return;
    _transfer = transferOf(_record.controller.dataID);
    tTMX5InputDMATransferSettings endpoint;
    _endpoint = _transfer ? nullptr : readRecordOf(*_runtime, _record.controller.transferID, endpoint, status);
    if (_endpoint) _transfer = transferOf(endpoint.channel.dmaChannelID);
    // In a controller a buffered transfer starts the engine by itself.
    if (_transfer && !_endpoint && !_record.timing.singlePoint)
        _transfer->onStartOrStop = [this](bool isStarted) { isStarted ? _start() : _stop(); };
}

void tInputController::unconfigure(tStatus2& status)
{
    tSimulatedPrimitive::unconfigure(status);
    _stop();
    _endpoint = nullptr;
    if (_transfer) std::exchange(_transfer, nullptr)->onStartOrStop = nullptr;
}

tAnswer tInputController::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    if (code == controls::primitive::getTimingEngine && _engine) return {_engineChoice.answer};
    if (code == start) _start();
    if (code == stop || code == finishStop || code == controls::device::reportSyncLoss) _stop();
    if (code == controls::device::reportSyncLoss) return {};
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

tRunPlan tInputController::_plan() const
{
    const auto& timing = _record.timing;
    const bool isFinite = timing.acquisitionMode == finiteAcquisition;
    return {.divisor = timing.divisor,
            .delayTicks = timing.startDelayTicks,
            .ticks = isFinite ? timing.postTriggerCount : countless,
            .pretriggerTicks = timing.pretriggerCount,
            .records = isFinite && timing.retriggerable ? UINT32_MAX : 1};
}

void tInputController::_start()
{
    if (!_engine || _engine->isRunning() || !_transfer || !hasAccepted(commit) || !hasAccepted(prepareStart)) return;
    const nAllocationScript::tUnscriptedAllocations unscripted;
    const std::optional<tLineLayout> layout = layOutLines({*_chassis, *_runtime, _engine->terminals(), false});
    tScanTaker taker;
    if (layout && (!_endpoint || _endpoint->hasAccepted(start)))
        taker = [lines = *layout](tTime tick, std::span<uint8_t> scan) { takeScan(lines, tick, scan); };
    _transfer->carry(_engine->start(_plan()), taker, static_cast<uint32_t>(layout ? layout->bytes : 0));
}

void tInputController::_stop()
{
    if (_engine) _engine->stop();
}

constexpr std::string_view controllerName = "nKVMRX100::tTMX5InputTimingControllerSupervisor";

const tPrimitiveRegistration<tInputController, controllerName> controller;

}
}
