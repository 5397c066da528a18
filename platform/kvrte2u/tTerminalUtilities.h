// Terminal names. A full name is "/" + device + "/" + local name. Any other name is a local one, also "Slot2/Timer".
// Case doesn't matter, and the empty name stays empty. An unknown device is deviceNotFound.
#pragma once

#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVDVC100
{
struct tStore;
}

namespace nKVRTE220
{

// On an error the results stay as they were. A name may be a view of its result.
class tTerminalUtilities : public tPlatformAllocated
{
public:
    void makeTerminalName(const tGUID& device, tNarrowView local, tCaseInsensitiveWString& full, tStatus2&) const;
    // A full name stays as it is.
    void qualifyTerminalName(tWideView name, const tGUID& device, tCaseInsensitiveWString& full, tStatus2&) const;

    void splitTerminalNameForDevice(tWideView name, const tGUID& device, tGUID& owner, tNarrowString& local,
                                    tStatus2&) const;
    // Any other name than a full or an empty one is terminalNameMalformed.
    void splitTerminalName(tWideView full, tGUID& owner, tNarrowString& local, tStatus2&) const;

    // In either name "?" stands for any engine ("?/SampleClock") or number ("SyncPulse?").
    bool denoteSameTerminal(tWideView a, tWideView b, const tGUID& device, tStatus2&) const;

    // The device's own number for the terminal, which has nothing to do with the digits in its name.
    uint32_t getTerminalLine(const tGUID& device, tNarrowView local, tStatus2&) const;
    bool isTerminalInGroup(const tGUID& device, uint32_t line, tNarrowView group, tStatus2&) const;

private:
    friend struct tTerminalUtilitiesFactory;
    explicit tTerminalUtilities(std::shared_ptr<const nKVDVC100::tStore> store) : _store(std::move(store)) {}

    template <class Use> void withDevice(const tGUID&, const char* request, Use, tStatus2&) const;
    tGUID ownerOf(tWideView full, tStatus2&) const;

    std::shared_ptr<const nKVDVC100::tStore> _store;
};

using iTerminalUtilities = tTerminalUtilities;

struct tTerminalUtilitiesFactory
{
    // For the devices of one host. Its name counts only when it is remote.
    static std::unique_ptr<tTerminalUtilities> createTerminalUtilities(uint32_t isRemote, tWideView host, tStatus2&);
    // For the host of a task.
    static std::unique_ptr<tTerminalUtilities> createTerminalUtilities(iPrimitiveSettingsManager&, tStatus2&);
};

}
