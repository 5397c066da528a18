// Takes the tristate attribute of a line to its port while the task holds the hardware. At other times the port's
// record carries it.
#pragma once

#include "kvaqxfu/tAttribute.h"
#include "kvdgxu/tLineTree.h"

namespace nKVDGX100
{

// Sends the changes of one device. Within a transaction each port gets one operation for all its lines, at the end.
class tTristateHelper : public tPlatformAllocated
{
public:
    explicit tTristateHelper(nKVEXL200::iTaskFacade& task) : _task(task) {}

    void setLine(const tLineNode&, bool tristated, tStatus2&);
    void beginTransaction() { _inTransaction = true; }
    void endTransaction(tStatus2&);

private:
    // The lines of a port that were changed, and those of them that drive their level from now on.
    struct tChange
    {
        uint32_t portID;
        uint32_t lines;
        uint32_t driven;
    };

    nKVEXL200::iTaskFacade& _task;
    tVector<tChange> _changes;
    bool _inTransaction = false;
};

// The committal strategy of one line's tristate attribute.
class tTristateCommittal : public tObject, public nKVEXL200::iAttributeCommittalStrategy
{
public:
    static tClassKey<tTristateCommittal> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    tTristateCommittal(tTristateHelper& helper, tLineNode& line) : _line(&line), _helper(helper) {}

    void commit(nKVEXL200::iAttribute&, tStatus2&) override;

protected:
    tLineNode* _line;

private:
    tTristateHelper& _helper;
};

}
