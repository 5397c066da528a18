// A started module, mod1, with its calibration manager.
#pragma once

#include "../module/tStartedModule.h"
#include "analogSignals.h"
#include "kvaqxfu/calibrationInterfaces.h"

#include <cmath>

using tKeysAndValues = std::initializer_list<std::pair<uint32_t, nKVVLU100::iValue>>;

inline nKVCLB110::tCalibrationContext contextOf(tKeysAndValues values)
{
    nKVCLB110::tCalibrationContext context;
    tStatus2 status;
    for (const auto& [key, value] : values) context.setValuePtr(key, value, status);
    return context;
}

// The manager has to go back to the broker while the client that offers the broker still exists.
// Hence the order: the constructor starts the module and then creates the manager, restart() ends
// the old manager before the next start, and the destructor's body runs before the base lets go of
// the client.
struct tCalibratedModule : tStartedModule
{
    explicit tCalibratedModule(const std::string& product) : tStartedModule({product}) { restart(); }
    ~tCalibratedModule() { endManager(); }

    void createManager()
    {
        auto* broker = ask<nKVCLB100::iCalibrationManagerBroker>();
        // Stays null for a module that offers no broker, and also after a start that failed;
        // collector() and the session methods need it to be set.
        manager = broker ? broker->createCalibrationManager(status) : nullptr;
    }
    void endManager()
    {
        // The pointer is cleared before the broker is called, so a further call, such as the
        // destructor's after a restart() that failed, does nothing.
        if (std::exchange(manager, nullptr))
            castTo<nKVCLB100::iCalibrationManagerBroker>(client.get())->destroyCalibrationManager(status);
    }
    void restart()
    {
        endManager();
        if (start()) createManager();
    }
    nKVCLB110::iCalibrationDataCollector& collector() { return *castTo<nKVCLB110::iCalibrationDataCollector>(manager); }

    // Fills in the token that commit() and discard() hand back. These two differ in the first
    // argument of closeSession(): 0 keeps the session's work and 1 drops it.
    void open(tWideView password = u"KV") { manager->openSession(password, token, status); }
    void commit() { manager->closeSession(0, token, status); }
    void discard() { manager->closeSession(1, token, status); }
    void givePoint(int32_t step, double reference)
    {
        collector().adjust(contextOf({{attributes::calibrationModel, 0},
                                      {attributes::calibrationStepKind, step},
                                      {attributes::calibrationReferenceValue, reference}}),
                           status);
    }

    // By a new task, on the narrowest range that holds the limit.
    double readingOf(double signal, double limit)
    {
        // The signal has to be on the channel that the task below reads, ai1 of mod1.
        setSignal(module, "ai1", nSimulation::constant(signal));
        return tTestTask(u"mod1/ai1").range(-limit, limit).read().at(0).at(0);
    }

    nKVCLB100::iCalibrationManager* manager = nullptr;
    uint32_t token = 0;
};
