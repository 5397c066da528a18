// The timebase of an analog-input task on a chassis. The timing expert may have chosen it, or the tasks that share a
// clock. It also holds the pair of attributes for the timebase of delta-sigma modules, which the timing expert hands on
// to them.
#pragma once

#include "kvmiox/talsa/input/tInputSampleTimebase.h"

namespace nKVMEX100
{

class tKMODChassisAISampleTimebaseSubExpert final : public tInputSampleTimebase
{
public:
    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& deferredRoutes,
                    tStatus2&) override;

    // What was asked for. Where several tasks share a clock, their choice comes before the user's.
    f64k getRate(tStatus2& status) override { return requestedRate(rate, source, status); }
    f64k getSecondRate(tStatus2& status) { return requestedRate(dsaRate, dsaSource, status); }
    const tCaseInsensitiveWString& getSourceSelection() const { return selectionOf(source); }
    const tCaseInsensitiveWString& getSecondSourceSelection() const { return selectionOf(dsaSource); }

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
    bool isChosenByExpert() const;
    bool isChosenForSeveralTasks() const;
    const tCaseInsensitiveWString& selectionOf(const tTextAttribute& ofPair) const;
    f64k requestedRate(const tDoubleAttribute& rateOfPair, const tTextAttribute& sourceOfPair, tStatus2&) const;
    void takeAsGiven(const tDoubleAttribute& givenRate, const tTextAttribute& givenSource, tStatus2&);
};

}
