// Some modules can pace a task by a timer of their own, the cartridge timer: they store bursts of samples, called
// records, faster than the backplane could carry them. This decides whether a task does so, and how many records it
// takes.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tCartridgeTimer
{
public:
    static constexpr double noDuration = iKMODCartridgeAITimingParent::tAcquisition::unset;

    auto attributeList() { return listOf(&_referenceRecordSwitch, &_startRecordSwitch); }
    // Called after the installer, which has no defaults for these attributes.
    void installDefaults(tStatus2&);

    // Decides whether the task runs on the timer. That comes after the triggers were verified, because some of them
    // need the timer. The decision becomes the transfer condition of every channel, where the user reads it.
    void decide(const tAITimingParts&, tStatus2&);
    // Refuses records that don't fit into the modules' memory, and settles their number. Does nothing without the
    // timer.
    void verifyRecords(const tAITimingParts&, tStatus2&);

    bool isInUse() const { return _isInUse; }
    // Answers how many records the task takes, or 0 without the timer.
    uint32_t recordCount() const { return _recordCount; }
    // The first duration of the task's trigger, in seconds, or noDuration. A task on the timer has only one trigger.
    double firstDuration() const { return _firstDuration; }
    // The second duration of that trigger, in seconds, or noDuration.
    double secondDuration() const { return _secondDuration; }

private:
    void resolveRecordCount(uint32_t most, uint64_t samples, tU32Attribute& count, tU32Attribute& several, tStatus2&);

    // Not 0 when the start trigger fires for more than one record.
    tU32Attribute _startRecordSwitch{attributes::startTriggerRecordSwitch};
    // Not 0 when the reference trigger fires for more than one record.
    tU32Attribute _referenceRecordSwitch{attributes::referenceTriggerRecordSwitch};

    bool _isInUse = false;
    uint32_t _recordCount = 0;
    double _firstDuration = noDuration;
    double _secondDuration = noDuration;
};

}
