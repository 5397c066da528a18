#include "kvdgxu/iDigControlProviderExpert.h"

namespace nKVDGX100
{

using tCollector = iDigControlProviderExpert;

PLATFORM_CLASS_KEY(iDigControlProviderExpert);

struct tCollector::tPhase
{
    const tVector<tControlOperation>& collected;
    void (iControlProviderExpert::*ask)(tOperations&, tStatus2&);
    tNesting tProvider::*nesting;
    bool goesUp;
};

void tCollector::tBlock::add(const tControlOperation& operation, tStatus2& status)
{
    if (status.isError()) return;
    _list.insert(_list.begin() + _next, operation);
    if (checkAllocation(_list, status)) ++_next;
}

void tCollector::addCommit(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_commit, placement).add(operation, status);
}

void tCollector::addStart(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_start, placement).add(operation, status);
}

void tCollector::addStop(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_stop, placement).add(operation, status);
}

void tCollector::addUncommit(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_uncommit, placement).add(operation, status);
}

void tCollector::registerProvider(iControlProviderExpert& expert, tNesting ofCommit, tNesting ofStart, tStatus2& status)
{
    if (!status.isError() && !_providers.tryAppend({&expert, ofCommit, ofStart})) report(status, statuses::outOfMemory);
}

void tCollector::gather(const tPhase& phase, tOperations& list, tStatus2& status) const
{
    const auto askProviders = [&](tNesting wanted) {
        for (size_t i = 0; i < _providers.size() && !status.isError(); ++i)
        {
            const tProvider& provider = _providers[phase.goesUp ? i : _providers.size() - 1 - i];
            if (provider.*phase.nesting == wanted) (provider.expert->*phase.ask)(list, status);
        }
    };
    askProviders(phase.goesUp ? tNesting::outer : tNesting::inner);
    for (const tControlOperation& operation : phase.collected) list.add(operation, status);
    askProviders(phase.goesUp ? tNesting::inner : tNesting::outer);
}

void tCollector::addCommitControlOperations(tOperations& list, tStatus2& status)
{
    gather({_commit, &iControlProviderExpert::addCommitControlOperations, &tProvider::ofCommit, true}, list, status);
}

void tCollector::addStartControlOperations(tOperations& list, tStatus2& status)
{
    gather({_start, &iControlProviderExpert::addStartControlOperations, &tProvider::ofStart, true}, list, status);
}

void tCollector::addStopControlOperations(tOperations& list, tStatus2& status)
{
    gather({_stop, &iControlProviderExpert::addStopControlOperations, &tProvider::ofStart, false}, list, status);
}

void tCollector::addUncommitControlOperations(tOperations& list, tStatus2& status)
{
    gather({_uncommit, &iControlProviderExpert::addUncommitControlOperations, &tProvider::ofCommit, false}, list,
           status);
}

}
