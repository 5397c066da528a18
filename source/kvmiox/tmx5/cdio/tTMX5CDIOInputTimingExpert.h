// The timing of digital input on the timing chip: on demand, by a sample clock, or at each change of some lines.
#pragma once

#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

namespace nKVMEX100
{

class tTMX5CDIOInputTimingExpert final : public tTMX5CDIOTimingExpert, private nKVEXL200::iAttributeRetrievalStrategy
{
public:
    static inline tClassKey<tTMX5CDIOInputTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTMX5CDIOTimingExpert>(this, key); }
    tClass getClass(tStatus2&) const override;

    tTMX5CDIOInputTimingExpert();

    void setSegment(uint8_t, bool bothSegments, tStatus2&) override;

    void setTransferID(uint32_t id) override { _controller.settings.controller.transferID = id; }
    void setDataID(uint32_t id) override { _controller.settings.controller.dataID = id; }
    // Takes the bytes of a scan. This comes before compileTiming.
    void setRawDataWidth(uint32_t bytes) { _controller.settings.timing.clock.rawDataWidth = bytes; }
    // Takes the routes of change detection back, for a task that has no use for the event.
    void releaseChangeEvent(tStatus2&);
    // Answers what compileTiming has found.
    uint32_t getPretriggerSamples() const { return _pretriggerSamples; }

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    // The device expert sets change detection up from these attributes.
    tTextListAttribute risingEdgeLines{attributes::risingEdgeLines};
    tTextListAttribute fallingEdgeLines{attributes::fallingEdgeLines};
    tU32Attribute changeDetectionFlag{attributes::changeDetectionFlag};
    tEnumAttribute exportedSignal{attributes::exportedSignal};
    tU32Attribute exportedSignalLine{attributes::exportedSignalLine};

private:
    static const tDirection input;

    const tSettingsRegistration& _controllerRecord() const override { return _controller; }
    void _bindController(tStatus2&) override;
    void _initializeParts(tStatus2&) override;
    void _finishInitialization(tStatus2&) override;
    bool _needsEngine() const override;
    void _chooseClockSource(tStatus2&) override;
    void _configureReferenceTrigger(tStatus2&) override;
    void _commitController(bool isBuffered, tStatus2&) override;
    void _withdrawController(tStatus2&) override;
    void _specifyTriggerFilters(tStatus2&) override;
    void _addRoutes(tStep, tControlList&, tStatus2&) override;
    // Asks the running task whether samples of change detection were lost.
    void retrieve(iAttribute& overflow, tStatus2&) override;

    bool detectsChanges() const { return timingType.currentValue == values::sampleTimingType::changeDetection; }
    // Brings the event to wherever it is needed: to exports, and from the other segment.
    void routeChangeEvent(tStatus2&);
    void checkSampleCount(tStatus2&);
    // Tells the stream builders the timing of the task.
    void describeStream(tStatus2&);
    void fillControllerRecord(tStatus2&);

    tSettingsManager<nKVMRX100::tTMX5InputTimingControllerSettings> _controller;
    tSettingsManager<nKVMRX100::tInputRoutableResourceSettings> _routableResource;
    tReferenceTriggerExpert _referenceTrigger;
    tOutputRouteExpert _changeExport{attributes::changeDetectionExportTerminals};
    // Brings the changes of the other backplane segment onto a line between the two.
    tRoute _changesOntoLine;
    // Brings the changes from the line between the segments into this one.
    tRoute _changesAcross;
    uint32_t _pretriggerSamples = 0;

    tU32Attribute _overflow{attributes::inputOverflow};
    tDoubleAttribute _timeout{attributes::timingTimeout};
};

}
