// What an input task on a chassis acquires: on demand or by a clock, endlessly or a number of samples, and how many of
// those before the reference trigger.
#pragma once

#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"

namespace nKVMRX100
{
struct tSampleLimits;
struct tTimingEngineRecord;
}

namespace nKVMEX100
{

class tInputAcquisition
{
public:
    auto attributeList() { return listOf(&pretriggerSamples, &type, &samplesPerChannel, &timingType, &timeout); }

    bool isFinite(tStatus2&);
    bool isSinglePoint(tStatus2&);
    bool isOnDemand(tStatus2&);
    // Answers 0 without a reference trigger, whatever count was asked for.
    uint32_t getPretriggerCount(int32_t referenceTriggerType, tStatus2&);

    // Refuses counts that the engine can't count to. It keeps one count for the samples before the reference trigger,
    // and one for those after it.
    void verify(const nKVMRX100::tSampleLimits&, int32_t referenceTriggerType, tStatus2&) const;
    void fill(nKVMRX100::tTimingEngineRecord&, int32_t referenceTriggerType, tStatus2&);

    tU32Attribute pretriggerSamples{attributes::pretriggerSamples};
    tEnumAttribute type{attributes::acquisitionType};
    tU64Attribute samplesPerChannel{attributes::samplesPerChannel}; // includes the samples before the trigger
    tEnumAttribute timingType{attributes::sampleTimingType};
    tDoubleAttribute timeout{attributes::timingTimeout}; // seconds
};

}
