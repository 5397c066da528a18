// The sync pulse of an analog-output task, and the delta-sigma modules that need it. Without such a module only the
// delays are worked out.
#pragma once

#include "kvmiox/talsa/ao/moduleInterfaces.h"
#include "kvmiox/talsa/tSyncPulse.h"

namespace nKVMEX100
{

using tOutputModuleList = tVector<iKMODCartridgeAOTimingExpert*>;

class tOutputSyncPulse final : public tSyncPulse
{
public:
    void initialize(const tExpertContext&, tMIOAttributeMap&, uint32_t timingControllerID, tStatus2&);
    void addModule(iKMODCartridgeAOTimingExpert&, tStatus2&);
    // Those that need the pulse.
    const tOutputModuleList& modules() const { return _modules; }
    bool isNeeded() const { return !_modules.empty(); }
    // A strategy has given the task the generator of another chassis.
    bool comesFromOtherChassis() const { return _sourceGeneratorID.state == attributeState::setByExpert; }

    void resolveSource(int32_t syncRole, tStatus2&);
    // Takes the seconds that the slowest module needs to settle.
    void setModuleDelay(double, tStatus2&);
    void tellModule(iKMODCartridgeAOTimingExpert&, tStatus2&);

    // Around the transfer's compile. Without a start trigger the engine starts when the modules have settled.
    void compile(uint32_t segment, tStatus2&);
    void commit(bool hasStartTrigger, tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&);

private:
    tWideView line() const;

    tOutputModuleList _modules;
    tSettingsManager<nKVMRX100::tTandemKMODCartridgeSyncPulseChangeDetectionSettings> _settling;
    double _delay = 0;
};

}
