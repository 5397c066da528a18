#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"

#include "kvmiox/tRoute.h"

namespace nKVMEX100
{

void iKMODChassisTriggerSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    _route->addControlOperations(step, list, status);
}

}
