// Tells a task's filters which terminals they serve. The names of the terminals contain the task's timing engine, which
// the device picks only when the task is reserved. So this waits until configure.
#include "kvmior/primitiveQuestions.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/timingEngineNames.h"
#include "kvmior/tSupervisor.h"
#include "kvrte2u/tTerminalUtilities.h"
#include "numbers/controls.h"

namespace nKVMRX100
{
namespace
{

class tKMODDeferredFilterRouteSupervisor final : public tSupervisor<tKMODDeferredFilterRouteSettings>
{
public:
    static inline tClassKey<tKMODDeferredFilterRouteSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSupervisor>(this, key); }

    tKMODDeferredFilterRouteSupervisor() : tSupervisor(tSupervisorTraits()) {}

    // The work is done in configure. No control code is accepted, and not even one of the way down moves the state.
    void control(uint32_t, iControlParameterBlock*, iControlParameterBlock*, tStatus2& status) override
    {
        report(status, statuses::notSupported);
    }

private:
    void _onBind(iDriverProxyProvider& provider, tStatus2& status) override
    {
        _filters = provider.getPrimitiveSupervisor(_settings().filterPrimitiveID, status);
        _engine = provider.getPrimitiveSupervisor(_settings().timingEnginePrimitiveID, status);
        if (status.isError()) _onUnbind(status);
    }

    void _onUnbind(tStatus2&) override { _filters = _engine = nullptr; }

    void _onConfigure(tStatus2& status) override
    {
        const tKMODDeferredFilterRouteSettings& record = _settings();
        if (record.terminalNames.size() != record.filterIDs.size()) report(status, statuses::internalFault);
        if (!_filters) report(status, statuses::missingObject);
        const tWideView engine = record.usesInputTimingEngine ? askInputTimingEngineName(_engine, status)
                                                              : askOutputTimingEngineName(_engine, status);
        const auto terminals = nKVRTE220::tTerminalUtilitiesFactory::createTerminalUtilities(0, {}, status);
        attach([&](size_t i) { return lineOf(record.terminalNames[i], engine, *terminals, status); }, status);
    }

    // A filter without a terminal serves nobody.
    void _onUnconfigure(tStatus2& status) override
    {
        if (_filters) attach([](size_t) { return specialValue::none; }, status);
    }

    // The driver knows a terminal by its number.
    uint32_t lineOf(tCaseInsensitiveWString name, tWideView engine, const nKVRTE220::iTerminalUtilities& terminals,
                    tStatus2& status) const
    {
        timingEngineNames::replaceWildcard(name, engine);
        tGUID owner;
        tNarrowString local;
        if (checkAllocation(name, status))
            terminals.splitTerminalNameForDevice(name, _settings().deviceGUID, owner, local, status);
        return terminals.getTerminalLine(owner, local, status);
    }

    // Gives filter i the terminal terminalOf(i). The driver takes all pairs in one block, behind their count.
    template <class TerminalOf> void attach(TerminalOf terminalOf, tStatus2& status)
    {
        const tVector<uint32_t>& filterIDs = _settings().filterIDs;
        nKVRTL100::tFixedSizeControlParameterBlock pairs((1 + 2 * filterIDs.size()) * sizeof(uint32_t), status);
        writeCount(pairs.writer(), filterIDs.size(), status);
        for (size_t i = 0; i < filterIDs.size() && !status.isError(); ++i)
        {
            pairs.writeU32(terminalOf(i), status);
            pairs.writeU32(filterIDs[i], status);
        }
        controlPrimitive(_filters, controls::primitive::setFilterTerminals, &pairs, nullptr, status);
    }

    nKVRTL100::iPrimitiveSupervisor* _filters = nullptr;
    nKVRTL100::iPrimitiveSupervisor* _engine = nullptr;
};

const tRegistration<tKMODDeferredFilterRouteSupervisor> registration{"nKVMRX100::tKMODDeferredFilterRouteSupervisor"};

}
}
