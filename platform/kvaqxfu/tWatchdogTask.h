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

// A task with a single expert, which has neither channels nor timing.
class tWatchdogTask : public tTaskRecords
{
public:
    using tTaskRecords::tTaskRecords;
    // Stops the watchdog. Only a call of stop() tells how that went.
    ~tWatchdogTask() override;

    // Names the chassis. Once, and before all else.
    void open(tWideView chassis, tStatus2&);

    // Sets an attribute of the watchdog. Nothing can be changed while it runs.
    void setAttribute(uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // Sets an attribute of each channel of a list, such as the state that it expires to. Nothing can be changed while
    // the watchdog runs.
    void setAttribute(tWideView channels, uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // Reads an attribute of the watchdog.
    nKVVLU100::iValue getAttribute(uint32_t id, tStatus2&);
    // Reads an attribute of a channel.
    nKVVLU100::iValue getAttribute(tWideView channel, uint32_t id, tStatus2&);

    // Has the expert check and compile the settings.
    void verify(tStatus2&);
    // Has the outputs learn their safe states, and starts the timer. A failure leaves the task without hardware.
    void start(tStatus2&);
    // Ends the watch, and gives the hardware back. A failure does too.
    void stop(tStatus2&);

    // Starts the timer anew. The user's program calls this as long as all is well.
    void resetTimer(tStatus2&);
    // Has the outputs obey their tasks again, and starts the timer anew.
    void clearExpiration(tStatus2&);

    // Reaches the timer also after a reset of a module, which it tells all the same: the outputs of the other modules
    // still depend on it.
    void queryControlOperation(const tControlOperation&, nKVRTL100::iControlParameterBlock* in,
                               nKVRTL100::iControlParameterBlock* out, tStatus2&) override;

private:
    void provideExpert(tStatus2&);
    void remember(tVector<tTaskWish>, tStatus2&);
    template <class Interface> Interface* expertAs(tStatus2&);
    iAttribute* attributeOf(uint32_t id, tStatus2&);
    tVector<iAttribute*> attributesOf(tWideView channels, uint32_t id, tStatus2&);

    // Empty until the watchdog is open.
    tCaseInsensitiveWString _chassis;
    // What was set of the watchdog, and of each output by its name.
    tTaskWishes _wishes;
    std::unique_ptr<iDeviceExpert> _expert;
};

}
