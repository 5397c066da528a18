// A supervisor runs one primitive of a runtime, configured from one settings record. The runtime creates it by class
// name and takes it through initialize, bind, reserve, configure, the control codes, and back.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVRTL100
{

class iControlParameterBlock;
class iDriverProxyProvider;
class iPrimitiveSettings;

class iPrimitiveSupervisor : public virtual tObject
{
public:
    static tClassKey<iPrimitiveSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initialize(const iPrimitiveSettings*, void* context, tStatus2&) = 0;
    virtual void setSettings(const iPrimitiveSettings*, tStatus2&) = 0;

    // A step up that fails is followed by its step down all the same.
    virtual void bind(iDriverProxyProvider&, tStatus2&) = 0;
    virtual void reserve(tStatus2&) = 0;
    virtual void configure(tStatus2&) = 0;
    virtual void unconfigure(tStatus2&) = 0;
    virtual void unreserve(tStatus2&) = 0;
    virtual void unbind(tStatus2&) = 0;

    // Either block may be null.
    virtual void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&) = 0;
    // No supervisor has a use for this one.
    virtual void auxiliaryControl(uint32_t, iControlParameterBlock*, iControlParameterBlock*, void*, tStatus2&) {}
    // Undoes the control codes that still stand.
    virtual void reset(tStatus2&) = 0;
};

// How a supervisor reaches the other primitives of its runtime. The runtime owns what it hands out.
class iDriverProxyProvider
{
public:
    virtual ~iDriverProxyProvider() = default;

    // Null, without an error, for an unknown ID. Good until the next change list is applied.
    virtual iPrimitiveSupervisor* getPrimitiveSupervisor(uint32_t id, tStatus2&) = 0;
    // The supervisor itself for a primitive of this process. For any other ID a tDriverProxy that lives as long as the
    // runtime, and answers unknownPrimitive while there is no primitive behind it.
    virtual tObject* getDriverProxy(uint32_t id, tStatus2&) = 0;
};

}
