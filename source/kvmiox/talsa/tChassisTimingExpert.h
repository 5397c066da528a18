// What the timing experts of a chassis have in common, whatever they time: an engine, which the driver may choose, in
// one segment of the backplane; the routes that wait for that choice; timestamps; and what the strategies of a task
// over several chassis ask of them.
//
// Where the driver chooses, the engine is known only when the task has reserved its hardware. Until then terminals have
// a "?" in their names, and the attributes that name them ask the runtime when they are read.
#pragma once

#include "kvmiox/deferredRoutingStrategies.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"

namespace nKVMEX100
{

class tChassisTimingExpert : public virtual nKVEXL200::iTimingExpert,
                             public nKVEXL200::iSupportedSyncStrategies,
                             public nKVEXL200::iWaitForValidTimestamp,
                             public iSyncStrategyTaskInfoProvider
{
public:
    static inline tClassKey<tChassisTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;
    // Offers no strategy, as is right for a kind of task that stays within one chassis.
    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override {}
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;

    tTimeSynchronisation& timeSynchronisation() { return _timeSync; }

    // This expert only keeps the public attributes. The device expert and its transfers use them. The last four are for
    // controllers.
    tU64Attribute blockSize;
    tU32Attribute transferValue1{attributes::transferValue1};
    tU32Attribute transferValue2{attributes::transferValue2};
    tU32Attribute controllerTransferValue{attributes::controllerTransferValue};
    tU32Attribute singlePointSetting1{attributes::singlePointSetting1};
    tU32Attribute singlePointSetting2{attributes::singlePointSetting2};
    tEnumAttribute singlePointWaitMode{attributes::singlePointWaitMode};

protected:
    // The class names of the strategies that keep this kind of task in step by cables alone. A kind of task that has no
    // delta-sigma modules names only the first.
    struct tCableStrategies
    {
        const char* withoutDeltaSigma;
        const char* onlyDeltaSigma = nullptr;
        const char* mixed = nullptr;
    };

    tChassisTimingExpert(tEngineSide, const tReportPlace& unknownTimestamp);

    // Called before all else. The primitive is the one that holds the engine. Then the derived expert adds its parts
    // and their attributes.
    void _initialize(const tExpertContext&, tAttributeHash, uint32_t primitiveID, tStatus2&);
    // Gives the attributes the product's defaults and ranges. It is called when all attributes are there.
    void _install(uint32_t sheetColumn, tStatus2&);

    // Finds an attribute. It is null if the expert lacks it, or has no use for it in this task.
    iAttribute* _lookUpOwnAttribute(uint32_t id, tStatus2&);
    // Whether the attribute means anything on this chassis, such as a timestamp on one that keeps time.
    virtual bool _isAvailable(uint32_t id, tStatus2&) const;
    // Called just before an attribute is handed out, for those whose value depends on others.
    virtual void _bringUpToDate(uint32_t /*id*/, tStatus2&) {}

    // Offers the strategies that can keep modules of these kinds in step, the best first.
    void _offerStrategies(nKVEXL200::iItemAdder<tNarrowString>&, const tCableStrategies&, size_t deltaSigmaModules,
                          size_t allModules, tStatus2&) const;

    void _setSegment(uint8_t, tStatus2&);
    // The name of one of the engine's terminals. It has a "?" while the choice of the engine is left to the driver.
    tWideView _engineTerminal(tEngineSignal, tStatus2&) const;
    // The name of a terminal of this chassis with the chassis in front.
    tCaseInsensitiveWString _qualified(tWideView terminal, tStatus2&) const;
    tTerminalNameBuilder _names() const { return {*_context, _segment}; }

    // Refuses a trigger for a task without a sample clock, which nothing would start or pause.
    void _refuseUnclockedTrigger(uint32_t typeID, const tReportPlace&, tStatus2&);

    // Has the engine's number and the names of its terminals asked of the runtime when the driver chooses the engine.
    void _attachEngineRetrieval(bool driverChooses, tStatus2&);
    // Has the source of the sample clock asked of the runtime, if this engine divides the clock from its own timebase.
    void _attachSourceRetrieval(tTextAttribute& clockSource, tStatus2&);

    const tEngineSide _side;
    const tExpertContext* _context = nullptr;
    tMIOAttributeMap _attributes;
    uint8_t _segment = 0;
    tDeferredEnd _engineEnd;

    // The engine that the user asks for. The derived expert adds it to the attributes if users may choose.
    tU32Attribute _requestedEngine{attributes::requestedTimingEngine};
    tU32Attribute _engine{attributes::timingEngineInUse};
    // The primitive that holds the engine of the sample clock. In a task over several chassis it can be another
    // chassis's.
    tU32Attribute _sourceControllerID{attributes::sourceTimingControllerSettingsID};

    // Collects the routes of sample clock and triggers, into the engine and out of the chassis.
    tDeferredRoutes _triggerRoutes;
    // Collects the routes of the start trigger. They have a record of their own, since they may begin at a time
    // trigger, or at another chassis's engine.
    tDeferredRoutes _startRoutes;
    tTimeSynchronisation _timeSync;

private:
    void refreshTerminalName(iAttribute&, tStatus2&) const;

    const tReportPlace _unknownTimestamp;
    tUnknownTimingEngineDeferredRoutingRetrievalStrategy _engineRetrieval;
    bool _driverChoosesEngine = false;

    tU32Attribute _controllerID{attributes::timingControllerSettingsID};
    tU32Attribute _segmentAttribute{attributes::segmentIndex};
    tU32Attribute _watchdogFlag{attributes::watchdogTaskFlag};
};

}
