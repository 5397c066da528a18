// Collects the control operations of a digital task. The chassis clears it at the start of a compile; then the chassis
// and its modules add to it, and afterwards the task asks it for the four lists.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"

namespace nKVDGX100
{

// Where in its list an operation goes. Each that is put in front goes before all that are there, so those come out in
// reverse.
enum class tPlacement
{
    front,
    end
};

// How a provider's operations lie around the single ones. An outer provider comes before them on the way up and after
// them on the way down. An inner one, which may rely on them, comes the other way round.
enum class tNesting
{
    outer,
    inner
};

// The collector of one task and device. Experts get it from the chassis's device expert by its interface.
class iDigControlProviderExpert final : public nKVEXL200::iControlProviderExpert
{
public:
    using tControlOperation = nKVRTL100::tControlOperation;
    using tOperations = nKVEXL200::iItemAdder<tControlOperation>;

    // A list for a part that tells its operations to one, as routes do. They go in as one block, in their order.
    class tBlock final : public tOperations
    {
    public:
        tBlock(tVector<tControlOperation>& list, tPlacement placement)
            : _list(list), _next(placement == tPlacement::front ? 0 : list.size())
        {}
        void add(const tControlOperation&, tStatus2&) override;

    private:
        tVector<tControlOperation>& _list;
        size_t _next;
    };

    static tClassKey<iDigControlProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iControlProviderExpert>(this, key); }

    // Adds a single operation to the commit list.
    void addCommit(const tControlOperation&, tPlacement, tStatus2&);
    // Adds a single operation to the start list.
    void addStart(const tControlOperation&, tPlacement, tStatus2&);
    // Adds a single operation to the stop list.
    void addStop(const tControlOperation&, tPlacement, tStatus2&);
    // Adds a single operation to the uncommit list.
    void addUncommit(const tControlOperation&, tPlacement, tStatus2&);
    tBlock commitBlock(tPlacement placement) { return {_commit, placement}; }
    tBlock uncommitBlock(tPlacement placement) { return {_uncommit, placement}; }

    // Adds somebody who has operations of its own. It is asked when the lists are gathered. Of two that nest alike, the
    // earlier is the outer.
    void registerProvider(iControlProviderExpert&, tNesting ofCommit, tNesting ofStart, tStatus2&);
    void clear(tStatus2&);

    void addCommitControlOperations(tOperations&, tStatus2&) override;
    void addStartControlOperations(tOperations&, tStatus2&) override;
    void addStopControlOperations(tOperations&, tStatus2&) override;
    void addUncommitControlOperations(tOperations&, tStatus2&) override;

private:
    struct tProvider
    {
        iControlProviderExpert* expert;
        tNesting ofCommit;
        tNesting ofStart;
    };
    struct tPhase;

    void gather(const tPhase&, tOperations&, tStatus2&) const;

    tVector<tControlOperation> _commit, _start, _stop, _uncommit;
    tVector<tProvider> _providers;
};

}
