// Brings the sample clock and the arm-start trigger of a task to a counter module. The chassis's timing expert tells it
// where they come from.
#pragma once

#include "kvaqxfu/tContainerlessTimingExpert.h"
#include "kvmior/records/counterRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/ctr/tKMODCounterBaseMeasurementExpert.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/ctr/iKMODCartridgeCITimingExpert.h"
#include "kvmiox/talsa/tModuleBlocks.h"

namespace nKVMEX100
{

class tKMODCartridgeCITimingExpert final : public iKMODCartridgeCITimingExpert,
                                           public iTimingExpertWithQueryInterface,
                                           public nKVEXL200::tContainerlessTimingExpert
{
public:
    static inline tClassKey<tKMODCartridgeCITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iKMODCartridgeCITimingExpert, iTimingExpertWithQueryInterface>(this, key);
    }

    tKMODCartridgeCITimingExpert();

    void initialize(const tExpertContext&, tStatus2&);
    // Tells the timing record through which primitives it reaches the module.
    void setModuleSettingsIDs(const tModuleBlocks& blocks) { blocks.enterIDs(_controller.settings); }
    // Without counters, the expert answers for nothing but their number.
    void setChannelCounts(size_t counters, size_t statusChannels, tStatus2&);

    using tContainerlessTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& device, tStatus2&) override;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    void exportTimingAttributes(iObjectWriter& out, tStatus2& status) override
    {
        _attributes.exportUserDesiredValues(out, status);
    }
    tObject* queryInterface(const tClass&, tStatus2&) override;

    const tExpertContext& getContext() const override { return *_context; }
    bool isInTask() const override { return _isInTask; }
    void joinChassis(iTimingExpert& chassis, const tLentDeferredRoutes&, tStatus2&) override;
    void refreshTiming(tStatus2&) override;
    void forgetArmStart(tStatus2&) override;
    void setArmStartMaster(const iKMODCartridgeCITimingExpert* master) override { _master = master; }

    // The sample clock, as the counters' settings need to know it.
    tCounterClock clock() const;
    // Makes the routes and hands the records over.
    void compileTiming(tStatus2&);
    // Takes both back, when the module has lost its counters.
    void withdraw(tStatus2&);
    // Comes after compileTiming. Answers what the arm-start trigger asks of its line, if that is one of this module.
    std::optional<nKVMRX100::tCounterInput> fillArmStart(nKVMRX100::tCounterConfigurationList&, tStatus2&);
    const tCaseInsensitiveWString& armStartSource() const { return _armSource.currentValue; }

    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    bool hasChannels() const { return _channelCount.currentValue != 0; }
    // Whether the arm-start trigger comes in on a line of this module.
    bool findArmStartSourceOnModule(tStatus2&);
    void routeArmStartTrigger(tStatus2&);

    const tExpertContext* _context = nullptr;
    iTimingExpert* _chassis = nullptr;
    const iKMODCartridgeCITimingExpert* _master = nullptr;
    tDeferredRoutes* _deferredRoutes = nullptr;
    bool _isInTask = false;
    bool _hasArmStartSource = false;

    tMIOAttributeMap _attributes;
    tU32Attribute _controllerID{attributes::moduleTimingControllerSettingsID};
    tU32Attribute _channelCount{attributes::moduleChannelCount};
    tEnumAttribute _timingType{attributes::sampleTimingType};
    tTextAttribute _clockSource{attributes::sampleClockSource};
    tEnumAttribute _clockEdge{attributes::sampleClockActiveEdge};
    tDoubleAttribute _rate{attributes::sampleClockRate};
    tDoubleAttribute _highestRate{attributes::maximumSampleClockRate};
    tU32Attribute _armedByChassis{attributes::armStartFromBackplane};
    tTextAttribute _armSource{attributes::armStartTriggerDigitalSource};
    tEnumAttribute _armEdge{attributes::armStartTriggerDigitalEdge};
    tU32Attribute _armFilterEnable{attributes::armStartTriggerFilterEnable};
    tDoubleAttribute _armFilterWidth{attributes::armStartTriggerFilterMinimumPulseWidth};

    tSettingsManager<nKVMRX100::tInputTimingControllerSettings> _controller;
    tRouteSet _routes;
};

}
