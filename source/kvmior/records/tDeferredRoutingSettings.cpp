#include "kvmior/records/tDeferredRoutingSettings.h"

namespace nKVMRX100
{
namespace
{

// The bytes of a route without terminals and texts. With them, a wrong count in a damaged stream is noticed before
// memory is taken for it.
constexpr size_t smallestRouteBytes = 60;

template <class T> void appendOnce(tVector<T>& list, const T& item, tStatus2& status)
{
    if (status.isError() || std::ranges::find(list, item) != list.end()) return;
    if (!list.tryAppend(item)) report(status, statuses::outOfMemory);
}

}

void tDeferredRoutingSettings::addRouteSpecifier(const tSharedRoute& route, tStatus2& status)
{
    if (!route) report(status, statuses::missingObject);
    appendOnce(routes, route, status);
}

void tDeferredRoutingSettings::addDevice(const tGUID& device, tStatus2& status)
{
    if (device.isNull()) report(status, statuses::internalFault, sourceFile, 366);
    appendOnce(devices, device, status);
}

void tDeferredRoutingSettings::removeRouteSpecifier(const tSharedRoute& route, tStatus2& status)
{
    const tSharedRoute* found = std::ranges::find(routes, route);
    if (!status.isError() && found != routes.end()) routes.erase(found);
}

void tDeferredRoutingSettings::clear(tStatus2& status)
{
    if (status.isError()) return;
    routes.clear();
    devices.clear();
}

void tDeferredRoutingSettings::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    if (!checkStatus(status)) return;
    out.writeU32(sourceDriverID, status);
    out.writeU32(destinationDriverID, status);
    writeCount(out, routes.size(), status);
    for (const tSharedRoute& route : routes) route->writeExternal(out, status);
    for (const uint32_t word : {sourceNameKind, destinationNameKind, lineIndex, signalCode}) out.writeU32(word, status);
    nKVRTL100::writeRecord(devices, out, status);
    out.writeU32(_runtimePrimitiveID, status);
}

void tDeferredRoutingSettings::readExternal(iObjectReader& in, tStatus2& status)
{
    if (!checkStatus(status)) return;
    clear(status);
    sourceDriverID = in.readU32(status);
    destinationDriverID = in.readU32(status);
    for (uint32_t left = readCount(in, smallestRouteBytes, status); left > 0 && !status.isError(); --left)
    {
        const tSharedRoute route = tSharedRoute::create(status);
        if (!route) return;
        route->readExternal(in, status);
        // No expert is there to ask for the route.
        route->requestCommit();
        if (!status.isError() && !routes.tryAppend(route)) report(status, statuses::outOfMemory);
    }
    if (status.isError()) return;
    for (uint32_t* word : {&sourceNameKind, &destinationNameKind, &lineIndex, &signalCode}) *word = in.readU32(status);
    nKVRTL100::readRecord(devices, in, status);
    if (!status.isError()) _runtimePrimitiveID = in.readU32(status);
}

}
