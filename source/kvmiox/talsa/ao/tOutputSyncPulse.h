// The sync pulse of an analog-output task, and the delta-sigma modules that need it. Without such a module only the
// delays are worked out.
#pragma once

#include "kvmiox/talsa/ao/moduleInterfaces.h"
#include "kvmiox/talsa/tModuleList.h"
#include "kvmiox/talsa/tSyncPulse.h"

namespace nKVMEX100
{

using tOutputModuleList = tModuleList<iKMODCartridgeAOTimingExpert>;

class tOutputSyncPulse final : public tSyncPulse
{
public:
    void initialize(const tExpertContext&, tMIOAttributeMap&, uint32_t timingControllerID, tStatus2&);
    void addModule(iKMODCartridgeAOTimingExpert&, tStatus2&);
    // The modules that need the pulse.
    const tOutputModuleList& modules() const { return _modules; }
    bool isNeeded() const { return !_modules.empty(); }
    // Whether a strategy has given the task the generator of another chassis.
    bool comesFromOtherChassis() const { return _sourceGeneratorID.state == attributeState::setByExpert; }

    // Finds out where the pulse comes from, and on which line.
    void resolveSource(int32_t syncRole, tStatus2&);
    // Takes the seconds that the slowest module needs to settle, and works out how long the start has to wait.
    void setModuleDelay(double, tStatus2&);
    // Tells a module on which line the pulse comes, and the delay of the task.
    void tellModule(iKMODCartridgeAOTimingExpert&, tStatus2&);

    // Fills the records and routes the pulse, before the transfer compiles.
    void compile(uint32_t segment, tStatus2&);
    // Hands the records over, after the transfer has compiled. Without a start trigger the engine starts when the
    // modules have settled.
    void commit(bool hasStartTrigger, tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&);

private:
    // The terminal of the line that carries the pulse. It has a "?" while the line isn't known.
    tWideView line() const;
    void checkExports(tStatus2&);

    tOutputModuleList _modules;
    // Watches the modules settle, and starts the engine then.
    tSettingsManager<nKVMRX100::tTandemKMODCartridgeSyncPulseChangeDetectionSettings> _settling;
    double _delay = 0;
};

}
