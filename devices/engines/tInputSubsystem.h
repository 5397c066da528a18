// Plays a chassis's subsystem for input from modules, analog or counting: the part that ties a timing engine to the
// modules of a task. It takes an engine when it is reserved, and hands the scans to the task's transfer or to whoever
// polls it.
//
// It knows only what its record tells, what the records of the modules' primitives tell, which it finds by the IDs in
// its own, and what is routed. So a wrong record or a missing route shows as missing or wrong samples.
#pragma once

#include "engines/tInputTransfer.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "records.h"
#include "simulatedProducts.h"

namespace nSimulation
{

class tInputSubsystem : public tSimulatedPrimitive, public nKVSCL100::iInputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tInputSubsystem> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iInputStreamPrimitiveSupervisor>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void reserve(tStatus2&) override;
    void configure(tStatus2&) override;
    void unconfigure(tStatus2&) override;
    void unreserve(tStatus2&) override { _engine.reset(); }

    // Scans on demand need no transfer, so the subsystem is their stream itself.
    nKVSCL100::iInputStream* getInputStream(tStatus2& status) override { return status.isError() ? nullptr : &_polled; }

protected:
    // What the records of all kinds of input have in common.
    struct tSetup
    {
        const nKVMRX100::tTalsaAISubsystemData* data = nullptr;
        const nKVMRX100::tTimingEngineRecord* timing = nullptr;
        nKVMRX100::tSubsystemMode mode{};
        bool usesEndpoint = false;
        // The size of a scan on its way through the transfer.
        uint32_t bytesPerScan = 0;
    };

    // What the modules of a task deliver.
    struct tScans
    {
        // Fills a scan. It is null while a module isn't set up to deliver, because then no scan is ever complete.
        tScanTaker take{};
        uint32_t bytes = 0;
        // How many ticks the run has, when the modules count them in place of the engine.
        std::optional<tRunPlan> planOfModules{};
    };

    template <class Record> static tSetup setupOf(const Record& record)
    {
        const auto& subsystem = record.subsystem;
        return {&record.data, &subsystem.timing.engine, subsystem.mode, subsystem.endpoint.isUsed != 0,
                subsystem.control.bytesPerScan};
    }

    // Reads the subsystem's record.
    virtual tSetup _readSetup(tStatus2&) = 0;
    // Reads the records of the modules.
    virtual void _readModules(tStatus2&) = 0;
    virtual void _forgetModules() = 0;
    // Connects the modules, just before the engine starts.
    virtual tScans _startModules() = 0;

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
    tDevice* _chassis = nullptr;
    std::optional<tTimingEngine> _engine;
    // The signals that modules put on their terminals until the task stops.
    std::vector<tTerminalHold> _moduleSignals;

private:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;
    tRunPlan _plan() const;
    void _start();
    void _stop();

    tSetup _setup;
    tInputEngineChoice _engineChoice;
    tInputTransfer* _transfer = nullptr;
    tScanReader _polled;
};

}
