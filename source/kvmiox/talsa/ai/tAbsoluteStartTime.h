// The user may name the time of a task's first sample. The start trigger then has to come earlier by the delay of the
// sample clock, and the sync pulse of delta-sigma modules earlier still.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tAbsoluteStartTime
{
public:
    // Only on a chassis that keeps time.
    void initialize(tMIOAttributeMap&, tStatus2&);
    // Before the triggers are verified: makes them triggers at a time, or refuses what the user made of them. A start
    // time counts only in a sync domain that the timing expert owns.
    void verify(bool ownsSyncDomain, bool hasDeltaSigmaModules, tStatus2&);
    // In a task that has no sync domain.
    void refuse(tStatus2&) const;
    // Before the triggers are committed, with the rates as coerced.
    void commit(f64k sampleRate, f64k timebaseRate, tStatus2&);

private:
    tSSTimeAbsolute commitFirstSampleTime(tStatus2&);

    tMIOAttributeMap* _attributes = nullptr;
    tDoubleAttribute _offset{attributes::absoluteStartTimeOffset}; // seconds
    tEnumAttribute _timescale{attributes::absoluteStartTimescale};
    tTimeAttribute _time{attributes::absoluteStartTime};
    bool _isInForce = false;
    bool _hasSyncPulse = false;
};

}
