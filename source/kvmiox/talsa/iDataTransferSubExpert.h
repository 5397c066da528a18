// One way in which samples travel between a chassis and the host. The chassis's device expert has several, picks one at
// each compile, and has the others release what they hold.
#pragma once

#include "kvaqxfu/tTerminal.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

using tTerminalList = nKVEXL200::iItemAdder<const nKVEXS200::tTerminal*>;

class iDataTransferSubExpert
{
public:
    virtual ~iDataTransferSubExpert() = default;

    // Fills the transfer's share of the task's records, and its own.
    virtual void compile(tStatus2&) = 0;
    // Hands its own records to the task.
    virtual void commit(tStatus2&) {}
    virtual void release(tStatus2&) {}

    // Tells the task which primitive has the raw samples. `handled` is raised when there is one.
    virtual void addTerminals(tTerminalList&, bool& handled, tStatus2&) = 0;
    virtual void addControlOperations(tStep, tControlList&, tStatus2&) {}
};

// A transfer without a DMA expert has to tell its terminal itself.
class tNonDMADataTransferSubExpert : public iDataTransferSubExpert
{
public:
    void addTerminals(tTerminalList& terminals, bool& handled, tStatus2& status) override
    {
        if (status.isError()) return;
        handled = true;
        terminals.add(&_terminal, status);
    }

protected:
    nKVEXS200::tTerminal _terminal;
};

}
