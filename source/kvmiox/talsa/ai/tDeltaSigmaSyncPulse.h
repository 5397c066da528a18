// The sync pulse of an analog-input task. Its timing expert has it work out the source, then merge what the modules
// need, and at last commit the generator and its routes.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"
#include "kvmiox/talsa/tSyncPulse.h"

namespace nKVMEX100
{

class tDeltaSigmaSyncPulse final : public tSyncPulse
{
public:
    // Finds out where the pulse comes from, and tells the modules. When the cartridge timer of a module paces the task,
    // all modules get the pulse from that timer. Only for a task whose delta-sigma modules have channels.
    void resolveSource(const tAITimingParts&, const iKMODCartridgeAITimingExpert* timerModule, tStatus2&);
    // Chooses between the generator and a time trigger, which the cartridge timer can't go with. Only for a task whose
    // delta-sigma modules have channels.
    void chooseDeferredSource(bool usesTimer, tStatus2&);
    // Hands over the records of the pulse. It is only for a task whose delta-sigma modules have channels.
    void commit(const tAITimingParts&, bool usesTimer, tStatus2&);

    // Has the start wait for the slowest module, and for the added seconds on top.
    void mergeModuleDelays(const tAITimingParts&, double addedWait, tStatus2&);
    // Tells the modules the delay that the user or a strategy has added to what they need.
    void distributeAddedDelay(const tAITimingParts&, tStatus2&);

    bool isGenerated() const { return _isGenerated; }
    // The line of the backplane that carries the pulse. Unless the user has named a line, the name has a "?", because
    // the driver chooses one that is free.
    const tCaseInsensitiveWString& terminal() const { return _terminal.currentValue; }
    // The delta-sigma modules that have channels.
    uint32_t slotMask() const { return _slotMask; }

private:
    void classifySource(const tAITimingParts&, tStatus2&);
    void routeGeneratedPulse(const tAITimingParts&, const tCaseInsensitiveWString& line, tStatus2&);

    uint32_t _slotMask = 0;
};

}
