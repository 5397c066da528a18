#include "kvdvcu/tStorageSession.h"

#include "kvdvcu/tStore.h"
#include "os/thisComputer.h"
#include "sim/networkChassis.h"
#include "sim/storeEntries.h"

#include <condition_variable>
#include <mutex>
#include <shared_mutex>

using namespace nKVDVC100;
using namespace nSimulation;

namespace nKVRSC100
{

namespace
{

// One for the stores of all hosts.
constinit std::shared_mutex storeInUse;

// How many writers have come for it, and how many of them have had it. New readers let those go first that wait, or
// there might never be a moment without any reader.
struct tWriters
{
    std::mutex lock;
    std::condition_variable oneWasServed;
    uint64_t come = 0, served = 0;
};
tWriters writers;

// A reader waits no longer than this, since a writer may itself be waiting for somebody who waits for this reader.
constexpr std::chrono::seconds courtesy{1};

void lockToRead()
{
    {
        std::unique_lock guard(writers.lock);
        // Those that come later wait for this reader.
        const uint64_t before = writers.come;
        writers.oneWasServed.wait_for(guard, courtesy, [&] { return writers.served >= before; });
    }
    storeInUse.lock_shared();
}

void lockToWrite()
{
    const auto count = [](uint64_t& number) {
        const std::lock_guard guard(writers.lock);
        ++number;
    };
    count(writers.come);
    storeInUse.lock();
    count(writers.served);
    writers.oneWasServed.notify_all();
}

// How many uses the thread has, within each other.
thread_local uint32_t usesByThread = 0;
// Whether the outermost of them has the store for itself.
thread_local bool isThreadWriting = false;

}

tStoreLock::tStoreLock(tPurpose purpose)
{
    if (usesByThread++ > 0) return;
    isThreadWriting = purpose == writing;
    isThreadWriting ? lockToWrite() : lockToRead();
}

tStoreLock::~tStoreLock()
{
    if (--usesByThread == 0) isThreadWriting ? storeInUse.unlock() : storeInUse.unlock_shared();
}

tStorageReader::tStorageReader(tWideView host, tStoreLock::tPurpose purpose, tStatus2& status)
{
    if (checkAllocation(host, status)) report(status, admitStoreRequest("getSession"));
    if (status.isError()) return;
    _store = tStore::open(host.units());
    if (_store)
        _lock.emplace(purpose);
    else
        report(status, statuses::storeReadFailed).item(reportItem::hostName, host);
}

tNarrowString tStorageReader::getHostURL(tStatus2& status) const
{
    if (!_store) report(status, statuses::missingObject);
    if (status.isError()) return {};
    tNarrowString url(_store->host.empty() ? loopbackAddress : _store->host.c_str());
    checkAllocation(url, status);
    return url;
}

void tStorageReader::_read(const tGUID& device, const char* request, const std::function<void(tDevice&)>& read,
                           tStatus2& status) const
{
    if (!_store) report(status, statuses::missingObject);
    if (status.isError()) return;
    const auto lookUp = [&](tSimulation& simulation) {
        tDevice* entry = simulation.findDevice(_store->host, device);
        if (entry) read(*entry);
        return entry ? 0 : statuses::storeEntryNotFound;
    };
    report(status, _store->lookUp(request, 0, lookUp));
}

void tStorageSession::_write(const tGUID& device, const char* request, std::function<void(tDevice&)> change,
                             tStatus2& status)
{
    _read(
        device, request, [&](tDevice&) { _unsaved.emplace_back(device, std::move(change)); }, status);
}

void tStorageSession::save(tStatus2& status)
{
    if (!_store) report(status, statuses::missingObject);
    if (status.isError()) return;
    const auto apply = [&](tSimulation& simulation) {
        if (!_unsaved.empty()) ++_store->revision;
        for (const auto& [device, change] : std::exchange(_unsaved, {}))
            if (tDevice* entry = simulation.findDevice(device)) change(*entry);
        return 0;
    };
    report(status, _store->lookUp("save", 0, apply));
}

uint64_t getStoreRevision(tWideView host)
{
    const std::shared_ptr<const tStore> store = tStore::open(host.units());
    if (!store) return 0;
    const auto guard = tSimulation::inUse()->lock();
    return store->revision;
}

void tStorageSession::setAttributeU32(const tGUID& device, uint32_t id, uint32_t value, tStatus2& status)
{
    const auto change = [=](tDevice& entry) {
        entry.properties[id] = value;
        if (id == storeProperty::moduleDetectedAgain) entry.states.get<tModuleDetection>().due.reset();
    };
    _write(device, "setAttributeU32", change, status);
}

void tStorageSession::setBlob(const tGUID& device, const tGUID& capability, uint32_t id, std::span<const uint8_t> bytes,
                              tStatus2& status)
{
    const auto change = [=, blob = tBytes(bytes.begin(), bytes.end())](tDevice& entry) {
        entry.capabilities[capability][id] = blob;
    };
    _write(device, "setBlob", change, status);
}

tGUID tStorageReader::getObjectGUIDFromName(tWideView name, tStatus2& status) const
{
    if (!_store) report(status, statuses::missingObject);
    if (!checkAllocation(name, status)) return {};
    tGUID guid;
    const auto find = [&](tSimulation& simulation) {
        const tDevice* device = simulation.findDevice(_store->host, name.units());
        if (device) guid = device->guid;
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, _store->lookUp("getObjectGUIDFromName", 0, find));
    return guid;
}

tVector<tCaseInsensitiveWString> tStorageReader::getAttributeStringVtr(const tGUID& device, uint32_t id,
                                                                       tStatus2& status) const
{
    tVector<tCaseInsensitiveWString> texts;
    const auto list = [&](tDevice& entry) {
        for (const std::u16string& text : entry.states.get<tTextLists>().lists[id])
            if (tCaseInsensitiveWString copy(text); checkAllocation(copy, status)) texts.append(std::move(copy));
    };
    _read(device, "getAttributeStringVtr", list, status);
    checkAllocation(texts, status);
    return texts;
}

tGUID tStorageReader::getConnectedAccessory(const tGUID& device, uint32_t connector, tStatus2& status) const
{
    tGUID accessory;
    const auto find = [&](tDevice&) {
        for (const tDevice& other : tSimulation::inUse()->devices())
            if (other.kind == tDeviceKind::accessory && other.parent == device && other.position == connector)
                accessory = other.guid;
    };
    _read(device, "getConnectedAccessory", find, status);
    return accessory;
}

tVector<uint32_t> tStorageReader::getSupportedClassIDs(const tGUID& device, tStatus2& status) const
{
    tVector<uint32_t> ids;
    const auto list = [&](tDevice& entry) { ids.assign(entry.states.get<tSupportedAccessories>().classIDs); };
    _read(device, "getSupportedClassIDs", list, status);
    checkAllocation(ids, status);
    return ids;
}

tCaseInsensitiveWString tStorageReader::getAccessoryClassName(uint32_t classID, tStatus2& status) const
{
    if (!_store) report(status, statuses::missingObject);
    if (status.isError()) return {};
    tCaseInsensitiveWString name;
    const auto lookUp = [&](tSimulation& simulation) {
        const auto& names = simulation.states.get<tAccessoryClasses>().names;
        const auto known = names.find(classID);
        if (known == names.end()) return statuses::storeEntryNotFound;
        name = wideTextOf(known->second);
        return 0;
    };
    report(status, _store->lookUp("getAccessoryClassName", classID, lookUp));
    checkAllocation(name, status);
    return name;
}

tGUID tStorageSession::createAccessory(uint32_t classID, const tGUID& device, uint32_t connector, tStatus2& status)
{
    const tGUID guid = tGUID::createNew(status);
    if (guid.isNull()) return {};
    const auto plugIn = [=](tDevice& entry) {
        tSimulation::inUse()->addDevice({.name = entry.name + "-connector" + std::to_string(connector),
                                         .kind = tDeviceKind::accessory,
                                         .productID = classID,
                                         .host = entry.host,
                                         .guid = guid,
                                         .parent = entry.guid,
                                         .position = connector});
    };
    _write(device, "createAccessory", plugIn, status);
    return status.isError() ? tGUID() : guid;
}

tCaseInsensitiveWString tStorageReader::getName(const tGUID& device, tStatus2& status) const
{
    tCaseInsensitiveWString name;
    _read(
        device, "getName", [&](tDevice& entry) { name = wideTextOf(entry.name); }, status);
    checkAllocation(name, status);
    return name;
}

tVector<tGUID> tStorageReader::getChildren(const tGUID& device, tStatus2& status) const
{
    tVector<tGUID> modules;
    const auto list = [&](tDevice&) {
        for (const tDevice& each : tSimulation::inUse()->devices())
            if (each.kind == tDeviceKind::module && each.parent == device) modules.append(each.guid);
    };
    _read(device, "getChildren", list, status);
    checkAllocation(modules, status);
    return modules;
}

uint32_t tStorageReader::getAttributeU32(const tGUID& device, uint32_t id, tStatus2& status) const
{
    uint32_t value = 0;
    const auto read = [&](tDevice& entry) { value = entry.properties.contains(id) ? entry.properties.at(id) : 0; };
    _read(device, "getAttributeU32", read, status);
    return value;
}

}
