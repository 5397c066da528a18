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
    uint32_t terminal;
    uint32_t filterEnable;

    static const tTriggerIDs start, reference;
};

// Where a trigger comes into the task.
struct tTriggerMaster
{
    size_t device = 0;
    bool isAnalog = false;
    tCaseInsensitiveWString source; // a terminal, or the channel of an analog trigger
};

class tBaseSyncStrategy : public nKVSYN100::iSynchronizationStrategy
{
public:
    using tSyncDevice = nKVSYN100::tSyncDevice;
    using tSyncDevices = nKVSYN100::tSyncDevices;

    static tClassKey<tBaseSyncStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iSynchronizationStrategy>(this, key); }

    void initialize(nKVSYN100::iSyncStrategyTaskFacade&, tStatus2&) override;
    void enumerateControlOperations(tControlList&, tControlList&, tStatus2&) override {}

    // The rest is for the strategy and its parts, once it is initialized.

    nKVSYN100::iSyncStrategyTaskFacade& task() const { return *_task; }
    tSyncDevices devices() const { return _task->getDevices(); }
    const tSyncDevice& master() const { return devices().front(); }
    const nKVRTE220::tTerminalUtilities& terminals() const { return *_terminals; }

    // These write a timing attribute. A missing one is wrongInterface.
    template <class T>
    void setForUser(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (auto* its = _attributeOf<T>(device, id, status)) its->set(attributeState::setByUser, value, status);
    }
    template <class T>
    void setForDriver(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (auto* its = _attributeOf<T>(device, id, status)) its->set(attributeState::setByExpert, value, status);
    }
    template <class T>
    void setCurrent(const tSyncDevice& device, uint32_t id, const std::type_identity_t<T>& value, tStatus2& status)
    {
        if (auto* its = _attributeOf<T>(device, id, status)) its->setValueIfChanged(value, status);
    }

    // Both refuse with notSupported, and name the attribute.
    void errorIfOnDemandTiming(tStatus2&) const;
    void errorIfPauseTriggerConfigured(tStatus2&) const;

    // What keeps glitches off a signal belongs where it comes in, not on the line that passes it on.
    void switchOffFilter(const tSyncDevice&, uint32_t enableID, tStatus2&);

    // Nothing without a trigger, and for one at a time, which any chassis can make. The chassis that has the channel
    // of an analog trigger gets the trigger's type.
    std::optional<tTriggerMaster> determineTriggerMaster(const tTriggerIDs&, tStatus2&);
    void setUpDigitalTrigger(const tSyncDevice&, const tTriggerIDs&, const tCaseInsensitiveWString& source, tStatus2&);
    // A chassis that watches a channel for the master starts by that terminal, as all others do. The trigger's coerced
    // source stays the channel, which its module has to know.
    void redirectAnalogTrigger(const tSyncDevice&, const tTriggerIDs&, const tCaseInsensitiveWString& terminal,
                               tStatus2&);
    // Only that chassis exports the signal, to the terminals that the user gave the task.
    void distributeExportedSignal(uint32_t id, const tSyncDevice& source, tStatus2&);

protected:
    // False under an error, and with one before initialize.
    bool _checkInitialized(tStatus2&) const;
    template <class T> nKVEXL200::tAttribute<T>* _attributeOf(const tSyncDevice& device, uint32_t id, tStatus2& status)
    {
        return castTo<nKVEXL200::tAttribute<T>>(device.timing->queryTimingAttributePtr(id, status), status);
    }

private:
    size_t ownerOfTerminal(tWideView terminal, tStatus2&) const;

    nKVSYN100::iSyncStrategyTaskFacade* _task = nullptr;
    std::unique_ptr<nKVRTE220::tTerminalUtilities> _terminals;
};

}
