// Delta-sigma modules start converting together on a sync pulse. The chassis generates it, makes it at a given time, or
// takes it from a terminal, and holds the task's start back until the slowest module has settled. This is what input
// and output have in common of it: the attributes, the records and the routes.
#pragma once

#include "kvmior/records/digitalLineRecords.h"
#include "kvmiox/deferredRoutingStrategies.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"

namespace nKVMEX100
{

class tSyncPulse
{
public:
    // Around the installer.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tStatus2&);
    void installDefaults(tStatus2&);

    void setSegment(uint32_t segment, bool bothSegments);
    // It is asked for at a time, of a chassis that keeps time.
    bool usesTimeTrigger(tStatus2&);
    // None unless it does.
    void addTimeTriggerOperations(tStep, tControlList&, tStatus2&);

    tSettingsManager<nKVMRX100::tKMODChassisSyncPulseGeneratorSettings> generator;
    tDeferredRoutes routesToModules;
    tDeferredRoutes routesOfChassis; // onto the line, and out of the chassis
    tChassisTimeTriggerSubExpert timeTrigger{timeTriggers::syncPulse};

protected:
    ~tSyncPulse() = default;

    bool _isAtATime(tStatus2&);
    // Of the source as it was asked for: whether it stands for the chassis's generator, and which line it is.
    bool _sourceIsOnboard(tStatus2&) const;
    int32_t _lineOfSource(tStatus2&) const;
    // Whichever is free, unless the task's strategy has named one to the other chassis.
    int32_t _lineOfGenerator() const;
    // A user who names a source means its edge.
    void _chooseType(tStatus2&);
    // Has the pulse come from the generator's line, or from the time trigger.
    void _chooseDeferredSource(tStatus2&);
    void _exportFrom(tWideView line, tStatus2&);
    void _commitGenerator(tStatus2&);

    const tExpertContext* _context = nullptr;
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

    bool _isGenerated = false;
    int32_t _line = tGeneralIdentifier::anyIndex;

private:
    bool isSource(tWideView terminal, tStatus2&) const;
    template <class Test> int32_t findLine(Test) const;
};

}
