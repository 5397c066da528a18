// Collects the control operations of a digital task. The chassis and its modules add to it as they compile, and
// afterwards the task asks it for the four lists.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"

namespace nKVDGX100
{

// Each operation that is put in front goes before all that are there, so those come out in reverse.
enum class tPlacement
{
    front,
    end
};

// An outer provider comes before the single operations on the way up and after them on the way down. An inner one,
// which may rely on them, the other way round.
enum class tNesting
{
    outer,
    inner
};

class iDigControlProviderExpert final : public nKVEXL200::iControlProviderExpert
{
public:
    using tControlOperation = nKVRTL100::tControlOperation;
    using tOperations = nKVEXL200::iItemAdder<tControlOperation>;

    // For a part that tells its operations to a list, as routes do. They go in as one block, in their order.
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

    void addCommit(const tControlOperation&, tPlacement, tStatus2&);
    void addStart(const tControlOperation&, tPlacement, tStatus2&);
    void addStop(const tControlOperation&, tPlacement, tStatus2&);
    void addUncommit(const tControlOperation&, tPlacement, tStatus2&);
    tBlock commitBlock(tPlacement placement) { return {_commit, placement}; }
    tBlock uncommitBlock(tPlacement placement) { return {_uncommit, placement}; }

    // It is asked when the lists are gathered. Of two that nest alike, the earlier is the outer.
    void registerProvider(iControlProviderExpert&, tNesting ofCommit, tNesting ofStart, tStatus2&);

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
