// The sync pulse of an analog-input task.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"
#include "kvmiox/talsa/tSyncPulse.h"

namespace nKVMEX100
{

class tDeltaSigmaSyncPulse final : public tSyncPulse
{
public:
    // These are for a task whose delta-sigma modules have channels. Where one of them has the timer that paces the
    // task, the pulse goes through that timer.
    void resolveSource(const tAITimingParts&, const iKMODCartridgeAITimingExpert* timerModule, tStatus2&);
    void chooseDeferredSource(bool usesTimer, tStatus2&);
    void commit(const tAITimingParts&, bool usesTimer, tStatus2&);

    // The added wait is in seconds.
    void mergeModuleDelays(const tAITimingParts&, double addedWait, tStatus2&);
    void distributeAddedDelay(const tAITimingParts&, tStatus2&);

    bool isGenerated() const { return _isGenerated; }
    // The line of the backplane, with "?" unless the user has named it.
    const tCaseInsensitiveWString& terminal() const { return _terminal.currentValue; }
    // The delta-sigma modules that have channels.
    uint32_t slotMask() const { return _slotMask; }

private:
    void classifySource(const tAITimingParts&, tStatus2&);
    void routeGeneratedPulse(const tAITimingParts&, const tCaseInsensitiveWString& line, tStatus2&);

    uint32_t _slotMask = 0;
};

}
