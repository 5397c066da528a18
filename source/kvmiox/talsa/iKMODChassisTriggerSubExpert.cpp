#include "kvmiox/talsa/iKMODChassisTriggerSubExpert.h"

#include "kvmiox/tRoute.h"

namespace nKVMEX100
{

void iKMODChassisTriggerSubExpert::addControlOperations(uint32_t code, tControlList& list, tStatus2& status)
{
    if (code == controls::supervisor::commit) _route->addCommitControlOperations(list, status);
    if (code == controls::supervisor::uncommit) _route->addUncommitControlOperations(list, status);
}

}
