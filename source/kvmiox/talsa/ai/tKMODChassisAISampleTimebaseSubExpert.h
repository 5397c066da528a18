// The timebase of an analog-input task on a chassis. There are four pairs of attributes, each of a rate and a source.
// The user sets the first, or the second for modules that make their timebase from a reference clock. The third has
// what the timing expert has chosen for delta-sigma modules, and comes before all others. The fourth has what the
// framework has chosen for several tasks that share a clock, and comes before the user's.
#pragma once

#include "kvmiox/talsa/input/tInputSampleTimebase.h"

namespace nKVMEX100
{

class tKMODChassisAISampleTimebaseSubExpert final : public tInputSampleTimebase
{
public:
    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& deferredRoutes,
                    tStatus2&) override;

    // The rate and source that were asked for, by the tasks that share a clock or else by the user.
    f64k getRate(tStatus2& status) override { return requestedRate(rate, source, status); }
    const tCaseInsensitiveWString& getSourceSelection() const { return selectionOf(source); }
    // The rate and source that were asked for where modules make their timebase from a reference clock.
    f64k getSecondRate(tStatus2& status) { return requestedRate(dsaRate, dsaSource, status); }
    const tCaseInsensitiveWString& getSecondSourceSelection() const { return selectionOf(dsaSource); }

    // Whether the timebase was chosen for delta-sigma modules.
    bool isChosenByExpert() const;
    void verify(tStatus2&) override;
    void commit(bool sampleClockIsExternal, tStatus2&) override;

    tDoubleAttribute dsaRate{attributes::dsaTimebaseRate};
    tTextAttribute dsaSource{attributes::dsaTimebaseSource};
    tDoubleAttribute chosenRate{attributes::chosenTimebaseRate};
    tTextAttribute chosenSource{attributes::chosenTimebaseSource};
    tDoubleAttribute multiTaskRate{attributes::multiTaskTimebaseRate};
    tTextAttribute multiTaskSource{attributes::multiTaskTimebaseSource};

private:
    bool _keepsSlowCandidates() const override { return true; }
    bool isChosenForSeveralTasks() const;
    const tCaseInsensitiveWString& selectionOf(const tTextAttribute& ofPair) const;
    f64k requestedRate(const tDoubleAttribute& rateOfPair, const tTextAttribute& sourceOfPair, tStatus2&) const;
    void takeAsGiven(const tDoubleAttribute& givenRate, const tTextAttribute& givenSource, tStatus2&);
};

}
