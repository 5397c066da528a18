/*
 * Keeps four lists of single control operations and a list of providers, and merges them when the
 * task asks for its commit, start, stop or uncommit operations. Whatever is added goes through a
 * tBlock, which fixes the place of insertion when it is made. gather() does the merging for all
 * four lists, steered by a tPhase. Providers are held by plain pointer, so each must live until
 * clear() has dropped it or the lists have been gathered for the last time.
 */
#include "kvdgxu/iDigControlProviderExpert.h"

namespace nKVDGX100
{

PLATFORM_CLASS_KEY(iDigControlProviderExpert);

// What differs between the four lists: the collected operations, the operation that asks a provider, the nesting that
// counts, and the direction.
struct iDigControlProviderExpert::tPhase
{
    const tVector<tControlOperation>& collected;
    void (iControlProviderExpert::*ask)(tOperations&, tStatus2&);
    tNesting tProvider::*nesting;
    bool goesUp;
};

void iDigControlProviderExpert::tBlock::add(const tControlOperation& operation, tStatus2& status)
{
    if (status.isError()) return;
    // _next moves on with each operation, so a block in front of [a] that gets x and then y gives
    // [x, y, a]. Two single additions in front use a new block each, both starting at 0, and give
    // [y, x, a].
    _list.insert(_list.begin() + _next, operation);
    if (checkAllocation(_list, status)) ++_next;
}

void iDigControlProviderExpert::addCommit(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_commit, placement).add(operation, status);
}

void iDigControlProviderExpert::addStart(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_start, placement).add(operation, status);
}

void iDigControlProviderExpert::addStop(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_stop, placement).add(operation, status);
}

void iDigControlProviderExpert::addUncommit(const tControlOperation& operation, tPlacement placement, tStatus2& status)
{
    tBlock(_uncommit, placement).add(operation, status);
}

void iDigControlProviderExpert::registerProvider(iControlProviderExpert& expert, tNesting ofCommit, tNesting ofStart,
                                                 tStatus2& status)
{
    if (!status.isError() && !_providers.tryAppend({&expert, ofCommit, ofStart})) report(status, statuses::outOfMemory);
}

void iDigControlProviderExpert::clear(tStatus2& status)
{
    if (status.isError()) return;
    for (tVector<tControlOperation>* list : {&_commit, &_start, &_stop, &_uncommit}) list->clear();
    _providers.clear();
}

// On the way down everything comes in the reverse order of the way up.
void iDigControlProviderExpert::gather(const tPhase& phase, tOperations& list, tStatus2& status) const
{
    // With A outer, B inner and C outer, registered in this order, the way up gives A, C, the
    // single operations, B. The way down gives B, the single operations, C, A, while the single
    // operations keep the order of their own list.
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

void iDigControlProviderExpert::addCommitControlOperations(tOperations& list, tStatus2& status)
{
    gather({_commit, &iControlProviderExpert::addCommitControlOperations, &tProvider::ofCommit, true}, list, status);
}

void iDigControlProviderExpert::addStartControlOperations(tOperations& list, tStatus2& status)
{
    gather({_start, &iControlProviderExpert::addStartControlOperations, &tProvider::ofStart, true}, list, status);
}

void iDigControlProviderExpert::addStopControlOperations(tOperations& list, tStatus2& status)
{
    // Stop takes the nesting of start, and uncommit that of commit, so that a provider lies at the
    // same depth on both ways.
    gather({_stop, &iControlProviderExpert::addStopControlOperations, &tProvider::ofStart, false}, list, status);
}

void iDigControlProviderExpert::addUncommitControlOperations(tOperations& list, tStatus2& status)
{
    gather({_uncommit, &iControlProviderExpert::addUncommitControlOperations, &tProvider::ofCommit, false}, list,
           status);
}

}
