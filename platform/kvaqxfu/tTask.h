// A measurement or generation as its user sees it: channels by name, their settings, and the values that come or go.
//
//     tTask task;
//     task.createChannels(u"mod1/ai0:3", status);
//     task.setAttribute(onTiming(), attributes::sampleTimingType, values::sampleTimingType::sampleClock, status);
//     task.read(values, timeoutSeconds, status);
//
// Its states are verified, reserved, committed and running. Asking for one passes through those before it, and a
// failure on the way leaves the task without hardware, ready for another try. It belongs to one thread.
#pragma once

#include "kvaqxfu/attributeScopes.h"
#include "kvaqxfu/tTaskChannels.h"
#include "kvaqxfu/tTaskRecords.h"
#include "kvaqxfu/tTaskStreams.h"
#include "kvaqxfu/tTaskSynchronization.h"
#include "kvaqxfu/tTaskWishes.h"
#include "kvaqxfu/taskStateObservers.h"

#include <atomic>

namespace nKVEXL200
{

struct tChannelOptions
{
    // Of values::channelType and of that type's usage attribute. 0 leaves the channel's default.
    int32_t type = 0;
    int32_t usage = 0;
    // In place of the physical name. Several channels get 0, 1, 2 ... behind it.
    tWideView name{};
    // All physical channels make one channel, as the lines of a digital word do.
    bool asOneChannel = false;
};

class tTask : public tTaskRecords, public iChannelTaskFacade, public nKVSYN100::iTaskStateObserverRegistrar
{
public:
    struct tControlLists
    {
        tVector<tControlOperation> commit, start, stop, uncommit;
    };

    static tClassKey<tTask> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    using tTaskRecords::tTaskRecords;
    // Unreserves, but only a call of unreserve tells how that went.
    ~tTask() override;

    // "mod1/ai0:3, mod2/ai0". All of them are made, or none.
    void createChannels(tWideView physicalChannels, const tChannelOptions&, tStatus2&);
    void createChannels(tWideView physicalChannels, tStatus2& status) { createChannels(physicalChannels, {}, status); }
    std::span<tTaskChannels::tChannel* const> channels() const { return _channels.ofUser(); }
    // Those of the last verification, if nothing has changed since.
    const tExpertTree& experts() const { return _experts; }

    // Numbers are converted to the attribute's type. A task that doesn't run gives up its hardware for a change, unless
    // the attribute can take it there. An attribute that several channels or chassis have is set on all or on none.
    void setAttribute(const tAttributeScope&, uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // Takes back what was set.
    void resetAttribute(const tAttributeScope&, uint32_t id, tStatus2&);
    const tTaskWishes& wishes() const { return _wishes; }
    // On those of the user's channels that have it, which may be none.
    void setAttributeWhereOffered(uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // As coerced by the last verification, if nothing has changed since. Where the scope has several, that of the
    // first.
    nKVVLU100::iValue getAttribute(const tAttributeScope&, uint32_t id, tStatus2&);
    // Until the next change or verification.
    iAttribute* findAttribute(const tAttributeScope&, uint32_t id, tStatus2&);

    // Has the experts check and compile the settings as they are, also when nothing has changed. A task that holds its
    // hardware keeps what it has.
    void verify(tStatus2&);
    void reserve(tStatus2&);
    void commit(tStatus2&);
    void start(tStatus2&);
    // Back to the state from which the task was started.
    void stop(tStatus2&);
    // Stops, uncommits and gives the hardware back.
    void unreserve(tStatus2&);
    // The one operation for any thread. The task's own unreserves it when it next starts, stops or reads.
    void abort(tStatus2&);
    // The class that keeps several chassis in step. Empty for one chassis, and before a verification.
    std::string_view synchronizationStrategy() const;
    // The commands that take a verified task through its states.
    const tControlLists& controlLists() const { return _lists; }
    bool isVerified() const { return _verified; }
    bool isRunning() const { return _state == tState::running; }

    // Whole scans, each with a value for every channel. Both answer the number of scans, and report sampleMissing when
    // the time wasn't enough for all; -1 seconds is no limit. Reading starts the task, writing only commits it.
    size_t read(std::span<double> scans, double timeoutSeconds, tStatus2&);
    size_t write(std::span<const double> scans, double timeoutSeconds, tStatus2&);
    // Of the reads and writes that follow. Answers the one before.
    tSampleForm setSampleForm(tSampleForm form) { return _streams.exchangeForm(form); }

    // Of the first chassis that offers it, such as iWaitForValidTimestamp. Without one: notSupported.
    template <class Interface> Interface* getInterface(tStatus2& status)
    {
        provideExperts(tExpertUse::verified, status);
        auto* strategy = _synchronization.chosen();
        auto* found =
            castTo<Interface>(strategy ? strategy->queryExpertInterface(staticGetClass<Interface>(), status) : nullptr);
        _experts.forEachRoot<Interface>(status, [&](Interface& offered) { found = found ? found : &offered; });
        if (!found) report(status, statuses::notSupported);
        return found;
    }

    // For the experts.

    iChannelExpert* getChannelExpert(const tCaseInsensitiveWString& name, tStatus2&) override;
    bool hasChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void createChannel(const tLocalChannelSpecification&, const tCaseInsensitiveWString& owner, tStatus2&) override;
    void addChannelOwner(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner, tStatus2&) override;
    void removeChannel(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner, tStatus2&) override;
    bool isDeviceReadRefused(tStatus2& status) override { return !isRuntimeAvailable(status); }
    void queryControlOperation(const tControlOperation& operation, nKVRTL100::iControlParameterBlock* in,
                               nKVRTL100::iControlParameterBlock* out, tStatus2& status) override
    {
        tTaskRecords::queryControlOperation(operation, in, out, status);
    }
    void registerObserver(nKVSYN100::iTaskStateObserver&, nKVSYN100::tTaskState, tStatus2&) override;
    void unregisterObserver(nKVSYN100::iTaskStateObserver&, nKVSYN100::tTaskState, tStatus2&) override;

protected:
    // The channels have got their experts. Whatever else belongs to these is added now, such as a user's scale.
    virtual void _completeExperts(tStatus2&) {}

private:
    enum class tState
    {
        idle,
        reserved,
        committed,
        running
    };
    // What the experts have been through since the user's wishes were said to them.
    enum class tExpertUse
    {
        none,
        asked,
        verified,
        gone
    };
    using tObservation = std::pair<nKVSYN100::iTaskStateObserver*, nKVSYN100::tTaskState>;

    void withConfiguration(tStatus2&, const std::function<void(const nKVDVC100::tDVHConfiguration&)>&);
    void prepareForChange(tStatus2&);
    void applyOptions(const tTaskChannels::tChannel&, const tChannelOptions&, tStatus2&);
    void provideExperts(tExpertUse most, tStatus2&);
    void forgetExperts();
    void forEachAttribute(const tAttributeScope&, uint32_t id, tStatus2&, const tAttributeVisitor&);
    bool canSetOnHardware(const tAttributeScope&, uint32_t id, tStatus2&);
    void checkChannelsAreOfOneType(tStatus2&);
    void gatherControlLists(tStatus2&);
    void goUpTo(tState, tStatus2&);
    void goDownTo(tState, tStatus2&);
    void heedAbort(tStatus2&);
    void abortAfterFailure(tStatus2&);
    void tellObservers(nKVSYN100::tTaskState, tStatus2&);

    // Experts unregister as they end.
    tVector<tObservation> _observations;
    tTaskChannels _channels{_experts};
    tExpertTree _experts{*this};
    tTaskSynchronization _synchronization{*this, _experts, _channels, _wishes};
    tTaskWishes _wishes;
    tExpertUse _expertUse = tExpertUse::none;
    tTaskStreams _streams;

    tControlLists _lists;
    bool _verified = false;
    std::atomic<bool> _isAbortDue = false;
    tState _state = tState::idle;
    tState _stateBeforeStart = tState::idle;
};

}
