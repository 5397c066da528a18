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

// How createChannels is to make its channels.
struct tChannelOptions
{
    // One of values::channelType. 0 leaves the default, which the channel's expert knows.
    int32_t type = 0;
    // A value of the usage attribute that goes with the type, such as aiUsageType. 0 leaves the default.
    int32_t usage = 0;
    // A name for the channel in place of its physical one. Several channels get 0, 1, 2 ... behind it.
    tWideView name{};
    // All physical channels make one channel, as the lines of a digital word do.
    bool asOneChannel = false;
};

// The task itself. Its user calls the operations up to getInterface(); the rest is for the experts that work for it.
class tTask : public tTaskRecords, public iChannelTaskFacade, public nKVSYN100::iTaskStateObserverRegistrar
{
public:
    // The commands that take a compiled task up and down, in the order in which its primitives get them.
    struct tControlLists
    {
        tVector<tControlOperation> commit, start, stop, uncommit;
    };

    static tClassKey<tTask> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    using tTaskRecords::tTaskRecords;
    // Gives the hardware back. Only a call of unreserve() tells how that went.
    ~tTask() override;

    // Adds the channels of a list such as "mod1/ai0:3, mod2/ai0". Either all of them are made, or none.
    void createChannels(tWideView physicalChannels, const tChannelOptions&, tStatus2&);
    void createChannels(tWideView physicalChannels, tStatus2& status) { createChannels(physicalChannels, {}, status); }
    // The channels that the user has made, in their order. Those of experts aren't among them.
    std::span<tTaskChannels::tChannel* const> channels() const { return _channels.ofUser(); }
    // The experts of the last verification, if nothing has changed since.
    const tExpertTree& experts() const { return _experts; }

    // Sets an attribute wherever the scope leads. Numbers are converted to the attribute's type. A task that doesn't
    // run gives up its hardware for the change, unless the attribute can take the value there. An attribute that
    // several channels or chassis have is set on all or on none.
    void setAttribute(const tAttributeScope&, uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // Has the default hold again wherever the scope leads, whatever was set there.
    void resetAttribute(const tAttributeScope&, uint32_t id, tStatus2&);
    // All that the user has set so far.
    const tTaskWishes& wishes() const { return _wishes; }
    // Sets an attribute on those of the user's channels that have it. There may be none.
    void setAttributeWhereOffered(uint32_t id, const nKVVLU100::iValue&, tStatus2&);
    // Reads an attribute as the last verification has coerced it, if nothing has changed since. Where the scope leads
    // to several, this is the value of the first.
    nKVVLU100::iValue getAttribute(const tAttributeScope&, uint32_t id, tStatus2&);
    // The first attribute that the scope leads to. It lasts until the next change or verification.
    iAttribute* findAttribute(const tAttributeScope&, uint32_t id, tStatus2&);

    // Has the experts check and compile the settings as they are, also when nothing has changed. A task that holds its
    // hardware keeps what it has.
    void verify(tStatus2&);
    // Claims the hardware, so that no other task can have it.
    void reserve(tStatus2&);
    // Has the hardware take the settings, but moves nothing yet.
    void commit(tStatus2&);
    // Starts the clocks, or waits for the start trigger.
    void start(tStatus2&);
    // Goes back to the state from which the task was started.
    void stop(tStatus2&);
    // Stops, uncommits and gives the hardware back.
    void unreserve(tStatus2&);
    // Makes the task give its hardware back when it next reserves, commits, starts, stops, reads or writes, before it
    // does so. This is the only operation that any thread may call.
    void abort(tStatus2&);
    // The class that keeps several chassis in step. Empty for one chassis, and before a verification.
    std::string_view synchronizationStrategy() const;
    // The commands that the last verification has found.
    const tControlLists& controlLists() const { return _lists; }
    bool isVerified() const { return _verified; }
    bool isRunning() const { return _state == tState::running; }

    // Reads whole scans, each with a value for every channel, and starts the task if it isn't running. Answers the
    // number of scans, and reports sampleMissing when the time wasn't enough for all. -1 seconds is no limit. When
    // scans were lost because nobody had read them, one read reports that, and the next goes on with the oldest that is
    // left. Whoever has set overwriteMode to overwrite isn't told.
    size_t read(std::span<double> scans, double timeoutSeconds, tStatus2&);
    // Writes whole scans, and commits the task if it isn't committed; it starts only by start(). Answers and reports
    // like read().
    size_t write(std::span<const double> scans, double timeoutSeconds, tStatus2&);
    // Chooses in which form the following reads and writes have their samples. Answers the form before.
    tSampleForm setSampleForm(tSampleForm form) { return _streams.exchangeForm(form); }

    // The interface of the first chassis that offers it, such as iWaitForValidTimestamp. Without one: notSupported. It
    // lasts until the next change or verification, which a start may bring.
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

    // The operations from here on are for the task's experts. The interfaces that declare them describe them.
    iChannelExpert* getChannelExpert(const tCaseInsensitiveWString& name, tStatus2&) override;
    bool hasChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void createChannel(const tLocalChannelSpecification&, const tCaseInsensitiveWString& owner, tStatus2&) override;
    void addChannelOwner(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner, tStatus2&) override;
    void removeChannel(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner, tStatus2&) override;
    bool isDeviceReadRefused(tStatus2& status) override { return !isRuntimeAvailable(status); }
    void queryControlOperation(const tControlOperation& operation, nKVRTL100::iControlParameterBlock* in,
                               nKVRTL100::iControlParameterBlock* out, tStatus2& status) override
    {
        checkDevices(status);
        tTaskRecords::queryControlOperation(operation, in, out, status);
    }
    void registerObserver(nKVSYN100::iTaskStateObserver&, nKVSYN100::tTaskState, tStatus2&) override;
    void unregisterObserver(nKVSYN100::iTaskStateObserver&, nKVSYN100::tTaskState, tStatus2&) override;

protected:
    // Called when the channels have got their experts, for whatever else belongs to these, such as a user's scale.
    virtual void _completeExperts(tStatus2&) {}

private:
    // How far the task is on its way to the hardware. Each state includes those before it.
    enum class tState
    {
        idle,
        reserved,
        committed,
        running
    };
    // What the experts have been through since the user's wishes were said to them. Experts that were used further than
    // an operation allows are replaced by new ones.
    enum class tExpertUse
    {
        // Nobody has used them since.
        none,
        // Somebody has read or set an attribute, and the experts may have written down what they answered.
        asked,
        // The experts have analysed and compiled the settings.
        verified,
        // The task has no experts.
        gone
    };
    using tObservation = std::pair<nKVSYN100::iTaskStateObserver*, nKVSYN100::tTaskState>;

    // Runs a piece of work with the store of the task's host open.
    void withConfiguration(tStatus2&, const std::function<void(const nKVDVC100::tDVHConfiguration&)>&);
    // Makes sure that channels can come and go: the task must not run, and gives its hardware back.
    void prepareForChange(tStatus2&);
    void applyOptions(const tTaskChannels::tChannel&, const tChannelOptions&, tStatus2&);
    // Has experts at hand that were used no further than `most`. New ones are made and told all wishes if need be.
    void provideExperts(tExpertUse most, tStatus2&);
    // Destroys the experts. The next operation that needs some gets new ones.
    void forgetExperts();
    // Sets an attribute, or has its default hold again when the value is null. All of it becomes a wish, or nothing
    // changes.
    void tryWish(const tAttributeScope&, uint32_t id, const nKVVLU100::iValue*, tStatus2&);
    // Takes a refused change back. New experts find again what the last verification had found, if nothing had changed
    // since.
    void startOver(bool wasVerified);
    // Visits each attribute that the scope leads to.
    void forEachAttribute(const tAttributeScope&, uint32_t id, tStatus2&, const tAttributeVisitor&);
    // Whether all attributes that the scope leads to can be set while the task holds its hardware.
    bool canSetOnHardware(const tAttributeScope&, uint32_t id, tStatus2&);
    uint64_t storeRevision(tStatus2&);
    // Whether a module may have been calibrated since the last verification has begun.
    bool hasStoreChanged(tStatus2&);
    void checkChannelsAreOfOneType(tStatus2&);
    void gatherControlLists(tStatus2&);
    // Passes through the states up to the goal. A failure takes the task down to idle.
    void goUpTo(tState, tStatus2&);
    // Passes through the states down to the goal. A failure takes the task down to idle.
    void goDownTo(tState, tStatus2&);
    // Gives the hardware back if abort() was called.
    void heedAbort(tStatus2&);
    void abortAfterFailure(tStatus2&);
    void tellObservers(nKVSYN100::tTaskState, tStatus2&);

    // Experts that want to hear of states. It stands before the experts, because they unregister as they end.
    tVector<tObservation> _observations;
    tTaskChannels _channels{_experts};
    tExpertTree _experts{*this};
    tTaskSynchronization _synchronization{*this, _experts, _channels, _wishes};
    tTaskWishes _wishes;
    // What _experts have been through.
    tExpertUse _expertUse = tExpertUse::none;
    tTaskStreams _streams;

    tControlLists _lists;
    // Whether _lists and the records are those of the present settings.
    bool _verified = false;
    // The revision of the store from which these have their constants.
    uint64_t _storeRevision = 0;
    // Set by abort(), from any thread.
    std::atomic<bool> _isAbortDue = false;
    tState _state = tState::idle;
    // The state to which stop() goes back.
    tState _stateBeforeStart = tState::idle;
};

}
