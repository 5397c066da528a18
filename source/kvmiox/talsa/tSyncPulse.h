// Delta-sigma modules start converting together on a sync pulse. The chassis generates it, makes it at a given time, or
// takes it from a terminal, and holds the task's start back until the slowest module has settled. This is what input
// and output have in common of it: the attributes, the records and the routes. The timing experts of both have one.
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
    // Called before the product's defaults and ranges are installed.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tStatus2&);
    // Called after the installer, which knows no IDs of primitives.
    void installDefaults(tStatus2&);

    void setSegment(uint32_t segment, bool bothSegments);
    void clearRoutes(tStatus2&);
    // Takes everything back, when no delta-sigma module has channels.
    void withdraw(tStatus2&);
    // Whether the pulse is to come at a time, and the chassis can do that.
    bool usesTimeTrigger(tStatus2&);
    // Adds the commands of the time trigger that makes the pulse. A pulse that doesn't come at a time adds none.
    void addTimeTriggerOperations(tStep, tControlList&, tStatus2&);

    // The primitive that sends the pulse and knows which line of the backplane it has got.
    tSettingsManager<nKVMRX100::tKMODChassisSyncPulseGeneratorSettings> generator;
    // Collects the routes from the line into the modules.
    tDeferredRoutes routesToModules;
    // Collects the routes onto the line, and from it out of the chassis.
    tDeferredRoutes routesOfChassis;
    tChassisTimeTriggerSubExpert timeTrigger{timeTriggers::syncPulse};

protected:
    ~tSyncPulse() = default;

    bool _isAtATime(tStatus2&);
    // Whether the source that was asked for stands for the chassis's own generator.
    bool _sourceIsOnboard(tStatus2&) const;
    // Which sync-pulse line the source names, or anyIndex if it is none.
    int32_t _lineOfSource(tStatus2&) const;
    // The line for the generator: whichever is free, unless the strategy of a task over several chassis has told the
    // others to listen to a certain one.
    int32_t _lineOfGenerator() const;
    // A user who names a source, but no type, means an edge of that source.
    void _chooseType(tStatus2&);
    // Has the routes of the chassis begin at the generator's line, or at a time trigger.
    void _chooseDeferredSource(tStatus2&);
    // Routes the pulse to the terminals to which the user exports it.
    void _exportFrom(tWideView line, tStatus2&);
    void _commitGenerator(tStatus2&);

    const tExpertContext* _context = nullptr;
    // The generator whose pulse the task takes. In a task over several chassis it can be another chassis's.
    tU32Attribute _sourceGeneratorID{attributes::sourceSyncPulseGeneratorSettingsID};
    tU32Attribute _generatorID{attributes::syncPulseGeneratorSettingsID};
    tEnumAttribute _type{attributes::syncPulseType};
    tTextAttribute _source{attributes::syncPulseSource};
    tTextAttribute _terminal{attributes::syncPulseTerminal};
    tTextListAttribute _exportTerminals{attributes::syncPulseExportTerminals};
    // The shortest time for which the start can be held back after the pulse, in seconds.
    tDoubleAttribute _minimumWait{attributes::syncPulseMinimumDelay};
    // How long the start is held back after the pulse, in seconds.
    tDoubleAttribute _wait{attributes::syncPulseDelay};
    // How long the slowest converters take from the pulse to their first sample, in seconds.
    tDoubleAttribute _moduleDelay{attributes::moduleDelay};
    // What is added to the delay of the modules, in seconds: by the user, or to match slower modules of other chassis.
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
