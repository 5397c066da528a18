// Nothing runs in simulated time. So the watchdog tells the outputs ahead of time when they will fall into their safe
// states, and puts that off whenever its timer is reset.
#include "watchdog.h"

#include "analogOutputs.h"
#include "digitalLines.h"
#include "kvchcu/watchdogManagerPool.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/watchdogRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "records.h"
#include "sim/resources.h"
#include "simulatedProducts.h"

using namespace nKVMRX100;
using namespace controls::primitive;
using nKVRTL100::iDriverProxyProvider;

namespace nSimulation
{
namespace
{

// The safe states that a module's outputs have been given.
struct tModuleStates
{
    // The samples of analog outputs, by channel.
    std::map<uint32_t, uint32_t> samples;
    // Which lines have a direction in the safe state, and which of these are outputs.
    uint32_t directed = 0, outputs = 0;
    // Which lines have a level in the safe state, and which of these are high.
    uint32_t written = 0, levels = 0;

    // The lines that are switched off.
    uint32_t tristated() const { return directed & ~outputs; }
};

// The watchdog of a chassis: its timer, and the safe states of all outputs.
struct tWatchdog : iState
{
    bool hasExpired() const { return now() >= deadline; }

    // Plans the moment at which all outputs fall into their safe states. The time `never` calls it off.
    void expireAt(tTime time)
    {
        deadline = time;
        for (const auto& [terminal, isHigh] : counters) terminal->overrule(time, steadyLevel(isHigh));
        for (const auto& [module, states] : modules)
        {
            for (const auto& [channel, sample] : states.samples)
                analogOutputOf(*module, channel).overrule(time, sample);
            for (const uint32_t line : linesIn((states.written | states.tristated()) & linesOf(*module).all()))
                linesOf(*module).pin(line).overrule(
                    time, states.tristated() >> line & 1 ? nullptr : steadyLevel(states.levels >> line & 1));
        }
    }

    // Takes the outputs back under the control of tasks. After an expiration, outputs and lines stay in their safe
    // states until they are written.
    void letGo()
    {
        if (hasExpired())
            for (const auto& [module, states] : modules)
            {
                linesOf(*module).write(states.written, states.levels);
                linesOf(*module).setDirections(states.directed, states.outputs);
            }
        expireAt(never);
    }

    void forget()
    {
        letGo();
        modules.clear();
        counters.clear();
        listens = false;
    }

    void listLeftovers(std::vector<std::string>& lines) const override
    {
        if (deadline != never || !modules.empty() || !counters.empty()) lines.push_back("the watchdog's states");
        if (listens || hasJoinedTask) lines.push_back("a watchdog that listens");
    }
    void deviceWasReset() override { forget(); }

    std::map<tDevice*, tModuleStates> modules;
    std::map<tSimulatedTerminal*, bool> counters;
    tTime deadline = never;
    // The watchdog is being taught the safe states.
    bool listens = false;
    // The task that is running has marked its messages as meant for the watchdog.
    bool hasJoinedTask = false;
};

// Answers where to keep what is sent to the module, or null while the watchdog isn't being taught.
tModuleStates* statesBeingLearned(tDevice& module)
{
    tDevice* chassis = tSimulation::inUse()->findDevice(module.parent);
    tWatchdog* watchdog = chassis ? &chassis->states.get<tWatchdog>() : nullptr;
    return watchdog && watchdog->listens && watchdog->hasJoinedTask ? &watchdog->modules[&module] : nullptr;
}

// Works on the watchdog of a chassis, under the simulation's lock. Does nothing when the chassis is gone.
template <class Work> void withWatchdogOf(const tGUID& guid, Work work)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    if (tDevice* chassis = simulation->findDevice(guid)) work(chassis->states.get<tWatchdog>());
}

// Plays the watchdog's timer. Its record tells the time-out in ticks, and the safe state of each counter's output.
// Starting the task winds the timer up, each reset winds it up again, and stopping the task lets it go.
class tWatchdogTimer : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        withWatchdogOf(_record.resource.getGUID(), [&](tWatchdog& watchdog) {
            if (_holdsTimer()) watchdog.forget();
        });
    }

private:
    // After a reset of the chassis, the timer may be that of another task.
    bool _holdsTimer() const { return heldIndex(_record.resource, getID()).has_value(); }

    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        using namespace controls::supervisor;
        tDevice* chassis = simulation.findDevice(_record.resource.getGUID());
        if (!chassis || !productOf(*chassis)->chassisCaps->watchdog) return {.status = statuses::notSupported};
        if (!_holdsTimer()) return tSimulatedPrimitive::_answer(simulation, code, in);
        tWatchdog& watchdog = chassis->states.get<tWatchdog>();
        switch (code)
        {
        case beginOutputStates:
        case endOutputStates: watchdog.listens = code == beginOutputStates; return {};
        case readWatchdogExpired: return {bytesOf(uint32_t{watchdog.hasExpired()})};
        case clearWatchdogExpiration:
            if (watchdog.hasExpired()) watchdog.letGo();
            [[fallthrough]];
        case resetWatchdogTimer:
            if (hasAccepted(start)) _windUp(*chassis, watchdog);
            return {};
        case commit: _learnCounters(*chassis, watchdog); break;
        case start:
            if (hasAccepted(commit)) _windUp(*chassis, watchdog);
            break;
        case stop:
            if (!watchdog.hasExpired()) watchdog.letGo();
            break;
        }
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    void _learnCounters(tDevice& chassis, tWatchdog& watchdog) const
    {
        const tVector<uint8_t>& states = _record.expiration.counterStates;
        for (size_t i = 0; i < states.size(); ++i)
            if (states[i] != counterExpiration::unchanged)
                watchdog.counters[&terminalOf(chassis, "ctr" + std::to_string(i) + "/Output")] =
                    states[i] == counterExpiration::high;
    }

    void _windUp(tDevice& chassis, tWatchdog& watchdog) const
    {
        const long double ticks = _record.expiration.timeoutTicks;
        if (ticks != 0 && !watchdog.hasExpired())
            watchdog.expireAt(now() + timeOf(ticks / productOf(chassis)->chassisCaps->watchdog->clockRate));
    }

    tKMODChassisWatchdogSettings _record;
};

// Plays the part of the chassis that keeps the messages of a task. Its record names the device; two commands tell when
// the messages are meant for the watchdog.
class tMessagePersistence : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        _join(false);
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code == joinWatchdog || code == leaveWatchdog) _join(code == joinWatchdog);
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    void _join(bool joins) const
    {
        withWatchdogOf(_record.deviceGUID, [&](tWatchdog& watchdog) { watchdog.hasJoinedTask = joins; });
    }

    tTandemMessagePersistenceSettings _record;
};

// Plays the watchdog inside a delta-sigma output module, whose record brings the safe state of each channel as a code.
// It needs the blocks of the slot only to hand these over, and then leaves them to tasks.
class tModuleWatchdog : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }

    void configure(tStatus2& status) override
    {
        tKMODCartridgeAO_DSAWatchdogSettings record;
        tKMODCartridgeMiscSettings misc;
        tKMODCartridgeProcessorSettings processor;
        tKMODCartridgeSPISettings spi;
        readRecord(*this, record, status);
        if (!readRecordOf(*_runtime, record.miscID, misc, status) ||
            !readRecordOf(*_runtime, record.processorID, processor, status) ||
            !readRecordOf(*_runtime, record.spiID, spi, status))
            report(status, statuses::unknownPrimitive);
        if (status.isError()) return;

        withWatchdogOf(record.managerPool.getGUID(), [&](tWatchdog& watchdog) {
            tDevice* chassis = tSimulation::inUse()->findDevice(record.managerPool.getGUID());
            tDevice* module = moduleAt(*chassis, static_cast<uint32_t>(spi.client.resource.getIndex()));
            const bool isReached =
                module && module->guid == record.resource.getGUID() &&
                record.managerPool.getName() == nKVCHC100::kKMODChassisWatchdogManagerPoolIdentifier &&
                misc.resolutionBits == productOf(*module)->aoCaps.module->resolution &&
                !processor.firmware.words.empty();
            for (uint32_t channel = 0; isReached && channel < record.expiration.dacCodes.size(); ++channel)
                watchdog.modules[module].samples[channel] = record.expiration.dacCodes[channel];
        });
        giveBackResource(misc.runtimeData.resource, record.miscID);
        giveBackResource(processor.runtimeData.resource, record.processorID);
        giveBackResource(spi.client.resource, record.spiID);
    }

private:
    iDriverProxyProvider* _runtime = nullptr;
};

constexpr std::string_view timerName = "nKVMRX100::tKMODChassisWatchdogSupervisor";
constexpr std::string_view persistenceName = "nKVMRX100::tTandemMessagePersistenceSupervisor";
constexpr std::string_view moduleName = "nKVMRX100::tKMODCartridgeAO_DSAWatchdogSupervisor";

const tPrimitiveRegistration<tWatchdogTimer, timerName> timer;
const tPrimitiveRegistration<tMessagePersistence, persistenceName> persistence;
const tPrimitiveRegistration<tModuleWatchdog, moduleName> moduleWatchdog;

}

void sendSample(tDevice& module, uint32_t channel, uint32_t sample)
{
    tModuleStates* states = statesBeingLearned(module);
    if (!states) return analogOutputOf(module, channel).put(sample);
    states->samples[channel] = sample;
}

void sendLevels(tDevice& module, uint32_t lines, uint32_t levels)
{
    tModuleStates* states = statesBeingLearned(module);
    if (!states) return linesOf(module).write(lines, levels);
    states->written |= lines;
    states->levels = (states->levels & ~lines) | (levels & lines);
}

void sendDirections(tDevice& module, uint32_t lines, uint32_t outputs)
{
    tModuleStates* states = statesBeingLearned(module);
    if (!states) return linesOf(module).setDirections(lines, outputs);
    states->directed |= lines;
    states->outputs = (states->outputs & ~lines) | (outputs & lines);
}

}
