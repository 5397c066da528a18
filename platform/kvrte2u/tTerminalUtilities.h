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

// Puts names together and takes them apart. On an error the results stay as they were. A name may be a view of its
// result.
class tTerminalUtilities : public tPlatformAllocated
{
public:
    // Makes a full name of a device and a local name.
    void makeTerminalName(const tGUID& device, tNarrowView local, tCaseInsensitiveWString& full, tStatus2&) const;
    // Makes a full name of any name. A local one is meant on the given device, and a full name stays as it is.
    void qualifyTerminalName(tWideView name, const tGUID& device, tCaseInsensitiveWString& full, tStatus2&) const;

    // Takes any name apart. A local one is meant on the given device.
    void splitTerminalNameForDevice(tWideView name, const tGUID& device, tGUID& owner, tNarrowString& local,
                                    tStatus2&) const;
    // Takes a full name apart. Any other name than a full or an empty one is terminalNameMalformed.
    void splitTerminalName(tWideView full, tGUID& owner, tNarrowString& local, tStatus2&) const;

    // Whether two names mean one terminal. In either name "?" stands for any engine ("?/SampleClock") or number
    // ("SyncPulse?").
    bool denoteSameTerminal(tWideView a, tWideView b, const tGUID& device, tStatus2&) const;

    // The device's own number for the terminal, which has nothing to do with the digits in its name.
    uint32_t getTerminalLine(const tGUID& device, tNarrowView local, tStatus2&) const;
    // Whether the terminal with this number belongs to a group, such as those that can be filtered.
    bool isTerminalInGroup(const tGUID& device, uint32_t line, tNarrowView group, tStatus2&) const;

private:
    friend struct tTerminalUtilitiesFactory;
    explicit tTerminalUtilities(std::shared_ptr<const nKVDVC100::tStore> store) : _store(std::move(store)) {}

    template <class Use> void withDevice(const tGUID&, const char* request, Use, tStatus2&) const;
    tGUID ownerOf(tWideView full, tStatus2&) const;

    std::shared_ptr<const nKVDVC100::tStore> _store;
};

using iTerminalUtilities = tTerminalUtilities;

// Makes the utilities for the devices of one host.
struct tTerminalUtilitiesFactory
{
    // The host's name counts only when it is remote.
    static std::unique_ptr<tTerminalUtilities> createTerminalUtilities(uint32_t isRemote, tWideView host, tStatus2&);
    // The host is that of a task.
    static std::unique_ptr<tTerminalUtilities> createTerminalUtilities(iPrimitiveSettingsManager&, tStatus2&);
};

}
