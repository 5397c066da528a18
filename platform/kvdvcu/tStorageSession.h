// Uses of a host's store during which no other thread changes it.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tGUID.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace nKVDVC100
{
struct tStore;
}

namespace nSimulation
{
struct tDevice;
}

namespace nKVRSC100
{

// Keeps the store for a thread. Readers share it, and a writer has it for itself. The first use of a thread decides for
// those within it: so a thread that reads can also write, and never waits for itself.
class tStoreLock
{
public:
    enum tPurpose
    {
        reading,
        writing
    };

    explicit tStoreLock(tPurpose);
    tStoreLock(const tStoreLock&) = delete;
    tStoreLock& operator=(const tStoreLock&) = delete;
    ~tStoreLock();
};

// A use that only reads. No other thread writes while it exists.
class tStorageReader
{
public:
    // Opens the store of a host. The empty host is this computer. A thread may have several readers at once.
    tStorageReader(tWideView host, tStatus2& status) : tStorageReader(host, tStoreLock::reading, status) {}

    // The name under which the host can be reached, which is the loopback address for this computer.
    tNarrowString getHostURL(tStatus2&) const;

    tGUID getObjectGUIDFromName(tWideView device, tStatus2&) const;
    tCaseInsensitiveWString getName(const tGUID& device, tStatus2&) const;
    // The modules of a chassis.
    tVector<tGUID> getChildren(const tGUID& device, tStatus2&) const;
    // A number of the device's entry, by storeProperty. One that was never written is 0.
    uint32_t getAttributeU32(const tGUID& device, uint32_t id, tStatus2&) const;
    // A list of texts of the device's entry, by storeProperty. One that was never written is empty.
    tVector<tCaseInsensitiveWString> getAttributeStringVtr(const tGUID& device, uint32_t id, tStatus2&) const;

    // The accessory on a connector. Null where there is none.
    tGUID getConnectedAccessory(const tGUID& device, uint32_t connector, tStatus2&) const;
    // The classes of accessories that fit the device.
    tVector<uint32_t> getSupportedClassIDs(const tGUID& device, tStatus2&) const;
    // What a class of accessories is called.
    tCaseInsensitiveWString getAccessoryClassName(uint32_t classID, tStatus2&) const;

protected:
    tStorageReader(tWideView host, tStoreLock::tPurpose, tStatus2&);

    // Reads an entry as one request to the store. A device that it doesn't have is storeEntryNotFound.
    void _read(const tGUID& device, const char* request, const std::function<void(nSimulation::tDevice&)>&,
               tStatus2&) const;

    std::shared_ptr<const nKVDVC100::tStore> _store;

private:
    std::optional<tStoreLock> _lock;
};

// A use that also writes. What is written counts from save() on, and is forgotten without it.
class tStorageSession : public tStorageReader
{
public:
    tStorageSession(tWideView host, tStatus2& status) : tStorageReader(host, tStoreLock::writing, status) {}

    // Plugs an accessory into a connector, and answers its GUID.
    tGUID createAccessory(uint32_t classID, const tGUID& device, uint32_t connector, tStatus2&);

    void setAttributeU32(const tGUID& device, uint32_t id, uint32_t value, tStatus2&);
    // Writes bytes into one of the device's capabilities.
    void setBlob(const tGUID& device, const tGUID& capability, uint32_t id, std::span<const uint8_t>, tStatus2&);

    void save(tStatus2&);

private:
    // Notes a change for save(), as one request to the store.
    void _write(const tGUID& device, const char* request, std::function<void(nSimulation::tDevice&)>, tStatus2&);

    std::vector<std::pair<tGUID, std::function<void(nSimulation::tDevice&)>>> _unsaved;
};

// A number that rises with each change that any thread saves into the store of a host. 0 for an unknown host.
uint64_t getStoreRevision(tWideView host);

}
