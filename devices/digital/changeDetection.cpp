// Plays the detection of changing lines, by which a task can read whenever a line moves. Each slot has a detector of
// edges, whose record lists the lines and edges to watch. One more primitive makes the event of each segment out of
// them.
//
// In a task without a buffer that second primitive is also the task's stream: it reads the ports once for each event.
#include "digitalLines.h"
#include "engines/tScanReader.h"
#include "kvdgru/digitalStreams.h"
#include "kvfwku/parameterBlocks.h"
#include "kvmior/records/digitalLineRecords.h"
#include "numbers/controls.h"
#include "records.h"
#include "simulatedProducts.h"

using namespace nKVMRX100;
using namespace controls::supervisor;
using nKVSCL100::iInputStream;
using nKVSCL100::iInputStreamPrimitiveSupervisor;

namespace nSimulation
{
namespace
{

// The detector of one slot position.
class tSlotDetector : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tSlotDetector> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }

    uint32_t position() const { return static_cast<uint32_t>(_record.resource.getIndex()); }
    // An event for each edge that was to be watched.
    tDigitalSignal events() const { return _events; }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        tDevice* chassis = simulation.findDevice(_record.resource.getGUID());
        if (code == start && chassis && hasAccepted(commit)) _events->continueWith(_watch(*chassis));
        if (code == stop) _events->continueWith(nullptr);
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    tDigitalSignal _watch(tDevice& chassis) const
    {
        std::vector<tDigitalSignal> edges;
        for (const uint32_t line : linesIn(_record.detection.risingEdgeLines)) edges.push_back(_wire(chassis, line));
        for (const uint32_t line : linesIn(_record.detection.fallingEdgeLines))
            edges.push_back(inverted(_wire(chassis, line)));
        return anyRisingEdge(std::move(edges));
    }

    // Answers the signal of a line. The first wire of a position that takes no module is a terminal, to which the
    // events of the other segment can be routed.
    tDigitalSignal _wire(tDevice& chassis, uint32_t line) const
    {
        const tChassisCaps& caps = *productOf(chassis)->chassisCaps;
        if (tDevice* module = moduleAt(chassis, position()))
            return line < linesOf(*module).count() ? linesOf(*module).sensed(line) : steadyLevel(false);
        if (line != 0) return steadyLevel(false);
        const std::string name = segmentPrefix(caps, position() / caps.slotStride) + "Slot" +
                                 std::to_string(position() % caps.slotStride + 1) + "/Oversample";
        return {tDigitalSignal(), &terminalOf(chassis, name).signal()};
    }

    tTMX5ChangeDetectionSettings _record;
    const std::shared_ptr<tSignalHistory> _events = std::make_shared<tSignalHistory>();
};

// Joins the detectors whose IDs stand in its record. The event of each segment appears on its terminal
// "ChangeDetectionEvent".
class tChangeEvent : public tSimulatedPrimitive, public iInputStreamPrimitiveSupervisor, public iInputStream
{
public:
    static inline tClassKey<tChangeEvent> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iInputStreamPrimitiveSupervisor>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void configure(tStatus2& status) override { readRecord(*this, _record, status); }
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        _stop();
    }

    iInputStream* getInputStream(tStatus2& status) override
    {
        return _record.programmedIO && !status.isError() ? this : nullptr;
    }
    uint32_t read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t>, nKVSCL100::iReadCompletion*,
                  tStatus2&) override;
    uint32_t getAvailableScans(tStatus2&) override { return _countUnread(1) != 0; }

private:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;
    void _start(tDevice& chassis);
    void _stop();
    uint64_t _countUnread(uint64_t most) const
    {
        return _anyEvent ? _anyEvent->countEdges(tEdge::rising, _unreadFrom, now(), most).count : 0;
    }
    bool _awaitEvent(tTime deadline);

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
    tKMODMultiCartridgeChangeDetectionSettings _record;
    std::vector<tTerminalHold> _whileRunning;
    tDigitalSignal _anyEvent;
    tTime _unreadFrom{};
    uint64_t _scansTaken = 0;
    bool _hasMissedOne = false;
};

tAnswer tChangeEvent::_answer(tSimulation& simulation, uint32_t code, const tBytes& in)
{
    if (code == controls::primitive::readInputOverflow)
        return {bytesOf(uint32_t{_record.programmedIO && (_hasMissedOne || _countUnread(2) > 1)})};
    tDevice* chassis = simulation.findDevice(_record.modules.resource.getGUID());
    if (code == start && chassis && hasAccepted(commit)) _start(*chassis);
    if (code == stop) _stop();
    return tSimulatedPrimitive::_answer(simulation, code, in);
}

// Analog tasks list detectors of another kind, for their sync pulse. Those are skipped.
void tChangeEvent::_start(tDevice& chassis)
{
    const tChassisCaps& caps = *productOf(chassis)->chassisCaps;
    std::map<uint32_t, std::vector<tDigitalSignal>> bySegment;
    std::vector<tDigitalSignal> all;
    tStatus2 dropped;
    for (const uint32_t id : _record.modules.changeDetectionIDs)
        if (const auto* detector = castTo<tSlotDetector>(_runtime->getPrimitiveSupervisor(id, dropped)))
            bySegment[detector->position() / caps.slotStride].push_back(all.emplace_back(detector->events()));
    for (auto& [segment, events] : bySegment)
        _whileRunning.push_back(terminalOf(chassis, segmentPrefix(caps, segment) + "ChangeDetectionEvent")
                                    .drive(anyRisingEdge(std::move(events))));
    _anyEvent = anyRisingEdge(std::move(all));
    _unreadFrom = now();
    _scansTaken = 0;
    _hasMissedOne = false;
}

void tChangeEvent::_stop()
{
    _whileRunning.clear();
    _anyEvent = nullptr;
}

// Waits for the next event. Several that came while nobody was waiting count as one, and are remembered as an overflow.
bool tChangeEvent::_awaitEvent(tTime deadline)
{
    if (!_anyEvent || (_record.finite && _scansTaken == _record.samplesPerChannel)) return false;
    const std::optional<tTime> event = _anyEvent->nextEdge(tEdge::rising, _unreadFrom, deadline);
    if (!event)
    {
        runOut(deadline);
        return false;
    }
    waitUntil(*event);
    if (_countUnread(2) > 1) _hasMissedOne = true;
    _unreadFrom = now() + instant;
    return true;
}

uint32_t tChangeEvent::read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer, nKVSCL100::iReadCompletion*,
                            tStatus2& status)
{
    if (!tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (buffer.size() != uint64_t{scans} * _record.sampleBytes) report(status, statuses::internalFault);
    nKVRTL100::iPrimitiveSupervisor* ports = _runtime->getPrimitiveSupervisor(_record.modules.combiningID, status);
    if (!ports) report(status, statuses::unknownPrimitive);
    if (status.isError()) return 0;

    const auto guard = tSimulation::inUse()->lock();
    const tTime deadline = deadlineAfter(timeoutMs);
    uint32_t taken = 0;
    for (; taken < scans && !status.isError() && _awaitEvent(deadline); ++taken, ++_scansTaken)
    {
        nKVRTL100::tFixedSizeControlParameterBlock sample(buffer.data() + size_t{taken} * _record.sampleBytes,
                                                          _record.sampleBytes, status);
        ports->control(nKVDGR100::streamOperation::readSample, nullptr, &sample, status);
    }
    return taken;
}

constexpr std::string_view detectorName = "nKVMRX100::tKMODCartridgeChangeDetectionSupervisor";
constexpr std::string_view eventName = "nKVMRX100::tKMODMultiCartridgeChangeDetectionSupervisor";

const tPrimitiveRegistration<tSlotDetector, detectorName> detector;
const tPrimitiveRegistration<tChangeEvent, eventName> event;

}
}
