// What the timing experts of a chassis have in common, whatever they time: an engine, which the driver may choose, in
// one segment of the backplane; the routes that wait for that choice; timestamps; and what the strategies of a task
// over several chassis ask of them.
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
    // None, for a kind of task that stays within one chassis.
    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override {}
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;

    tTimeSynchronisation& timeSynchronisation() { return _timeSync; }

    // Only kept for the device expert and its transfers; the last four on controllers.
    tU64Attribute blockSize;
    tU32Attribute transferValue1{attributes::transferValue1};
    tU32Attribute transferValue2{attributes::transferValue2};
    tU32Attribute controllerTransferValue{attributes::controllerTransferValue};
    tU32Attribute singlePointSetting1{attributes::singlePointSetting1};
    tU32Attribute singlePointSetting2{attributes::singlePointSetting2};
    tEnumAttribute singlePointWaitMode{attributes::singlePointWaitMode};

protected:
    // The class names of the strategies that keep this kind of task in step by cables alone. One that has no
    // delta-sigma modules names only the first.
    struct tCableStrategies
    {
        const char* withoutDeltaSigma;
        const char* onlyDeltaSigma = nullptr;
        const char* mixed = nullptr;
    };

    tChassisTimingExpert(tEngineSide, const tReportPlace& unknownTimestamp);

    // The primitive is the one that holds the engine. The derived expert adds its parts, and then installs.
    void _initialize(const tExpertContext&, tAttributeHash, uint32_t primitiveID, tStatus2&);
    void _install(uint32_t sheetColumn, tStatus2&);

    // Null for one that the expert lacks, or has no use for in this task.
    iAttribute* _lookUpOwnAttribute(uint32_t id, tStatus2&);
    virtual bool _isAvailable(uint32_t id, tStatus2&) const;
    // Before the attribute is handed out.
    virtual void _bringUpToDate(uint32_t /*id*/, tStatus2&) {}

    void _offerStrategies(nKVEXL200::iItemAdder<tNarrowString>&, const tCableStrategies&, size_t deltaSigmaModules,
                          size_t allModules, tStatus2&) const;

    void _setSegment(uint8_t, tStatus2&);
    // With "?" while the choice of the engine is left to the driver.
    tWideView _engineTerminal(tEngineSignal, tStatus2&) const;
    tCaseInsensitiveWString _qualified(tWideView terminal, tStatus2&) const;
    tTerminalNameBuilder _names() const { return {*_context, _segment}; }

    // An engine that the driver chooses has to be asked for its number and its terminals,
    void _attachEngineRetrieval(bool driverChooses, tStatus2&);
    // and for the source of a clock that it divides down itself.
    void _attachSourceRetrieval(tTextAttribute& clockSource, tStatus2&);

    const tEngineSide _side;
    const tExpertContext* _context = nullptr;
    tMIOAttributeMap _attributes;
    uint8_t _segment = 0;
    tDeferredEnd _engineEnd;

    tU32Attribute _requestedEngine{attributes::requestedTimingEngine}; // the derived expert adds it, if it offers it
    tU32Attribute _engine{attributes::timingEngineInUse};
    // In a task over several chassis, the primitive of the chassis whose clock this one takes.
    tU32Attribute _sourceControllerID{attributes::sourceTimingControllerSettingsID};

    tDeferredRoutes _triggerRoutes; // the sample clock and the triggers, into the engine and out of the chassis
    tDeferredRoutes _startRoutes;   // but for those of the start trigger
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
