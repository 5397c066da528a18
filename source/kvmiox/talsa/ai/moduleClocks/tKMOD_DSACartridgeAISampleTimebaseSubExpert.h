// The oversample clock of a delta-sigma module. The module either puts its own onto its slot's ExportOversample line,
// as the master of a task's timebase, or takes that of a chassis or of another module from there.
#pragma once

#include "kvmiox/talsa/ai/moduleClocks/tModuleSampleClock.h"

namespace nKVMEX100
{

class tKMOD_DSACartridgeAISampleTimebaseSubExpert
{
public:
    explicit tKMOD_DSACartridgeAISampleTimebaseSubExpert(tModuleTiming& module) : _module(module) {}

    void initialize(tStatus2&);
    // Takes the module's own clock for its source, unless the chassis has chosen one.
    void prepare(tStatus2&);
    double getTimebaseRate(tStatus2& status) { return _rate.getValue(status); }
    void commit(tStatus2&);
    void release(tStatus2& status) { _routes.release(status); }
    const tRouteSet& routes() const { return _routes; }

private:
    // A module with a reference clock has a second pair of source and rate for it.
    bool hasReferenceClock() const { return _module.timebase().singleReference; }
    tTextAttribute& sourceInUse() { return hasReferenceClock() ? _referenceSource : _source; }
    // The terminal on which the module offers its timebase.
    tWideView ownTerminal() const;
    // Sets the active edge, unless the user has.
    void preferEdge(int32_t edge, tStatus2&);

    struct tTerminal;
    tTerminal split(tWideView fullName, tStatus2&) const;
    void chooseHighFrequencyPath(tCaseInsensitiveWString& source, tCaseInsensitiveWString& line, tStatus2&);
    bool adaptSource(tCaseInsensitiveWString& source, tStatus2&);
    // Routes a timebase that the module takes from elsewhere on to the terminals that the user names.
    void passOn(tWideView source, tStatus2&);

    tModuleTiming& _module;
    tRouteSet _routes;
    tEnumAttribute _activeEdge{attributes::sampleClockTimebaseActiveEdge};
    tDoubleAttribute _rate{attributes::sampleClockTimebaseRate}; // hertz
    tTextAttribute _source{attributes::sampleClockTimebaseSource};
    tTextListAttribute _exportTerminals{attributes::sampleClockTimebaseExportTerminals};
    tDoubleAttribute _referenceRate{attributes::dsaTimebaseRate};
    tTextAttribute _referenceSource{attributes::dsaTimebaseSource};
};

}
