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

// What a strategy knows of its task.
class iSyncStrategyTaskFacade
{
public:
    // Where a channel is.
    struct tChannelPlace
    {
        // The place of the chassis among getDevices().
        size_t device = 0;
        // The name of the module.
        tWideView module;
    };

    virtual nKVEXL200::iTaskFacade& getTask() = 0;
    // The chassis, in the order of their first channels. They don't change in the life of a strategy.
    virtual tSyncDevices getDevices() const = 0;
    // The attribute on all channels that have it.
    virtual tAttributeVector getChannelAttributes(uint32_t id, tStatus2&) = 0;
    // Whether the user has given the chassis that timing attribute by a setting on the task as a whole.
    virtual bool isSetOnTask(uint32_t id, const tSyncDevice&) const = 0;
    // Finds a channel by its name. An unknown one is channelNotInTask.
    virtual tChannelPlace findChannel(tWideView name, tStatus2&) = 0;

protected:
    ~iSyncStrategyTaskFacade() = default;
};

// Tells which attributes of which chassis stand behind one of the task as a whole. The lists are empty after an error.
class iMultiDeviceAttributeAccessor : public virtual tObject
{
public:
    static tClassKey<iMultiDeviceAttributeAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual tAttributeVector queryTimingAttributes(uint32_t id, tWideView channel, tStatus2&) = 0;
    virtual tAttributeVector queryDeviceAttributes(uint32_t id, tWideView channel, tStatus2&) = 0;
};

// One way to keep several chassis in step. The task creates it by its class name, and may go on using it for as long as
// it fits.
class iSynchronizationStrategy : public virtual tObject
{
public:
    using tControlList = nKVEXL200::iItemAdder<nKVRTL100::tControlOperation>;

    static tClassKey<iSynchronizationStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Once, and before all else. The task outlives the strategy.
    virtual void initialize(iSyncStrategyTaskFacade&, tStatus2&) = 0;
    // Gives the attributes of the chassis back what they held before the strategy wrote to them. A task that keeps its
    // experts calls this before it verifies them again, or has a wish said to them. It can't fail.
    virtual void reset() = 0;
    // Whether the strategy fits the settings of the task.
    virtual bool isApplicable(tStatus2&) = 0;
    // Sets the clocks and triggers of the chassis. The task calls this before the chassis analyse their timing.
    virtual void analyzeTiming(tStatus2&) = 0;
    // Passes on what the chassis have found out. The task calls this after they have analysed their timing, and before
    // they compile.
    virtual void compile(tStatus2&) = 0;
    // Adds commands that go before those of the chassis.
    virtual void enumerateControlOperations(tControlList& commit, tControlList& start, tStatus2&) = 0;
    // Null before initialize.
    virtual iMultiDeviceAttributeAccessor* getAttributeAccessor() = 0;
    // An interface of the chassis that speaks for the task in this matter, or null.
    virtual tObject* queryExpertInterface(const tClass&, tStatus2&) = 0;
};

}
