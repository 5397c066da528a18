#include "kvfwku/tDriverBroker.h"

#include "sim/tSimulation.h"

using nSimulation::tDriverClasses;
using nSimulation::tSimulation;

namespace nKVRTL120::tDriverBroker
{
namespace
{

// The names of the classes that drive the device.
tDriverClasses classesOf(const tGUID& guid, tNarrowView host, tStatus2& status)
{
    if (!checkAllocation(host, status)) return {};
    if (tSimulation* simulation = tSimulation::inUse())
    {
        const auto lock = simulation->lock();
        if (const nSimulation::tDevice* device = simulation->findDevice(host.units(), guid)) return device->driver;
    }
    report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, guid);
    return {};
}

// Creates an object that does one thing, and destroys it. Nothing happens without a class name.
template <class Interface>
void runOnce(const std::string& className, void (Interface::*step)(tDriverProxy&, tStatus2&), const tGUID& device,
             tStatus2& status)
{
    if (className.empty()) return;
    tDriverProxy proxy(device, status);
    if (const auto object = newInstanceOf<Interface>(className, status)) (*object.*step)(proxy, status);
}

}

void startDriver(const tGUID& device, tStatus2& status)
{
    const tDriverClasses classes = classesOf(device, {}, status);
    if (status.isError()) return;
    runOnce(classes.initializer, &nKVRTL100::iDriverInitializer::initialize, device, status);
    if (status.isError()) withOwnStatus(status, [&](tStatus2& own) { stopDriver(device, own); });
}

void stopDriver(const tGUID& device, tStatus2& status)
{
    if (!tSimulation::inUse()) return;
    runOnce(classesOf(device, {}, status).finalizer, &iDriverFinalizer::finalize, device, status);
}

std::unique_ptr<tObject> createDriverClient(const tGUID& device, tNarrowView host, tStatus2& status)
{
    auto object = newInstanceOf<tObject>(classesOf(device, host, status).client, status);
    if (auto* client = castTo<iDriverClient>(object.get()))
    {
        tDriverProxy proxy(device, host, status);
        client->initialize(proxy, status);
    }
    return status.isError() ? nullptr : std::move(object);
}

void controlDriver(const tGUID& device, tNarrowView host, uint32_t code, nKVRTL100::iControlParameterBlock* in,
                   nKVRTL100::iControlParameterBlock* out, tStatus2& status)
{
    tDriverProxy(device, host, status).control(code, in, out, status);
}

}
