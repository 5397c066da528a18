// The watchdog of a chassis as its user sees it: unless its timer is reset in time, outputs fall into safe states.
//
//     tWatchdogTask watchdog;
//     watchdog.open(u"rack1", status);
//     watchdog.setAttribute(attributes::watchdogTimeout, 0.1, status);
//     watchdog.setAttribute(u"mod1/port0/line0:3", attributes::doExpirationState, values::level::low, status);
//     watchdog.start(status);
//
// Starting needs the outputs for a moment, so it comes before the tasks that use them. It belongs to one thread.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/tTaskRecords.h"
#include "kvaqxfu/tTaskWishes.h"

namespace nKVEXL200
{

class tWatchdogTask : public tTaskRecords
{
public:
    using tTaskRecords::tTaskRecords;
    // Stops, but only a call of stop tells how that went.
    ~tWatchdogTask() override;

    // Once, and before all else.
    void open(tWideView chassis, tStatus2&);

    // Of the watchdog, or of each channel of a list. Nothing can be changed while it runs.
    void setAttribute(uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    void setAttribute(tWideView channels, uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    nKVVLU100::iValue getAttribute(uint32_t id, tStatus2&);
    nKVVLU100::iValue getAttribute(tWideView channel, uint32_t id, tStatus2&);

    void verify(tStatus2&);
    // A failure of either leaves the task without hardware.
    void start(tStatus2&);
    void stop(tStatus2&);

    void resetTimer(tStatus2&);
    // The outputs obey their tasks again, and the timer starts anew.
    void clearExpiration(tStatus2&);

private:
    using tAddOperations = void (iControlProviderExpert::*)(iItemAdder<tControlOperation>&, tStatus2&);

    void provideExpert(tStatus2&);
    void remember(tVector<tTaskWish>, tStatus2&);
    template <class Interface> Interface* expertAs(tStatus2&);
    iAttribute* attributeOf(uint32_t id, tStatus2&);
    tVector<iAttribute*> attributesOf(tWideView channels, uint32_t id, tStatus2&);
    void performPhase(tAddOperations, tStatus2&);

    tCaseInsensitiveWString _chassis; // empty until it is open
    tTaskWishes _wishes;              // of the watchdog, and of each output by its name
    std::unique_ptr<iDeviceExpert> _expert;
};

}
