// Plays the two units of a chassis that keeps time: one makes a pulse at a given time, the other tells the time of an
// edge. The chassis counts ticks since 1970, at the pace of the simulation's clock. Its clock may be off, until the
// sync service steers it.
//
// The time of a pulse stands in the unit's record. In a task over several chassis a coordinator tells it instead, when
// all of them are ready.
#include "engines/tScanReader.h"
#include "kvmior/records/syncRecords.h"
#include "numbers/controls.h"
#include "os/thisComputer.h"
#include "records.h"
#include "sim/resources.h"
#include "sim/tSyncService.h"
#include "simulatedProducts.h"

namespace nSimulation
{
namespace
{

using namespace controls::primitive;
using namespace controls::supervisor;

constexpr int64_t nanosecondsAtBeginning = std::chrono::nanoseconds(tSimulatedClock::firstTimeSince1970).count();

// Plays the coordinator. It keeps the ticks that it was last told, for each kind of clock. A kind is known by the
// length of its ticks, as a fraction.
class tTickTargets : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tTickTargets> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    explicit tTickTargets(std::string_view className) : tSimulatedPrimitive(className) {}

    std::map<std::pair<uint32_t, uint32_t>, uint64_t> byTickRatio;

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code != sendTickTargets) return tSimulatedPrimitive::_answer(simulation, code, in);
        if (in.size() < 4 || in.size() != 4 + uint64_t{16} * numberAt<uint32_t>(in, 0))
            return {.status = statuses::unknownValue};
        byTickRatio.clear();
        for (size_t at = 4; at < in.size(); at += 16)
            byTickRatio[{numberAt<uint32_t>(in, at), numberAt<uint32_t>(in, at + 4)}] = numberAt<uint64_t>(in, at + 8);
        return {};
    }
};

// One of several alike units, each with a terminal of its own, such as "Timestamp3". Its index is that of the resource
// that the task has got.
class tTimeUnit : public tSimulatedPrimitive
{
protected:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void _take(const tGeneralIdentifier& resource, tStatus2& status)
    {
        tSimulation* simulation = tSimulation::inUse();
        tDevice* chassis = simulation ? simulation->findDevice(resource.getGUID()) : nullptr;
        const std::optional<int32_t> index = heldIndex(resource, getID());
        const nKVMRX100::tProductDescriptor* product = chassis ? productOf(*chassis) : nullptr;
        if (!index || !product || !product->chassisCaps || !product->chassisCaps->timeSync)
            report(status, statuses::notSupported);
        if (status.isError()) return;

        const auto guard = simulation->lock();
        const auto [nanoseconds, ticks] = product->chassisCaps->timeSync->tickRatio;
        _chassis = chassis;
        _tick = tTime(std::chrono::nanoseconds(nanoseconds)) / ticks;
        _ticksAtBeginning = nanosecondsAtBeginning / nanoseconds * ticks;
        _index = static_cast<uint16_t>(*index);
        _terminal = &terminalOf(*chassis, std::string(resource.getName().units()) + std::to_string(_index));
    }

    // Answers how far the chassis's clock is off. The sync service steers it while the chassis is in a sync domain.
    tTime _clockOffset(tSimulation& simulation) const
    {
        const bool isThisComputer = productOf(*_chassis)->chassisCaps->loopback;
        return simulation.states.get<tSyncService>()
            .steeredOffset(isThisComputer ? std::string(loopbackHostName) : networkAddressOf(simulation, *_chassis))
            .value_or(_chassis->clockOffset);
    }

    tDevice* _chassis = nullptr;
    // How long a tick of the chassis's clock lasts.
    tTime _tick{};
    // What the chassis's clock showed when the simulation began.
    int64_t _ticksAtBeginning = 0;
    uint16_t _index = 0;
    tSimulatedTerminal* _terminal = nullptr;
};

// Makes a pulse at the time that its record or the coordinator tells.
class tTimeTrigger : public tTimeUnit
{
public:
    explicit tTimeTrigger(std::string_view className) : tTimeUnit(className) {}

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void reserve(tStatus2& status) override
    {
        readRecord(*this, _record, status);
        _take(_record.trigger.resource, status);
        _coordinator = nullptr;
        if (const uint32_t id = _record.trigger.coordinatorID; id != nKVRTL100::noRuntimePrimitiveID)
            _coordinator = castTo<tTickTargets>(_runtime->getPrimitiveSupervisor(id, status), status);
    }
    void unreserve(tStatus2&) override { _pulse = nullptr; }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code == getSourceIndex) return {bytesOf(_index)};
        if (code == start && _terminal && !_arm(simulation)) return {.status = statuses::triggerTimePast};
        if (code == finishStop) _pulse = nullptr;
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    // Answers false for a time that is over, since it never comes. A device that admits to being simulated is told no
    // time, and fires at once.
    bool _arm(tSimulation& simulation)
    {
        const uint64_t target =
            _coordinator ? _coordinator->byTickRatio[{_record.trigger.tickNumerator, _record.trigger.tickDenominator}]
                         : _record.triggerTicks;
        const long double ticks =
            static_cast<long double>(target) - _ticksAtBeginning - _clockOffset(simulation) / _tick;
        const tTime present = now();
        const tTime time = target == 0 && !_coordinator ? present : timeOf(ticks * _tick.count() / tTime::period::den);
        if (time < present) return false;
        _pulse = _terminal->drive(time == never ? nullptr : edgesAt({time, time + _tick}));
        return true;
    }

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
    nKVMRX100::tChassisPeltoTimeTriggerSettings _record;
    tTickTargets* _coordinator = nullptr;
    tTerminalHold _pulse;
};

// Tells the time of the first edge on its terminal since it was made ready. Its record only names the resource.
class tTimestamp : public tTimeUnit
{
public:
    explicit tTimestamp(std::string_view className) : tTimeUnit(className) {}

    void reserve(tStatus2& status) override
    {
        nKVMRX100::tChassisPeltoTimestampSettings record;
        readRecord(*this, record, status);
        _take(record.resource, status);
        _armed = _disarmed = never;
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code == getDestinationIndex) return {bytesOf(_index)};
        if (code == readTimestampCounters) return _awaitEdge(simulation, in);
        if (code == prepareStart) std::tie(_armed, _disarmed) = std::pair(now(), never);
        if (code == finishStop) _disarmed = now();
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    // Waits for the edge. Answers its time in ticks, and in nanoseconds for a host that can't convert ticks.
    tAnswer _awaitEdge(tSimulation& simulation, const tBytes& in)
    {
        if (in.size() != sizeof(uint32_t) || !_terminal) return {.status = statuses::internalFault};
        const tTime deadline = deadlineAfter(numberAt<uint32_t>(in, 0));
        const auto edge = _terminal->signal().nextEdge(tEdge::rising, _armed, std::min(deadline, _disarmed));
        if (!edge)
        {
            runOut(deadline);
            return {.status = statuses::timestampNotYetValid};
        }
        waitUntil(*edge);
        const tTime stamp = *edge + _clockOffset(simulation);
        const int64_t nanoseconds = std::chrono::floor<std::chrono::nanoseconds>(stamp).count();
        return {bytesOf(_ticksAtBeginning + stamp / _tick, nanosecondsAtBeginning + nanoseconds)};
    }

    tTime _armed = never;
    tTime _disarmed = never;
};

constexpr std::string_view timeTriggerName = "nKVMRX100::tChassisPeltoTimeTriggerSupervisor";
constexpr std::string_view timestampName = "nKVMRX100::tChassisPeltoTimestampSupervisor";
constexpr std::string_view coordinatorName = "nKVMRX100::tKernelModeTimeTriggerCoordinatorSupervisor";

const tPrimitiveRegistration<tTickTargets, coordinatorName> coordinator;
const tPrimitiveRegistration<tTimeTrigger, timeTriggerName> timeTrigger;
const tPrimitiveRegistration<tTimestamp, timestampName> timestamp;

}
}
