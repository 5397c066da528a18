// A subsystem of a chassis that takes scans from modules, analog or counting: it takes a timing engine, and hands the
// scans to its transfer or to whoever polls it. It knows what its record and those that it names tell, and what is
// routed.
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

    // Scans on demand need no transfer.
    nKVSCL100::iInputStream* getInputStream(tStatus2& status) override { return status.isError() ? nullptr : &_polled; }

protected:
    // What the records of all kinds have.
    struct tSetup
    {
        const nKVMRX100::tTalsaAISubsystemData* data = nullptr;
        const nKVMRX100::tTimingEngineRecord* timing = nullptr;
        nKVMRX100::tSubsystemMode mode{};
        bool usesEndpoint = false;
        uint32_t bytesPerScan = 0;
    };

    struct tScans
    {
        tScanTaker take{}; // null while a module is silent
        uint32_t bytes = 0;
        std::optional<tRunPlan> planOfModules{};
    };

    template <class Record> static tSetup setupOf(const Record& record)
    {
        const auto& subsystem = record.subsystem;
        return {&record.data, &subsystem.timing.engine, subsystem.mode, subsystem.endpoint.isUsed != 0,
                subsystem.control.bytesPerScan};
    }

    virtual tSetup _readSetup(tStatus2&) = 0;
    virtual void _readModules(tStatus2&) = 0;
    virtual void _forgetModules() = 0;
    // Just before the engine starts.
    virtual tScans _startModules() = 0;

    nKVRTL100::iDriverProxyProvider* _runtime = nullptr;
    tDevice* _chassis = nullptr;
    std::optional<tTimingEngine> _engine;
    std::vector<tTerminalHold> _moduleSignals; // until it stops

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
