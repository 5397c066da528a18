// What a task does when its chassis, which keeps time with others, falls out of step: it tells so in two attributes,
// and has a monitor end the task unless all its channels say that it shall go on.
#pragma once

#include "kvmior/records/userSideRecords.h"
#include "kvmiox/talsa/chassisChannels.h"

namespace nKVMEX100
{

struct tExpertContext;
class tTimeSynchronisation;

// There is one pair for input and one for output. The device expert adds them to its map.
struct tSyncUnlockAttributes
{
    tSyncUnlockAttributes(uint32_t unlockedID, uint32_t channelsID) : unlocked(unlockedID), channels(channelsID) {}
    bool holds(uint32_t id) const { return id == unlocked.getID() || id == channels.getID(); }

    tU32Attribute unlocked;
    tTextListAttribute channels; // all of them while it is unlocked
};

// A view of a list of channel experts, of whichever class. Only for parameters.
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

// Everywhere `timing` is the chassis's timing expert.
class tSyncMonitor
{
public:
    // The engine is the primitive that hears of the loss.
    void initialize(const tExpertContext&, const nKVRTL100::tEnvironmentID&, uint32_t engineSettingsID, tStatus2&);

    // For an expert that doesn't know it yet when it initializes.
    void setEngine(uint32_t engineSettingsID) { _monitor.settings.driverID = engineSettingsID; }

    // One of the pair, brought up to date; null where the task doesn't synchronise by time. Asking for the flag begins
    // a new period of watching. The names follow the flag as it was last told.
    iAttribute* queryUnlockAttribute(tSyncUnlockAttributes&, uint32_t id, tAttributeHolder timing, tWatchedChannels,
                                     tStatus2&) const;

    // With a timing type that has no clock to watch the channels ignore a loss, and a user who wants more is refused.
    // Any other gives them their wish back.
    void verify(tAttributeHolder timing, std::initializer_list<int32_t> unclockedTypes, tWatchedChannels,
                tStatus2&) const;
    // On a chassis that can fall out of step it tells the task's syncUnlockBehavior to the time synchronisation.
    void compile(tSyncUnlockAttributes&, tAttributeHolder timing, tTimeSynchronisation&, tWatchedChannels, tStatus2&);
    // At start and stop.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    bool canFallOutOfStep() const;
    bool takesPart() const;

    const tExpertContext* _context = nullptr;
    tSettingsManager<nKVMRX100::tKMODChassisSyncMonitorSettings> _monitor;
    bool _excluded = false; // as of the last compile
};

}
