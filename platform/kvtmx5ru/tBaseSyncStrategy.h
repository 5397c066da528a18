// What the timing chip's library does for every strategy that synchronises chassis built on the chip. The first
// chassis of a task is its master.
#pragma once

#include "kvaqxfu/synchronization.h"
#include "kvrte2u/tTerminalUtilities.h"

namespace nKVTMX5X100
{

// The attributes of the start or the reference trigger.
struct tTriggerIDs
{
    uint32_t type;
    uint32_t digitalSource;
    uint32_t digitalEdge;
    uint32_t analogEdgeSource;
    uint32_t analogWindowSource;
    uint32_t filterEnable;

    static const tTriggerIDs start, reference;
};

// Where a trigger comes into the task.
struct tTriggerMaster
{
    // The place of that chassis among the task's devices.
    size_t device = 0;
    bool isAnalog = false;
    // A terminal, or the channel of an analog trigger.
    tCaseInsensitiveWString source;
};

// The base of the library's strategies. Its public operations are also for the parts that a strategy is made of.
class tBaseSyncStrategy : public nKVSYN100::iSynchronizationStrategy
{
public:
    using tSyncDevice = nKVSYN100::tSyncDevice;
    using tSyncDevices = nKVSYN100::tSyncDevices;

    static tClassKey<tBaseSyncStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iSynchronizationStrategy>(this, key); }

    tBaseSyncStrategy();
    ~tBaseSyncStrategy() override;

    void initialize(nKVSYN100::iSyncStrategyTaskFacade&, tStatus2&) override;
    void reset() override;
    void enumerateControlOperations(tControlList&, tControlList&, tStatus2&) override {}

    // The rest is for the strategy and its parts, once it is initialized.

    nKVSYN100::iSyncStrategyTaskFacade& task() const { return *_task; }
    tSyncDevices devices() const { return _task->getDevices(); }
    // The first chassis, which the others follow.
    const tSyncDevice& master() const { return devices().front(); }
    const nKVRTE220::tTerminalUtilities& terminals() const { return *_terminals; }

    // Writes a timing attribute in the name of the user. A missing one is wrongInterface.
    template <class T>
    void setForUser(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (auto* its = _attributeToWrite<T>(device, id, status)) its->set(attributeState::setByUser, value, status);
    }
    // Writes a timing attribute as an expert does. A missing one is wrongInterface.
    template <class T>
    void setForDriver(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (auto* its = _attributeToWrite<T>(device, id, status)) its->set(attributeState::setByExpert, value, status);
    }
    // Writes the current value of a timing attribute, past its range. A missing one is wrongInterface.
    template <class T>
    void setCurrent(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (auto* its = _attributeToWrite<T>(device, id, status)) its->setValueIfChanged(value, status);
    }

    // Refuses a task without a clock with notSupported, and names the attribute.
    void errorIfOnDemandTiming(tStatus2&) const;
    // Refuses a task with a pause trigger with notSupported, and names the attribute.
    void errorIfPauseTriggerConfigured(tStatus2&) const;

    // Switches the filter of a terminal off. What keeps glitches off a signal belongs where it comes in, not on the
    // line that passes it on.
    void switchOffFilter(const tSyncDevice&, uint32_t enableID, tStatus2&);

    // Finds the chassis where the trigger comes in. Nothing without a trigger, and for one at a time, which any chassis
    // can make. The chassis that has the channel of an analog trigger gets the trigger's type.
    std::optional<tTriggerMaster> determineTriggerMaster(const tTriggerIDs&, tStatus2&);
    // Makes a chassis trigger by an edge on a terminal.
    void setUpDigitalTrigger(const tSyncDevice&, const tTriggerIDs&, const tCaseInsensitiveWString& source, tStatus2&);
    // Makes a chassis that watches a channel for the master start by the terminal, as all others do. The trigger's
    // coerced source stays the channel, which its module has to know.
    void redirectAnalogTrigger(const tSyncDevice&, const tTriggerIDs&, const tCaseInsensitiveWString& terminal,
                               tStatus2&);
    // Lets only that chassis export the signal to the terminals that the user gave the task. Those that another chassis
    // was given alone get the signal from there.
    void distributeExportedSignal(uint32_t id, const tSyncDevice& source, tStatus2&);

protected:
    // False under an error, and with one before initialize().
    bool _checkInitialized(tStatus2&) const;
    // Finds a timing attribute of a chassis that is about to be written, and remembers what it holds for reset(). A
    // missing one is wrongInterface.
    template <class T> nKVEXL200::tAttribute<T>* _attributeToWrite(const tSyncDevice&, uint32_t id, tStatus2&);

private:
    struct iFormerValue;
    template <class T> struct tFormerValue;

    // The place of the chassis that has a terminal, itself or on a module.
    size_t ownerOfTerminal(tWideView terminal, tStatus2&) const;

    nKVSYN100::iSyncStrategyTaskFacade* _task = nullptr;
    std::unique_ptr<nKVRTE220::tTerminalUtilities> _terminals;
    tVector<std::unique_ptr<iFormerValue>> _formerValues;
};

}
