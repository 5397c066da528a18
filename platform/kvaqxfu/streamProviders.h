// How a task learns from its experts where raw samples flow, and how to turn them into values and back.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvobxu/tObject.h"

namespace nKVEXS200
{

class iInputExpression;
class iOutputExpression;
class tTerminal;

class iTerminalProviderExpert : public virtual tObject
{
public:
    static tClassKey<iTerminalProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void addTerminals(nKVEXL200::iItemAdder<const tTerminal*>&, bool& handled, tStatus2&) = 0;
};

// In all three providers `changed` is raised when the expression was built anew, and never lowered.
class iInputProviderExpert : public virtual tObject
{
public:
    static tClassKey<iInputProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual const iInputExpression* getInputExpression(bool& changed, tStatus2&) = 0;
};

class iInputProviderExpert2 : public virtual tObject
{
public:
    static tClassKey<iInputProviderExpert2> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual const iInputExpression* getMaskedInputExpression(bool& changed, const iInputExpression& input,
                                                             tStatus2&) = 0;
};

class iOutputProviderExpert : public virtual tObject
{
public:
    static tClassKey<iOutputProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual const iOutputExpression* getOutputExpression(bool& changed, tStatus2&) = 0;
};

}
