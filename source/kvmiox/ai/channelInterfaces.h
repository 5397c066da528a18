// What other experts ask of a module's analog-input channel without knowing its class.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVMEX100
{

class tAITerminalSubExpert;

class iKMODAIChannelQueries : public virtual tObject
{
public:
    static inline tClassKey<iKMODAIChannelQueries> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual bool hasOwnConverter(tStatus2&) = 0;
};

class iAITerminalSubExpertProvider : public virtual tObject
{
public:
    static inline tClassKey<iAITerminalSubExpertProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual tAITerminalSubExpert& getTerminalSubExpert() = 0;
};

}
