#include "chassisPrimitives.h"

#include "kvmior/records/syncRecords.h"
#include "kvobxu/byteStreams.h"
#include "kvtmx5ru/tFilterLineManager.h"
#include "numbers/controls.h"
#include "records.h"
#include "sim/resources.h"
#include "sim/terminals.h"
#include "simulatedProducts.h"

using namespace nSimulation;

namespace
{

// Plays the generator that makes delta-sigma modules start in step. Its record tells whether a pulse goes out when the
// task is made ready, on which segment, and which line carries it.
class tSyncPulseGenerator final : public tSimulatedPrimitive
{
public:
    static constexpr char className[] = "nKVMRX100::tKMODChassisSyncPulseGeneratorSupervisor";
    static inline tClassKey<tSyncPulseGenerator> ___classID;

    tSyncPulseGenerator() : tSimulatedPrimitive(className) {}

    void reserve(tStatus2& status) override
    {
        readRecord(*this, _record, status);
        _line = heldIndex(_record.resource, getID());
    }
    void unreserve(tStatus2&) override
    {
        _line.reset();
        _pulse = nullptr;
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        // Asks for a pulse at any time while the task runs.
        constexpr uint32_t sendPulse = 451;
        const bool startsWithPulse = code == controls::supervisor::prepareStart && _record.generatesPulse;
        if (_line && (startsWithPulse || code == sendPulse)) _send(*simulation.findDevice(_record.resource.getGUID()));
        if (code != controls::primitive::getSyncPulseLine && code != sendPulse)
            return tSimulatedPrimitive::_answer(simulation, code, in);
        if (!_line) return {.status = statuses::notBound};
        return code == sendPulse ? tAnswer() : tAnswer{bytesOf(static_cast<uint16_t>(*_line))};
    }

    void _send(tDevice& chassis)
    {
        const std::string segment = segmentPrefix(*productOf(chassis)->chassisCaps, _record.engineIndex);
        _pulse = terminalOf(chassis, segment + "SyncPulse" + std::to_string(*_line))
                     .drive(edgesAt({now(), now() + instant}));
    }

    nKVMRX100::tKMODChassisSyncPulseGeneratorSettings _record;
    std::optional<int32_t> _line;
    tTerminalHold _pulse;
};

// Plays the timer of a slot. It only checks the commands by which it is set up: each takes an argument of its own size.
class tCartridgeTimer final : public tSimulatedPrimitive
{
public:
    static constexpr char className[] = "nKVMRX100::tKMODCartridgeTimerSupervisor";
    static inline tClassKey<tCartridgeTimer> ___classID;

    tCartridgeTimer() : tSimulatedPrimitive(className) {}

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        constexpr std::pair<uint32_t, size_t> commands[] = {{740, 1}, {743, 0}, {747, 0}, {748, 4}, {749, 4}, {750, 4}};
        for (const auto& [command, bytes] : commands)
            if (code == command) return {.status = in.size() == bytes ? 0 : statuses::unknownValue};
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }
};

// Which terminal goes through which filter. The key is the ID of the primitive and the number of the filter.
struct tFilterAttachments : iState
{
    std::map<std::pair<uint32_t, uint32_t>, uint32_t> terminals;
};

// Plays the trigger filters of the timing chip. A command attaches them to terminals, once it is known which timing
// engine the task has got.
class tFilterLines final : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tFilterLines> ___classID;

    tFilterLines() : tSimulatedPrimitive(nKVTMX5X100::filterLineSupervisorClassName) {}

    // The filters forget their terminals when they are given back.
    void unreserve(tStatus2&) override
    {
        tSimulation* simulation = tSimulation::inUse();
        if (!simulation) return;
        const auto guard = simulation->lock();
        std::erase_if(simulation->states.get<tFilterAttachments>().terminals,
                      [&](const auto& entry) { return entry.first.first == getID(); });
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code != controls::primitive::setFilterTerminals) return tSimulatedPrimitive::_answer(simulation, code, in);
        tStatus2 reading;
        nKVOBX100::tByteReader pairs(in);
        const uint64_t count = pairs.readU32(reading);
        if (reading.code() != 0 || pairs.remaining() != count * 8) return {.status = statuses::unknownValue};

        auto& terminals = simulation.states.get<tFilterAttachments>().terminals;
        while (pairs.remaining() != 0)
        {
            const uint32_t terminal = pairs.readU32(reading);
            const std::pair filter{getID(), pairs.readU32(reading)};
            if (terminal == nKVTMX5X100::noLine)
                terminals.erase(filter);
            else
                terminals[filter] = terminal;
        }
        return {};
    }
};

const tRegistration<tSyncPulseGenerator> generator{tSyncPulseGenerator::className};
const tRegistration<tCartridgeTimer> timer{tCartridgeTimer::className};
const tRegistration<tFilterLines> filters{nKVTMX5X100::filterLineSupervisorClassName};

}

std::vector<uint32_t> terminalsWithFiltersAttached(tSimulation& simulation)
{
    const auto guard = simulation.lock();
    std::vector<uint32_t> lines;
    for (const auto& [filter, terminal] : simulation.states.get<tFilterAttachments>().terminals)
        lines.push_back(terminal);
    return lines;
}
