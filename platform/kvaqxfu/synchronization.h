// What lets one task run on several chassis. Their timing experts offer strategies by class name; the task takes the
// first that all of them offer and that fits its settings. A strategy works only on the experts' attributes, and lives
// no longer than these.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/iTimingExpert.h"

namespace nKVSYN100
{

// A chassis of the task.
struct tSyncDevice
{
    tGUID guid;
    tWideView name;
    nKVEXL200::iDeviceExpert* expert = nullptr;
    nKVEXL200::iTimingExpert* timing = nullptr;
};

using tSyncDevices = std::span<const tSyncDevice>;
using tAttributeVector = tVector<nKVEXL200::iAttribute*>;

class iSyncStrategyTaskFacade
{
public:
    struct tChannelPlace
    {
        size_t device = 0; // among getDevices()
        tWideView module;
    };

    virtual nKVEXL200::iTaskFacade& getTask() = 0;
    // In the order of their first channels. They don't change in the life of a strategy.
    virtual tSyncDevices getDevices() const = 0;
    // Of those channels that have the attribute.
    virtual tAttributeVector getChannelAttributes(uint32_t id, tStatus2&) = 0;
    // Whether the user has given the chassis that timing attribute by a setting on the task as a whole.
    virtual bool isSetOnTask(uint32_t id, const tSyncDevice&) const = 0;
    // An unknown one is channelNotInTask.
    virtual tChannelPlace findChannel(tWideView name, tStatus2&) = 0;

protected:
    ~iSyncStrategyTaskFacade() = default;
};

// Which attributes of which chassis stand behind one of the task as a whole. The lists are empty after an error.
class iMultiDeviceAttributeAccessor : public virtual tObject
{
public:
    static tClassKey<iMultiDeviceAttributeAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual tAttributeVector queryTimingAttributes(uint32_t id, tWideView channel, tStatus2&) = 0;
    virtual tAttributeVector queryDeviceAttributes(uint32_t id, tWideView channel, tStatus2&) = 0;
};

class iSynchronizationStrategy : public virtual tObject
{
public:
    using tControlList = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

    static tClassKey<iSynchronizationStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Once. The task outlives the strategy.
    virtual void initialize(iSyncStrategyTaskFacade&, tStatus2&) = 0;
    virtual bool isApplicable(tStatus2&) = 0;
    // Before the chassis analyse their timing,
    virtual void analyzeTiming(tStatus2&) = 0;
    // and between that and their compile.
    virtual void compile(tStatus2&) = 0;
    // What goes before the operations of the chassis.
    virtual void enumerateControlOperations(tControlList& commit, tControlList& start, tStatus2&) = 0;
    // Null before initialize.
    virtual iMultiDeviceAttributeAccessor* getAttributeAccessor() = 0;
    // Of the chassis that speaks for the task in this matter, or null.
    virtual tObject* queryExpertInterface(const tClass&, tStatus2&) = 0;
};

}
