// A task's choice of the strategy that keeps its chassis in step. With one chassis there is none.
#pragma once

#include "kvaqxfu/synchronization.h"
#include "kvaqxfu/tTaskChannels.h"
#include "kvaqxfu/tTaskWishes.h"

namespace nKVEXL200
{

// The part of a task that finds a strategy, and tells it of the task.
class tTaskSynchronization final : private nKVSYN100::iSyncStrategyTaskFacade
{
public:
    tTaskSynchronization(iTaskFacade& task, const tExpertTree& experts, const tTaskChannels& channels,
                         const tTaskWishes& wishes)
        : _task(task), _experts(experts), _channels(channels), _wishes(wishes)
    {}
    ~tTaskSynchronization() { forget(); }

    // Has the strategy take back what it has told the chassis.
    void reset()
    {
        if (_strategy) _strategy->reset();
    }
    // Drops the strategy. To be called before the task's channels change, since they tell which strategies are offered,
    // and before its experts go.
    void forget();

    // Picks the first strategy that all chassis offer and that fits the settings. To be called at each verification.
    // The one that was chosen before goes on if it is still the first. When none fits: notSupported.
    nKVSYN100::iSynchronizationStrategy* choose(tStatus2&);
    // Null when there is no strategy, and before one is chosen.
    nKVSYN100::iSynchronizationStrategy* chosen() const { return _isChosen ? _strategy.get() : nullptr; }
    // Tells which chassis' attributes a setting on the whole task means. Null for a task on one chassis, and when no
    // strategy is offered.
    nKVSYN100::iMultiDeviceAttributeAccessor* attributes(tStatus2&);

private:
    iTaskFacade& getTask() override { return _task; }
    nKVSYN100::tSyncDevices getDevices() const override { return _devices; }
    nKVSYN100::tAttributeVector getChannelAttributes(uint32_t id, tStatus2&) override;
    bool isSetOnTask(uint32_t id, const nKVSYN100::tSyncDevice&) const override;
    tChannelPlace findChannel(tWideView name, tStatus2&) override;

    bool hasSeveralChassis(tStatus2&);
    tVector<tNarrowString> namesOfferedByAll(tStatus2&) const;
    std::unique_ptr<nKVSYN100::iSynchronizationStrategy> create(const tNarrowString& className, tStatus2&);

    iTaskFacade& _task;
    const tExpertTree& _experts;
    const tTaskChannels& _channels;
    const tTaskWishes& _wishes;
    tVector<nKVSYN100::tSyncDevice> _devices;
    // The chosen strategy. Until one is chosen, any that can tell where the attributes are.
    std::unique_ptr<nKVSYN100::iSynchronizationStrategy> _strategy;
    bool _isChosen = false;
};

}
