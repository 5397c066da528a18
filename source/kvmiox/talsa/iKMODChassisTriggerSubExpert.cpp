/*
 * Passes control steps on to the trigger's route and, on detaching, releases it before clearing
 * its settings; `_route` must be set by then.
 */
#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"

#include "kvmiox/tRoute.h"

namespace nKVMEX100
{

void iKMODChassisTriggerSubExpert::detach(tStatus2& status)
{
    _route->release(status);
    _route->forgetPolarityAndAttributes(status);
}

void iKMODChassisTriggerSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    _route->addControlOperations(step, list, status);
}

}
