// Delta-sigma modules start converting together on a sync pulse. The chassis generates it, makes it at a given time, or
// takes it from a terminal, and holds the task's start back until the slowest module has settled.
#pragma once

#include "kvmior/records/digitalLineRecords.h"
#include "kvmiox/deferredRoutingStrategies.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/ai/tAITimingParts.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"

namespace nKVMEX100
{

class tDeltaSigmaSyncPulse
{
public:
    // Around the installer.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tStatus2&);
    void installDefaults(tStatus2&);
    void setSegment(uint32_t segment, bool bothSegments);

    // These are for a task whose delta-sigma modules have channels. Where one of them has the timer that paces the
    // task, the pulse goes through that timer.
    void resolveSource(const tAITimingParts&, const iKMODCartridgeAITimingExpert* timerModule, tStatus2&);
    void chooseDeferredSource(bool usesTimer, tStatus2&);
    void commit(const tAITimingParts&, bool usesTimer, tStatus2&);

    // The added wait is in seconds.
    void mergeModuleDelays(const tAITimingParts&, double addedWait, tStatus2&);
    void distributeAddedDelay(const tAITimingParts&, tStatus2&);

    bool isAtATime(tStatus2&);
    bool isGenerated() const { return _isGenerated; }
    // The line of the backplane, with "?" unless the user has named it.
    const tCaseInsensitiveWString& terminal() const { return _terminal.currentValue; }
    // The delta-sigma modules that have channels.
    uint32_t slotMask() const { return _slotMask; }

    tSettingsManager<nKVMRX100::tKMODChassisSyncPulseGeneratorSettings> generator;
    tDeferredRoutes routesToModules;
    tDeferredRoutes routesOfChassis; // onto the line, and out of the chassis
    tChassisTimeTriggerSubExpert timeTrigger{timeTriggers::syncPulse};

private:
    void classifySource(const tAITimingParts&, tStatus2&);
    void routeGeneratedPulse(const tAITimingParts&, const tCaseInsensitiveWString& line, tStatus2&);

    tU32Attribute _sourceGeneratorID{attributes::sourceSyncPulseGeneratorSettingsID}; // may be another chassis's
    tU32Attribute _generatorID{attributes::syncPulseGeneratorSettingsID};
    tEnumAttribute _type{attributes::syncPulseType};
    tTextAttribute _source{attributes::syncPulseSource};
    tTextAttribute _terminal{attributes::syncPulseTerminal};
    tTextListAttribute _exportTerminals{attributes::syncPulseExportTerminals};
    // Seconds.
    tDoubleAttribute _minimumWait{attributes::syncPulseMinimumDelay};
    tDoubleAttribute _wait{attributes::syncPulseDelay};
    tDoubleAttribute _moduleDelay{attributes::moduleDelay};
    tDoubleAttribute _addedModuleDelay{attributes::addedModuleDelay};

    tUnknownSyncPulseDeferredRoutingRetrievalStrategy _lineRetrieval;
    tRoute _exportRoute;
    tRoute _sourceRoute;
    tSettingsManager<nKVMRX100::tKMODMultiCartridgeChangeDetectionSettings> _changeDetection;

    bool _keepsTime = false;
    bool _isGenerated = false;
    int32_t _line = tGeneralIdentifier::anyIndex;
    uint32_t _slotMask = 0;
};

}
