// What other experts ask of a module's analog-input channel without knowing its class.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVMEX100
{

class tAITerminalSubExpert;

// The chassis asks this of each channel, to bring the channels of a task into the order in which they are converted.
class iKMODAIChannelQueries : public virtual tObject
{
public:
    static inline tClassKey<iKMODAIChannelQueries> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual bool hasOwnConverter(tStatus2&) = 0;
};

// Gives access to the part of the channel that knows its input and what it measures.
class iAITerminalSubExpertProvider : public virtual tObject
{
public:
    static inline tClassKey<iAITerminalSubExpertProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual tAITerminalSubExpert& getTerminalSubExpert() = 0;
};

}
