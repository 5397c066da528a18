// What the timing experts of analog and counter input have in common: an input engine of the chassis, which the driver
// may choose, its triggers and timestamps, and the answers about the attributes of the chassis and its modules.
#pragma once

#include "kvaqxfu/tContainerlessTimingExpert.h"
#include "kvmiox/deferredRoutingStrategies.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/input/tChassisTriggers.h"
#include "kvmiox/talsa/input/tInputAcquisition.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"

namespace nKVMRX100
{
struct tTalsaAISubsystemData;
struct tWordsAndFlagRecord;
}

namespace nKVMEX100
{

class tInputSampleClock;

class tChassisInputTimingExpert : public iKMODChassisInputTimingExpert,
                                  public nKVEXL200::tContainerlessTimingExpert,
                                  public nKVEXL200::iSupportedSyncStrategies,
                                  public nKVEXL200::iWaitForValidTimestamp,
                                  public iSyncStrategyTaskInfoProvider
{
public:
    static inline tClassKey<tChassisInputTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    virtual void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&) = 0;

    // The device expert puts those of the subsystem between the two pieces of a list.
    virtual void addCommitControlOperations(tControlList&, tStatus2&) = 0;
    virtual void addLastCommitControlOperations(tControlList&, tStatus2&) {}
    virtual void addStartControlOperations(tControlList&, tStatus2&);
    void addLastStartControlOperations(tControlList&, tStatus2&);
    virtual void addStopControlOperations(tControlList&, tStatus2&) {}
    virtual void addPostStopControlOperations(tControlList&, tStatus2&) = 0;
    virtual void addUncommitControlOperations(tControlList&, tStatus2&) = 0;

    uint32_t getPretriggerSampleCount(tStatus2&);
    bool isUntriggeredSampleClockTiming(tStatus2&);
    tTimeSynchronisation& timeSynchronisation() { return _timeSync; }
    // All attributes as they stand, also those that queryTimingAttributePtr hides or works out first.
    tMIOAttributeMap& attributeMap() { return _attributes; }

    using tContainerlessTimingExpert::queryTimingAttributePtr;
    // Of the chassis or the module that has this name.
    iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& device, tStatus2&) override;
    // One that only a module has is an error.
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;

    uint64_t getInputBlockSize(tStatus2&) override;
    bool isEndless(tStatus2&) override;
    uint32_t getTimingEngineIndex(tStatus2&) override;
    uint8_t getSegmentIndex() const override { return _segment; }
    int32_t getReferenceTriggerType(tStatus2&) override;

    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;

protected:
    explicit tChassisInputTimingExpert(const nKVEXL200::tContainerRefusals& refusals)
        : tContainerlessTimingExpert(refusals)
    {}

    // The derived expert goes on with the triggers, the time synchronisation and the installer, and then publishes.
    void _initialize(const tExpertContext&, tAttributeHash, uint32_t subsystemID, tFilterLines&, tStatus2&);
    void _publishIDs(uint32_t subsystemID, tStatus2&);
    bool _checkInitialized(tStatus2&) const;
    void _addModule(iTimingExpert&, tStatus2&);

    virtual bool _isAvailable(uint32_t id, tStatus2&) const;
    // Before the attribute is handed out.
    virtual void _bringUpToDate(uint32_t /*id*/, tStatus2&) {}

    // Tells _segment to all that depend on it.
    void _followSegment(tInputSampleClock&, nKVMRX100::tTimingEngineRecord&, nKVMRX100::tWordsAndFlagRecord&,
                        bool bothSegments, tStatus2&);
    // Unless it is set: clocked when a rate was asked for.
    void _defaultTimingType(f64k requestedRate, tStatus2&);
    // Where the choice of the engine is left to the driver, it has to be asked for the engine's terminals.
    void _attachEngineRetrieval(tStatus2&);
    // And for the source of a clock that the engine divides down itself.
    void _attachSourceRetrieval(tTextAttribute& clockSource, tStatus2&);
    void _fillRecord(nKVMRX100::tTimingEngineRecord&, nKVMRX100::tTalsaAISubsystemData&, tStatus2&);

    const tExpertContext* _context = nullptr;
    tFilterLines* _filterLines = nullptr;
    tMIOAttributeMap _attributes;
    uint8_t _segment = 0;

    tU32Attribute _requestedEngine{attributes::requestedTimingEngine};
    tU32Attribute _engine{attributes::timingEngineInUse};
    // For the strategies of a task over several chassis.
    tU32Attribute _sourceSubsystemID{attributes::sourceTimingControllerSettingsID};

    // These stand before the parts whose routes they collect.
    tDeferredRoutes _triggerRoutes; // the sample clock and the triggers into the engine, the triggers out of it
    tDeferredRoutes _startRoute;

    tInputAcquisition _acquisition;
    tChassisTriggers _triggers;
    tTimeSynchronisation _timeSync;

private:
    iAttribute* lookUpOwnAttribute(uint32_t id, tStatus2&);

    tVector<iTimingExpert*> _moduleExperts;
    tUnknownTimingEngineDeferredRoutingRetrievalStrategy _engineRetrieval{tEngineSide::input};

    tU32Attribute _subsystemID{attributes::timingControllerSettingsID};
    tU32Attribute _exportedSignalLine{attributes::exportedSignalLine};
    tEnumAttribute _exportedSignal{attributes::exportedSignal};
    // Only kept for the device expert and its transfers; the last on controllers.
    tU32Attribute _watchdogFlag{attributes::watchdogTaskFlag};
    tU64Attribute _inputBlockSize{attributes::inputBlockSize};
    tU32Attribute _transferValue1{attributes::transferValue1};
    tU32Attribute _transferValue2{attributes::transferValue2};
    tU32Attribute _controllerTransferValue{attributes::controllerTransferValue};
};

}
