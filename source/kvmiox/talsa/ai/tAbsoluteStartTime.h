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
    // May be called only on a chassis that keeps time. Without it, the other functions do nothing.
    void initialize(tMIOAttributeMap&, tStatus2&);
    // Makes start trigger and sync pulse come at a time, or refuses what the user has made of them. So it comes before
    // the triggers are verified. A start time counts only in a sync domain that the timing expert owns.
    void verify(bool ownsSyncDomain, bool hasDeltaSigmaModules, tStatus2&);
    // Refuses a start time of the user, in a task that has no sync domain.
    void refuse(tStatus2&) const;
    // Works out the times of start trigger and sync pulse from the rates as coerced. So it comes before the triggers
    // are committed.
    void commit(f64k sampleRate, f64k timebaseRate, tStatus2&);

private:
    tSSTimeAbsolute commitFirstSampleTime(tStatus2&);

    tMIOAttributeMap* _attributes = nullptr;
    tDoubleAttribute _offset{attributes::absoluteStartTimeOffset}; // seconds from the start time to the first sample
    tEnumAttribute _timescale{attributes::absoluteStartTimescale};
    tTimeAttribute _time{attributes::absoluteStartTime};
    bool _isInForce = false;
    bool _hasSyncPulse = false;
};

}
