// The watchdog of a chassis. Nothing runs in simulated time, so it tells the outputs ahead of time when they will fall
// into their states, and puts that off whenever its timer is reset.
#include "watchdog.h"

#include "analogOutputs.h"
#include "digitalLines.h"
#include "kvchcu/watchdogManagerPool.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/watchdogRecords.h"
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

struct tModuleStates
{
    std::map<uint32_t, uint32_t> samples; // by channel
    uint32_t directed = 0, outputs = 0;
    uint32_t written = 0, levels = 0;

    uint32_t tristated() const { return directed & ~outputs; }
};

struct tWatchdog : iState
{
    bool hasExpired() const { return now() >= deadline; }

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

    // Outputs and lines that have fallen stay there until they are written.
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
    bool listens = false;
    bool hasJoinedTask = false;
};

tModuleStates* statesBeingLearned(tDevice& module)
{
    tDevice* chassis = tSimulation::inUse()->findDevice(module.parent);
    tWatchdog* watchdog = chassis ? &chassis->states.get<tWatchdog>() : nullptr;
    return watchdog && watchdog->listens && watchdog->hasJoinedTask ? &watchdog->modules[&module] : nullptr;
}

// Does nothing when the chassis is gone.
template <class Work> void withWatchdogOf(const tGUID& guid, Work work)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    if (tDevice* chassis = simulation->findDevice(guid)) work(chassis->states.get<tWatchdog>());
}

class tWatchdogTimer : public tSimulatedPrimitive
{
public:
    using tSimulatedPrimitive::tSimulatedPrimitive;

    void configure(tStatus2& status) override { readRecord(*this, _record, status); }
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        withWatchdogOf(_record.resource.getGUID(), [](tWatchdog& watchdog) { watchdog.forget(); });
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        using namespace controls::supervisor;
        tDevice* chassis = simulation.findDevice(_record.resource.getGUID());
        if (!chassis || !productOf(*chassis)->chassisCaps->watchdog) return {.status = statuses::notSupported};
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

// Marks the messages of its task as meant for the watchdog.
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

// Hands a delta-sigma module its codes. It needs the blocks of the slot only for that, and then leaves them to tasks.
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
