#include "kvmior/tKMODCartridgeDetectionThreadBroker.h"

#include "kvkiwano/destroyObjectByClass.h"
#include "kvmior/tKernelObject.h"
#include "kvnws/remoteStatus.h"
#include "kvobxu/byteStreams.h"
#include "numbers/controls.h"

namespace nKVMRX100
{
namespace
{

constexpr char loaderClassName[] = "nKVMRX100::tKMODCartridgeDetectionThreadLoader";
constexpr char dispatcherClassName[] = "nKVMRX100::tKMODCartridgeDetectionThreadBrokerDispatcher";
constexpr tNarrowView thisComputer;
constexpr size_t messageSize = 80; // The GUID fills only a part of it.

// Each message has a dispatcher object of its own, so no lock is needed.
void send(tNarrowView host, uint32_t message, const tGUID& chassis, tStatus2& status)
{
    checkAllocation(host, status);
    std::array<uint8_t, messageSize> block{};
    nKVOBX100::tByteWriter writer(block);
    chassis.writeExternal(writer, status);
    if (host.empty())
        tKernelObject(dispatcherClassName, status).invoke(message, block, {}, status);
    else
        nKVNWS100::tStatus2NetworkProxy(host, dispatcherClassName, status).invoke(message, block, status);
}

}

tKMODCartridgeDetectionThreadBroker& tKMODCartridgeDetectionThreadBroker::instance()
{
    // The broker is made after the registration of its loaders' class. So at unload it ends first, while the loaders
    // can still be destroyed.
    static tKMODCartridgeDetectionThreadBroker broker;
    return broker;
}

tKMODCartridgeDetectionThreadBroker::~tKMODCartridgeDetectionThreadBroker()
{
    for (const tEntry& entry : _entries)
        withDroppedStatus([&](tStatus2& own) { destroyObjectByClass(entry.loader, own); });
}

void tKMODCartridgeDetectionThreadBroker::createDetectionThread(const tGUID& chassis, tStatus2& status)
{
    enter(chassis, tReach::local, status);
    send(thisComputer, controls::detection::createDetectionThread, chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::attachDetectionThread(const tGUID& chassis, tStatus2& status)
{
    enter(chassis, tReach::network, status);
    send(thisComputer, controls::detection::createDetectionThreadForNetwork, chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::destroyDetectionThread(const tGUID& chassis, tStatus2& status)
{
    send(thisComputer, controls::detection::destroyDetectionThread, chassis, status);
    // A thread that may still run keeps its code: after an error this does nothing.
    remove(chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::beginRuntimeChange(tNarrowView host, const tGUID& chassis, tStatus2& status)
{
    send(host, controls::detection::beginRuntimeChange, chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::endRuntimeChange(tNarrowView host, const tGUID& chassis, tStatus2& status)
{
    send(host, controls::detection::endRuntimeChange, chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::endRuntimeChangeForChassis(const tGUID& chassis, tStatus2& status)
{
    endRuntimeChange(thisComputer, chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::enter(const tGUID& chassis, tReach reach, tStatus2& status)
{
    if (status.isError()) return;
    const std::scoped_lock guard(_lock);
    if (!find(chassis) && !_entries.tryAppend({chassis}))
    {
        report(status, statuses::outOfMemory);
        return;
    }

    iKMODCartridgeDetectionThread*& loader = find(chassis)->loader;
    // A chassis that starts again gets a new loader.
    destroyObjectByClass(std::exchange(loader, nullptr), status);
    if (reach == tReach::network) return;
    loader = newInstanceOf<iKMODCartridgeDetectionThread>(loaderClassName, status).release();
    if (loader) loader->load(chassis, status);
}

void tKMODCartridgeDetectionThreadBroker::remove(const tGUID& chassis, tStatus2& status)
{
    if (status.isError()) return;
    const std::scoped_lock guard(_lock);
    const tEntry* entry = find(chassis);
    if (!entry) return;
    destroyObjectByClass(entry->loader, status);
    _entries.erase(entry);
    // The broker lives until the unload. Without a chassis it holds no memory.
    if (_entries.empty()) _entries = {};
}

tKMODCartridgeDetectionThreadBroker::tEntry* tKMODCartridgeDetectionThreadBroker::find(const tGUID& chassis)
{
    tEntry* found = std::find_if(_entries.begin(), _entries.end(), [&](tEntry& it) { return it.chassis == chassis; });
    return found == _entries.end() ? nullptr : found;
}

}
