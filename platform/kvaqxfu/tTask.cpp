// The states of a task. Its channels are in tTask_channels.cpp, its settings and experts in tTask_settings.cpp.
#include "kvaqxfu/tTask.h"

#include "kvaqxfu/tItemList.h"
#include "kvdvcu/tStorageSession.h"
#include "numbers/attributes.h"

using nKVRSC100::tStoreLock;
using nKVSYN100::tTaskState;

namespace nKVEXL200
{
namespace
{

// Reads or writes. When the task loses a device meanwhile, it reports that, whatever the loss has led to.
template <class Transfer> size_t transfer(tTaskRecords& task, tStatus2& status, Transfer move)
{
    size_t scans = 0;
    if (!status.isError())
        withOwnStatus(status, [&](tStatus2& own) {
            scans = move(own);
            if (own.isError()) task.checkDevices(status);
        });
    return scans;
}

}

PLATFORM_CLASS_KEY(tTask);

void* tTask::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tTaskRecords, iChannelTaskFacade, iTaskStateObserverRegistrar>(this, key);
}

// The experts give back what they have of the task as they end, so they go while it is whole.
tTask::~tTask()
{
    withDroppedStatus([&](tStatus2& dropped) { unreserve(dropped); });
    forgetExperts();
}

// The order matters. Channels come first, because timing depends on what the modules can do with them. The strategy
// sets the clocks before the chassis check theirs, and learns the outcome before they compile. Records exist only after
// that, so commands and streams are asked for last.
void tTask::verify(tStatus2& status)
{
    if (status.isError() || isRuntimeAvailable(status)) return;
    // It is asked first, so that a change from another thread shows afterwards.
    _storeRevision = storeRevision(status);
    provideExperts(tExpertUse::none, status);
    if (status.isError()) return;
    _expertUse = tExpertUse::verified;
    _synchronization.reset();
    checkChannelsAreOfOneType(status);
    _experts.analyzeChannels(status);
    nKVSYN100::iSynchronizationStrategy* strategy = _synchronization.choose(status);
    if (strategy) strategy->analyzeTiming(status);
    _experts.analyzeTiming(status);
    if (strategy) strategy->compile(status);
    _experts.compile(status);
    gatherControlLists(status);
    _streams.findTerminals(_experts, status);
    _verified = !status.isError();
}

std::string_view tTask::synchronizationStrategy() const
{
    const nKVSYN100::iSynchronizationStrategy* strategy = _synchronization.chosen();
    return strategy ? withDroppedStatus([&](tStatus2& own) { return strategy->getClass(own); }).getName() : "";
}

// A task has only analog inputs, or only digital outputs, and so on.
void tTask::checkChannelsAreOfOneType(tStatus2& status)
{
    std::optional<int32_t> common;
    for (const tTaskChannels::tChannel* channel : channels())
    {
        if (status.isError()) return;
        const auto* type =
            castTo<tAttribute<int32_t>>(channel->expert->queryChannelAttributePtr(attributes::channelType, status));
        if (!type) continue;
        if (common.value_or(type->currentValue) != type->currentValue)
            report(status, statuses::channelsDiffer)
                .attributeWithValue(attributes::channelType, type->currentValue)
                .item(reportItem::channelName, channel->name);
        common = type->currentValue;
    }
}

// Puts the commands of all chassis into four lists.
void tTask::gatherControlLists(tStatus2& status)
{
    tVector<iControlProviderExpert*> chassis;
    _experts.forEachRoot<iControlProviderExpert>(status, [&](iControlProviderExpert& each) { chassis.append(&each); });
    checkAllocation(chassis, status);
    tItemList<tControlOperation> commit, start, stop, uncommit;
    if (auto* strategy = _synchronization.chosen()) strategy->enumerateControlOperations(commit, start, status);

    // The first chassis is the master. It starts last, when the others wait for it, and stops first.
    for (size_t i = 0; i < chassis.size(); ++i)
    {
        chassis[i]->addCommitControlOperations(commit, status);
        chassis[chassis.size() - 1 - i]->addStartControlOperations(start, status);
        chassis[i]->addStopControlOperations(stop, status);
        chassis[chassis.size() - 1 - i]->addUncommitControlOperations(uncommit, status);
    }
    _lists = {std::move(commit.items), std::move(start.items), std::move(stop.items), std::move(uncommit.items)};
}

void tTask::reserve(tStatus2& status)
{
    heedAbort(status);
    goUpTo(tState::reserved, status);
}

void tTask::commit(tStatus2& status)
{
    heedAbort(status);
    goUpTo(tState::committed, status);
}

void tTask::start(tStatus2& status)
{
    if (channels().empty()) report(status, statuses::noChannels);
    heedAbort(status);
    if (!isRunning()) _stateBeforeStart = _state;
    goUpTo(tState::running, status);
}

void tTask::stop(tStatus2& status)
{
    heedAbort(status);
    if (isRunning()) goDownTo(_stateBeforeStart, status);
}

void tTask::unreserve(tStatus2& status)
{
    goDownTo(tState::idle, status);
}

void tTask::abort(tStatus2& status)
{
    if (!status.isError()) _isAbortDue = true;
}

void tTask::heedAbort(tStatus2& status)
{
    if (!status.isError() && _isAbortDue.exchange(false)) unreserve(status);
}

// A task whose hardware is gone, for whatever reason, begins at the bottom.
void tTask::goUpTo(tState goal, tStatus2& status)
{
    if (status.isError()) return;
    if (!isRuntimeAvailable(status))
    {
        _state = tState::idle;
        if (!_verified || hasStoreChanged(status)) verify(status);
        tTaskRecords::reserve(status);
        // Nobody calibrates a module that a task holds, but until then it could happen. It can't while the task tries
        // again.
        if (hasStoreChanged(status))
        {
            const tStoreLock store(tStoreLock::reading);
            tTaskRecords::unreserve(status);
            verify(status);
            tTaskRecords::reserve(status);
        }
        if (!status.isError()) _state = tState::reserved;
    }
    if (_state < goal) checkDevices(status);
    if (_state == tState::reserved && goal > _state)
    {
        perform(_lists.commit, status);
        if (!status.isError()) _state = tState::committed;
        tellObservers(tTaskState::committed, status);
    }
    if (_state == tState::committed && goal > _state)
    {
        _streams.startOver();
        perform(_lists.start, status);
        if (!status.isError()) _state = tState::running;
    }
    abortAfterFailure(status);
}

void tTask::goDownTo(tState goal, tStatus2& status)
{
    if (status.isError()) return;
    if (_state == tState::running && goal < _state)
    {
        _state = tState::committed;
        perform(_lists.stop, status);
    }
    if (_state == tState::committed && goal < _state)
    {
        perform(_lists.uncommit, status);
        tellObservers(tTaskState::uncommitted, status);
        if (!status.isError()) _state = tState::reserved;
    }
    if (goal == tState::idle && !status.isError())
    {
        _state = tState::idle;
        tTaskRecords::unreserve(status);
        tellObservers(tTaskState::unreserved, status);
    }
    abortAfterFailure(status);
}

// Taking the runtime down undoes the control codes that stand, so no list is performed.
void tTask::abortAfterFailure(tStatus2& status)
{
    if (!status.isError()) return;
    withOwnStatus(status, [&](tStatus2& own) { tTaskRecords::unreserve(own); });
    withOwnStatus(status, [&](tStatus2& own) { tellObservers(tTaskState::unreserved, own); });
    if (std::exchange(_state, tState::idle) >= tState::committed)
        withOwnStatus(status, [&](tStatus2& own) { tellObservers(tTaskState::aborted, own); });
}

size_t tTask::read(std::span<double> scans, double timeoutSeconds, tStatus2& status)
{
    start(status);
    return transfer(*this, status,
                    [&](tStatus2& own) { return _streams.read(*this, channels(), scans, timeoutSeconds, own); });
}

size_t tTask::write(std::span<const double> scans, double timeoutSeconds, tStatus2& status)
{
    if (channels().empty()) report(status, statuses::noChannels);
    commit(status);
    return transfer(*this, status,
                    [&](tStatus2& own) { return _streams.write(*this, channels(), scans, timeoutSeconds, own); });
}

void tTask::registerObserver(nKVSYN100::iTaskStateObserver& observer, tTaskState state, tStatus2& status)
{
    if (!status.isError() && !_observations.tryAppend({&observer, state})) report(status, statuses::outOfMemory);
}

void tTask::unregisterObserver(nKVSYN100::iTaskStateObserver& observer, tTaskState state, tStatus2& status)
{
    const tObservation* found = std::ranges::find(_observations, tObservation(&observer, state));
    if (!status.isError() && found != _observations.end()) _observations.erase(found);
}

void tTask::tellObservers(tTaskState entered, tStatus2& status)
{
    for (size_t i = 0; i < _observations.size() && !status.isError(); ++i)
        if (_observations[i].second == entered) _observations[i].first->taskStateChanged(entered, status);
}

}
