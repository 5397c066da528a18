// A supervisor runs one primitive of a runtime, configured from one settings record. It is the only part of a task that
// touches hardware.
//
// The runtime creates it by class name and takes it through initialize, bind, reserve and configure. Then come the
// commands of the task (controls::supervisor), and the steps back.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVRTL100
{

class iControlParameterBlock;
class iDriverProxyProvider;
class iPrimitiveSettings;

// What a runtime asks of each of its supervisors.
class iPrimitiveSupervisor : public virtual tObject
{
public:
    static tClassKey<iPrimitiveSupervisor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Hands over the record. It lasts as long as the supervisor, or until setSettings brings another.
    virtual void initialize(const iPrimitiveSettings*, void* context, tStatus2&) = 0;
    // Replaces the record, because an expert has changed a setting. The next commands go by the new one.
    virtual void setSettings(const iPrimitiveSettings*, tStatus2&) = 0;

    // Lets the supervisor find the other primitives that it needs. A step up that fails is followed by its step down
    // all the same, here and below.
    virtual void bind(iDriverProxyProvider&, tStatus2&) = 0;
    // Claims what the supervisor needs of the hardware.
    virtual void reserve(tStatus2&) = 0;
    // Prepares the supervisor for commands. The primitives of the driver's side are configured first, so they can be
    // asked.
    virtual void configure(tStatus2&) = 0;
    // Undoes configure.
    virtual void unconfigure(tStatus2&) = 0;
    // Undoes reserve.
    virtual void unreserve(tStatus2&) = 0;
    // Undoes bind. Pointers to other primitives are invalid from here on.
    virtual void unbind(tStatus2&) = 0;

    // Performs a command or answers a question. Either block may be null.
    virtual void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&) = 0;
    // Another way for commands, which no supervisor uses.
    virtual void auxiliaryControl(uint32_t, iControlParameterBlock*, iControlParameterBlock*, void*, tStatus2&) {}
    // Undoes the commands that still stand, after a failure.
    virtual void reset(tStatus2&) = 0;
};

// How a supervisor reaches the other primitives of its runtime. The runtime owns what it hands out.
class iDriverProxyProvider
{
public:
    virtual ~iDriverProxyProvider() = default;

    // The supervisor of another primitive. It is good until the next change list is applied. Null, without an error,
    // for an unknown ID.
    virtual iPrimitiveSupervisor* getPrimitiveSupervisor(uint32_t id, tStatus2&) = 0;
    // Whatever can be sent commands for a primitive. For one of this process that is its supervisor. For any other ID
    // it is a tDriverProxy that lives as long as the runtime, and answers unknownPrimitive while there is no primitive
    // behind it.
    virtual tObject* getDriverProxy(uint32_t id, tStatus2&) = 0;
};

}
