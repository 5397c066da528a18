// One way in which a trigger can come about: on a digital edge, in an analog window, at a time. A trigger owns one of
// these for each type that it offers, and they take turns at the route into its timing engine.
#pragma once

#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

class tRoute;

class iKMODChassisTriggerSubExpert : public tPlatformAllocated
{
public:
    iKMODChassisTriggerSubExpert() = default;
    iKMODChassisTriggerSubExpert(const iKMODChassisTriggerSubExpert&) = delete;
    iKMODChassisTriggerSubExpert& operator=(const iKMODChassisTriggerSubExpert&) = delete;
    virtual ~iKMODChassisTriggerSubExpert() = default;

    // Called at every verification that finds this type selected.
    virtual void attach(tStatus2&) {}
    // Called when the task is compiled: routes the trigger into its engine.
    virtual void configureRoute(tStatus2&) = 0;
    // Called when another type is selected: gives back what this one holds.
    virtual void detach(tStatus2&);
    virtual void addControlOperations(tStep, tControlList&, tStatus2&);

protected:
    // The route from the trigger into the engine, which belongs to the trigger that owns this object.
    tRoute* _route = nullptr;
};

}
