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
    // After the installer.
    void installDefaults(tStatus2&);

    // Both come after the triggers were verified. The decision becomes the transfer condition of every channel.
    void decide(const tAITimingParts&, tStatus2&);
    void verifyRecords(const tAITimingParts&, tStatus2&);

    bool isInUse() const { return _isInUse; }
    // 0 without the timer.
    uint32_t recordCount() const { return _recordCount; }
    // Those of the task's one trigger, in seconds.
    double firstDuration() const { return _firstDuration; }
    double secondDuration() const { return _secondDuration; }

private:
    void resolveRecordCount(uint32_t most, uint64_t samples, tU32Attribute& count, tU32Attribute& several, tStatus2&);

    // Each says whether its trigger fires for more than one record.
    tU32Attribute _startRecordSwitch{attributes::startTriggerRecordSwitch};
    tU32Attribute _referenceRecordSwitch{attributes::referenceTriggerRecordSwitch};

    bool _isInUse = false;
    uint32_t _recordCount = 0;
    double _firstDuration = noDuration;
    double _secondDuration = noDuration;
};

}
