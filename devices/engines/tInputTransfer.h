// Plays the transfer by which the scans of a clocked input task reach the host: a buffered stream, or single points.
// The primitive that has the timing engine finds it by the ID in its own record.
#pragma once

#include "engines/tScanReader.h"
#include "sim/tSimulatedPrimitive.h"

namespace nSimulation
{

class tInputTransfer : public tSimulatedPrimitive, public nKVSCL100::iInputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tInputTransfer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iInputStreamPrimitiveSupervisor>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    nKVSCL100::iInputStream* getInputStream(tStatus2& status) override { return status.isError() ? nullptr : &_reader; }
    void unconfigure(tStatus2&) override;

    // Begins to carry the scans of an engine's run. Nothing comes through unless the transfer was started, and agrees
    // with the engine on the size of a scan.
    void carry(std::shared_ptr<const tEngineRun>, tScanTaker, uint32_t scanBytes);

    // Tells whoever has the engine when the transfer starts and stops. A controller starts its engine by that.
    std::function<void(bool isStarted)> onStartOrStop;

protected:
    tAnswer _answer(tSimulation&, uint32_t code, const tBytes& in) override;

    tScanReader _reader;
    tBufferRules _rules;

private:
    bool _isStarted = false;
};

}
