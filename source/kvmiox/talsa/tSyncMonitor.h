// What a task does when its chassis, which keeps time with others, falls out of step: it tells so in two attributes,
// and has a monitor end the task unless all its channels say that it shall go on.
#pragma once

#include "kvmior/records/userSideRecords.h"
#include "kvmiox/talsa/chassisChannels.h"

namespace nKVMEX100
{

struct tExpertContext;
class tTimeSynchronisation;

// The two attributes by which users see that a chassis has fallen out of step. There is one pair for input and one for
// output. The device expert adds them to its map.
struct tSyncUnlockAttributes
{
    tSyncUnlockAttributes(uint32_t unlockedID, uint32_t channelsID) : unlocked(unlockedID), channels(channelsID) {}
    bool holds(uint32_t id) const { return id == unlocked.getID() || id == channels.getID(); }

    tU32Attribute unlocked;
    // The names of all channels while the chassis is out of step, or none.
    tTextListAttribute channels;
};

// A view of a list of channel experts, of whichever class. It is only for parameters: it doesn't outlive the list.
class tWatchedChannels
{
public:
    struct tChannel
    {
        nKVEXL200::iChannelExpert& expert;
        const tCaseInsensitiveWString& name;
    };

    template <class Expert>
    tWatchedChannels(const tVector<std::unique_ptr<Expert>>& channels)
        : tWatchedChannels(std::span<const std::unique_ptr<Expert>>(channels))
    {}
    template <class Expert>
    tWatchedChannels(std::span<const std::unique_ptr<Expert>> channels)
        : _first(channels.data()), _size(channels.size()), _at([](const void* first, size_t index) {
              Expert& channel = *static_cast<const std::unique_ptr<Expert>*>(first)[index];
              return tChannel{channel, channel.getName()};
          })
    {}

    size_t size() const { return _size; }
    tChannel operator[](size_t index) const { return _at(_first, index); }

private:
    const void* _first;
    size_t _size;
    tChannel (*_at)(const void*, size_t);
};

// Device experts have one each. Everywhere `timing` is the chassis's timing expert.
class tSyncMonitor
{
public:
    // The engine is the primitive that hears of the loss, and ends the task.
    void initialize(const tExpertContext&, const nKVRTL100::tEnvironmentID&, uint32_t engineSettingsID, tStatus2&);

    // For an expert that doesn't know its engine yet when it initializes this object.
    void setEngine(uint32_t engineSettingsID) { _monitor.settings.driverID = engineSettingsID; }

    // Finds one of the pair and brings it up to date. It is null where the task doesn't synchronise by time. Asking for
    // the flag begins a new period of watching. The names follow the flag as it was last told.
    iAttribute* queryUnlockAttribute(tSyncUnlockAttributes&, uint32_t id, tAttributeHolder timing, tWatchedChannels,
                                     tStatus2&) const;

    // A task whose timing type is one of these has no clock to watch. So its channels ignore a loss, and a user who has
    // asked for more is refused.
    void verify(tAttributeHolder timing, std::initializer_list<int32_t> unclockedTypes, tWatchedChannels,
                tStatus2&) const;
    // Hands over the monitor if any channel wants one, and tells the time synchronisation what a loss of step means.
    void compile(tSyncUnlockAttributes&, tAttributeHolder timing, tTimeSynchronisation&, tWatchedChannels, tStatus2&);
    // Starts and stops the monitor, which has to watch only while the task runs. So the device expert starts it last
    // and stops it first.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    // Whether the chassis has a clock that others can steer.
    bool canFallOutOfStep() const;
    // Whether this task watches that clock.
    bool takesPart() const;

    const tExpertContext* _context = nullptr;
    tSettingsManager<nKVMRX100::tKMODChassisSyncMonitorSettings> _monitor;
    // Whether the last compile found that the task is kept out of all synchronisation by time.
    bool _excluded = false;
};

}
