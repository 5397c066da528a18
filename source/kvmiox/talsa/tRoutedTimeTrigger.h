// A trigger of counters that can come at a time. It has a route to itself, which is made once the task knows which of
// the chassis's time triggers it has got.
#pragma once

#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"

namespace nKVMEX100
{

class tRoutedTimeTrigger
{
public:
    explicit tRoutedTimeTrigger(const tTimeTriggerIDs& ids) : _trigger(ids) {}

    // Needs a chassis that keeps time.
    void initialize(const tExpertContext& context, tMIOAttributeMap& attributes, tDeferredEnd destination,
                    tStatus2& status)
    {
        bindDeferredRoutes(record, context, {}, destination, status);
        route.initialize(context, {.deferred = true}, status);
        route.setCollector(record.settings);
        _trigger.initialize(context, attributes, route, record.settings, status);
    }

    // Called when the trigger is to come at a time. Unless it is, the rest does nothing.
    void attach(tStatus2& status)
    {
        _isWanted = true;
        _trigger.attach(status);
    }

    // Called when the trigger isn't to come at a time, and gives back what it took for that before.
    void detach(tStatus2& status)
    {
        _isWanted = false;
        _trigger.detach(status);
        record.uncommit(status);
    }

    // The owner has to set the route's destinations before this.
    void compile(tStatus2& status)
    {
        if (!_isWanted) return;
        _trigger.configureRoute(status);
        record.commit(status);
    }

    // Adds the commands of the trigger. The owner adds those of `record`, since it knows where in the list they belong.
    void addControlOperations(tStep step, tControlList& list, tStatus2& status)
    {
        if (_isWanted) _trigger.addControlOperations(step, list, status);
    }

    tDeferredRoutes record;
    tRoute route;

private:
    tChassisTimeTriggerSubExpert _trigger;
    bool _isWanted = false;
};

}
