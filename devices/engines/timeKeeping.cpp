// The two units of a chassis that keeps time: one makes a pulse at a time, the other tells the time of an edge. The
// chassis counts ticks from 1970, in step with the simulation's clock.
#include "engines/tScanReader.h"
#include "kvmior/records/syncRecords.h"
#include "numbers/controls.h"
#include "records.h"
#include "sim/resources.h"
#include "simulatedProducts.h"

namespace nSimulation
{
namespace
{

using namespace controls::primitive;
using namespace controls::supervisor;

constexpr int64_t nanosecondsAtBeginning = std::chrono::nanoseconds(tSimulatedClock::firstTimeSince1970).count();

// One of several alike, each with a terminal of its own: "Timestamp3".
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
        _tick = tTime(std::chrono::nanoseconds(nanoseconds)) / ticks;
        _ticksAtBeginning = nanosecondsAtBeginning / nanoseconds * ticks;
        _index = static_cast<uint16_t>(*index);
        _terminal = &terminalOf(*chassis, std::string(resource.getName().units()) + std::to_string(_index));
    }

    tTime _tick{};
    int64_t _ticksAtBeginning = 0;
    uint16_t _index = 0;
    tSimulatedTerminal* _terminal = nullptr;
};

class tTimeTrigger : public tTimeUnit
{
public:
    explicit tTimeTrigger(std::string_view className) : tTimeUnit(className) {}

    void reserve(tStatus2& status) override
    {
        nKVMRX100::tChassisPeltoTimeTriggerSettings record;
        readRecord(*this, record, status);
        _take(record.trigger.resource, status);
        _triggerTicks = record.triggerTicks;
    }
    void unreserve(tStatus2&) override { _pulse = nullptr; }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code == getSourceIndex) return {bytesOf(_index)};
        if (code == start && _terminal) _arm();
        if (code == finishStop) _pulse = nullptr;
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    // A time that has passed never comes. A device that admits to being simulated is told none, and fires at once.
    void _arm()
    {
        const long double ticks = static_cast<long double>(_triggerTicks) - _ticksAtBeginning;
        const tTime time = _triggerTicks == 0 ? now() : timeOf(ticks * _tick.count() / tTime::period::den);
        _pulse = _terminal->drive(time == never ? nullptr : edgesAt({time, time + _tick}));
    }

    uint64_t _triggerTicks = 0;
    tTerminalHold _pulse;
};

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
        if (code == readTimestampCounters) return _awaitEdge(in);
        if (code == prepareStart) std::tie(_armed, _disarmed) = std::pair(now(), never);
        if (code == finishStop) _disarmed = now();
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    // The first since it was armed: in ticks, and in nanoseconds for a host that can't convert those.
    tAnswer _awaitEdge(const tBytes& in)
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
        const int64_t nanoseconds = std::chrono::floor<std::chrono::nanoseconds>(*edge).count();
        return {bytesOf(_ticksAtBeginning + *edge / _tick, nanosecondsAtBeginning + nanoseconds)};
    }

    tTime _armed = never;
    tTime _disarmed = never;
};

constexpr std::string_view timeTriggerName = "nKVMRX100::tChassisPeltoTimeTriggerSupervisor";
constexpr std::string_view timestampName = "nKVMRX100::tChassisPeltoTimestampSupervisor";

const tPrimitiveRegistration<tTimeTrigger, timeTriggerName> timeTrigger;
const tPrimitiveRegistration<tTimestamp, timestampName> timestamp;

}
}
