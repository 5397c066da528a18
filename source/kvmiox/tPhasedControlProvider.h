// The base of an expert that tells its control operations in one function for all four phases, as its parts do.
#pragma once

#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

class tPhasedControlProvider : public virtual nKVEXL200::iControlProviderExpert
{
public:
    virtual void addControlOperations(tPhase, tControlList&, tStatus2&) = 0;

    void addCommitControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tPhase::commit, list, status);
    }
    void addStartControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tPhase::start, list, status);
    }
    void addStopControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tPhase::stop, list, status);
    }
    void addUncommitControlOperations(tControlList& list, tStatus2& status) final
    {
        addControlOperations(tPhase::uncommit, list, status);
    }
};

}
