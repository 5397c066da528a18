// What a chassis is in every task on analog or counter modules: the parent of their experts, and the keeper of its
// channels, of the transfer that was picked, and of the records that watch over the task.
#pragma once

#include "kvaqxfu/streamProviders.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/iDataTransferSubExpert.h"
#include "kvmiox/talsa/tChassisLink.h"
#include "kvmiox/talsa/tStatusCollectors.h"
#include "kvmiox/talsa/tSyncMonitor.h"
#include "kvmiox/talsa/tWatchdogTaskInteractionSubExpert.h"

namespace nKVMEX100
{

class tChassisTimingExpert;

class tChassisDeviceExpert : public virtual nKVEXL200::iDeviceExpert,
                             public virtual nKVEXS200::iTerminalProviderExpert,
                             public virtual nKVEXL200::iControlProviderExpert
{
public:
    static inline tClassKey<tChassisDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override;
    // Before the first compile it adds nothing, and neither do the control lists.
    void addTerminals(tTerminalList&, bool& handled, tStatus2&) override;

protected:
    tChassisDeviceExpert(uint32_t syncUnlockedID, uint32_t syncUnlockedChannelsID)
        : _syncUnlock(syncUnlockedID, syncUnlockedChannelsID)
    {}

    // Not null once the expert is ready.
    virtual tChassisTimingExpert* _timingExpert() = 0;

    // False under an error, and with one when initialize hasn't succeeded.
    bool _isReady(tStatus2&) const;
    void _initializeAttributes(tAttributeHash, std::span<const tStatusIDs>, tStatus2&);
    // The engine is the primitive that hears when the chassis falls out of step.
    void _initializeWatchers(uint32_t engineSettingsID, tStatus2&);
    // Answers its timing expert, or null after an error.
    nKVEXL200::iTimingExpert* _addModule(iDeviceExpert&, tStatus2&);

    void _verifySyncMonitor(tStatus2&);
    // Watchdog and sync monitor. The link's turn isn't the same in all tasks.
    void _commitWatchers(tStatus2&);

    tExpertContext _context;
    bool _isInitialized = false;
    iDeviceExpert* _parent = nullptr;
    tModuleExperts _modules;
    tChassisChannels _channels;
    iDataTransferSubExpert* _transfer = nullptr;
    tMIOAttributeMap _attributes;

    tChassisLink _link;
    tSyncMonitor _syncMonitor;
    tWatchdogTaskInteractionSubExpert _watchdog;

private:
    tSyncUnlockAttributes _syncUnlock;
    tStatusCollectors _statuses;
};

}
