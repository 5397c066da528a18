// How a task learns from its experts where raw samples flow, and how to turn them into values and back. A task asks
// after it has compiled, and again when a setting was changed while it runs.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvobxu/tObject.h"

namespace nKVEXS200
{

class iInputExpression;
class iOutputExpression;
class tTerminal;

// Offered by the device expert of a chassis, which knows the streams of its task.
class iTerminalProviderExpert : public virtual tObject
{
public:
    static tClassKey<iTerminalProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Adds a terminal for each stream. The experts own them. `handled` is raised when there was one to add.
    virtual void addTerminals(nKVEXL200::iItemAdder<const tTerminal*>&, bool& handled, tStatus2&) = 0;
};

// Offered by a link of an input channel: the one that knows the last step from raw samples to the channel's value.
class iInputProviderExpert : public virtual tObject
{
public:
    static tClassKey<iInputProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The expression belongs to the expert. `changed` is raised when it was built anew, and never lowered.
    virtual const iInputExpression* getInputExpression(bool& changed, tStatus2&) = 0;
};

// Offered by a link whose values can be invalid. It puts a step behind the expression that shows something else then.
class iInputProviderExpert2 : public virtual tObject
{
public:
    static tClassKey<iInputProviderExpert2> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Null when no such step is needed. `changed` is raised when the step was built anew, and never lowered.
    virtual const iInputExpression* getMaskedInputExpression(bool& changed, const iInputExpression& input,
                                                             tStatus2&) = 0;
};

// Offered by a link of an output channel: the one that knows the first step from the channel's value to raw samples.
class iOutputProviderExpert : public virtual tObject
{
public:
    static tClassKey<iOutputProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The expression belongs to the expert. `changed` is raised when it was built anew, and never lowered.
    virtual const iOutputExpression* getOutputExpression(bool& changed, tStatus2&) = 0;
};

}
