// The timebase from which a chassis divides the sample clock of an analog-input task: one of the chassis's own or an
// external one, and its route to the timing engine. It also holds the pair of attributes for the timebase of
// delta-sigma modules, which the timing expert hands on to them.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tKMODChassisAISampleTimebaseSubExpert
{
public:
    // The map is the timing expert's.
    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& deferredRoutes,
                    tStatus2&);
    void setSegment(uint32_t segment, tStatus2&);
    void setBothSegments(bool, tStatus2&);

    // What was asked for. Where several tasks share a clock, their choice comes before the user's.
    f64k getRate(tStatus2& status) { return requestedRate(rate, source, status); }
    f64k getSecondRate(tStatus2& status) { return requestedRate(dsaRate, dsaSource, status); }
    const tCaseInsensitiveWString& getSourceSelection() const { return selectionOf(source); }
    const tCaseInsensitiveWString& getSecondSourceSelection() const { return selectionOf(dsaSource); }

    // Unless told which timebase to take, verify takes the fastest that is left after narrowing: those stay from which
    // a divisor within the limits gives the rate.
    void resetCandidates();
    void narrowCandidates(f64k dividedRate, const nKVMRX100::tCountLimits& divisors, tStatus2&);
    void verify(tStatus2&);
    // Unknown for an external timebase whose rate wasn't told.
    f64k getCoercedRate(tStatus2&);

    void commit(bool sampleClockIsExternal, tStatus2&);
    void addCommitControlOperations(tControlList&, tStatus2&);
    void addUncommitControlOperations(tControlList&, tStatus2&);

    tEnumAttribute activeEdge{attributes::sampleClockTimebaseActiveEdge};
    tDoubleAttribute rate{attributes::sampleClockTimebaseRate};
    tTextAttribute source{attributes::sampleClockTimebaseSource};
    tDoubleAttribute dsaRate{attributes::dsaTimebaseRate};
    tTextAttribute dsaSource{attributes::dsaTimebaseSource};
    tTextListAttribute exportTerminals{attributes::sampleClockTimebaseExportTerminals};
    tDoubleAttribute chosenRate{attributes::chosenTimebaseRate};
    tTextAttribute chosenSource{attributes::chosenTimebaseSource};
    tTextAttribute terminal{attributes::sampleClockTimebaseTerminal};
    tDoubleAttribute multiTaskRate{attributes::multiTaskTimebaseRate};
    tTextAttribute multiTaskSource{attributes::multiTaskTimebaseSource};

private:
    struct tTimebase
    {
        tCaseInsensitiveWString source;
        f64k rate;
    };

    bool isChosenByExpert() const;
    bool isChosenForSeveralTasks() const;
    const tCaseInsensitiveWString& selectionOf(const tTextAttribute& ofPair) const;
    f64k requestedRate(const tDoubleAttribute& rateOfPair, const tTextAttribute& sourceOfPair, tStatus2&) const;
    f64k rateOf(const tCaseInsensitiveWString& name, tStatus2&) const;

    tTimebase onboardTimebase(f64k ofRate, tStatus2&) const;
    tTimebase fastestCandidate(tStatus2&) const;
    tTimebase choose(tStatus2&);
    void take(const tTimebase&, tStatus2&);
    void takeAsGiven(const tDoubleAttribute& givenRate, const tTextAttribute& givenSource, tStatus2&);
    tWideView engineTerminal(tStatus2&) const;

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;
    tRoute _route;
    tVector<double> _rates; // the slowest first
    std::span<const double> _candidates;
    bool _rateIsKnown = false;
    uint32_t _segment = 0;
};

}
