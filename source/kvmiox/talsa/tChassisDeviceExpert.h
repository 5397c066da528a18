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
                             public tControlProvider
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

    // The timing expert of the same chassis. It isn't null once this expert is ready.
    virtual tChassisTimingExpert* _timingExpert() = 0;

    // Answers false under an error, and also reports one when initialize hasn't succeeded.
    bool _isReady(tStatus2&) const;
    // Adds the attributes that tell what the modules report, and whether the chassis is in step.
    void _initializeAttributes(tAttributeHash, std::span<const tStatusIDs>, tStatus2&);
    // Prepares the records that watch over the task. The engine is the primitive that hears when the chassis falls out
    // of step.
    void _initializeWatchers(uint32_t engineSettingsID, tStatus2&);
    // Takes a module into the task and answers its timing expert, or null after an error.
    nKVEXL200::iTimingExpert* _addModule(iDeviceExpert&, tStatus2&);

    void _verifySyncMonitor(tStatus2&);
    // Chooses the transfer of this compile. All others give back what they hold.
    void _pickTransfer(iDataTransferSubExpert&, std::initializer_list<iDataTransferSubExpert*> all, tStatus2&);
    // Hands over the records of the watchdog and the sync monitor. The link has its own commit, for its turn isn't the
    // same in all tasks.
    void _commitWatchers(tStatus2&);

    tExpertContext _context;
    bool _isInitialized = false;
    iDeviceExpert* _parent = nullptr;
    tModuleExperts _modules;
    tChassisChannels _channels;
    // The transfer that the last compile has picked. Null before.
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
