// The timing of one analog-input module. The user sets nothing here: the timing expert of the chassis, its parent,
// hands it the task's clock, asks what the module makes of it, and has it route that clock to its slot.
#pragma once

#include "kvaqxfu/tContainerlessTimingExpert.h"
#include "kvmiox/talsa/ai/moduleClocks/tModuleSampleClock.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

namespace nKVMEX100
{

class tKMODCartridgeAnalogTriggerSubExpert;
class tModuleBlocks;

class tKMODCartridgeAITimingExpert final : public iKMODCartridgeAITimingExpert,
                                           public nKVEXL200::tContainerlessTimingExpert
{
public:
    static inline tClassKey<tKMODCartridgeAITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iKMODCartridgeAITimingExpert>(this, key); }

    tKMODCartridgeAITimingExpert();
    ~tKMODCartridgeAITimingExpert() override;

    // Called by the module's device expert, which owns what it passes.
    void initializeForModule(const tExpertContext&, tAIScanlist&, tStatus2&);
    void setModuleSettingsIDs(const tModuleBlocks&);
    void setChannelCount(uint32_t count, tStatus2& status) { _channelCount.setValueIfChanged(count, status); }
    bool usesCartridgeTimer() const { return _usesCartridgeTimer; }
    tModuleSampleClock& sampleClock() { return *_sampleClock; }
    // Frees the module from what the last verification has left. It comes before the module verifies for itself.
    void forgetLastVerification(tStatus2&);
    // Takes back what commit has handed over, when the module has lost its channels.
    void withdraw(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

    using tContainerlessTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& device, tStatus2&) override;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    // Writes nothing, and refuses an attribute that the user has set.
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;
    tObject* queryInterface(const tClass&, tStatus2&) override;

    const tExpertContext& getContext() const override { return *_module.context; }
    bool isInTask() const override { return !_module.scanlist->empty(); }
    void joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes&, tStatus2&) override;
    bool isSlowDevice() const override { return _module.caps().isSlow; }
    void appendChannelNames(tVector<tCaseInsensitiveWString>&, tStatus2&) override;
    bool isADCTimingModeSet(tStatus2& status) override { return _module.scanlist->isADCTimingModeSet(status); }
    int32_t getFirstChannelADCTimingModeCode(bool current, tStatus2&) override;
    void setUsesCartridgeTimer(bool uses) override { _usesCartridgeTimer = uses; }
    void setAnalyzesTriggers(bool analyzes) override { _analyzesTriggers = analyzes; }
    void updateTimebaseDivisor(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void commit(tStatus2&) override;

private:
    void routeSampleClockToSlot(uint32_t engine, tStatus2&);
    void commitLentRoutes(tStatus2&);
    void fillAcquisition(const iKMODCartridgeAITimingParent::tAcquisition&, tStatus2&);

    tModuleTiming _module;
    tU32Attribute _controllerID{attributes::moduleTimingControllerSettingsID};
    tU32Attribute _channelCount{attributes::moduleChannelCount};
    tDoubleAttribute _scanRate{attributes::moduleScanRate};
    tEnumAttribute _syncRole{attributes::syncRole};

    tSettingsManager<nKVMRX100::tInputTimingControllerSettings> _controller;
    tRoute _actionBitRoute;
    // Null for a module without an analog trigger.
    std::unique_ptr<tKMODCartridgeAnalogTriggerSubExpert> _analogTrigger;
    std::unique_ptr<tModuleSampleClock> _sampleClock;
    tLentDeferredRoutes _lentRoutes;
    bool _usesCartridgeTimer = false;
    bool _analyzesTriggers = true;
};

}
