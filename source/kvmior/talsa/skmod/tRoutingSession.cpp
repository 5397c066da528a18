#include "kvmior/talsa/skmod/tRoutingSession.h"

namespace nKVMRX100
{
namespace
{

}

tRoutingSession::~tRoutingSession()
{
    tStatus2 dropped;
    if (_state == tState::committed) disconnectRoutes(dropped);
    _runtime.takeDown(dropped);
}

bool tRoutingSession::checkChangeable(tStatus2& status) const
{
    if (_state == tState::committed) report(status, statuses::sessionCommitted);
    return !status.isError();
}

uint32_t tRoutingSession::addRoute(const tTerminal& source, const tTerminal& destination, uint32_t signalModifiers,
                                   tStatus2& status)
{
    if (!checkChangeable(status)) return 0;
    auto route = takeNew(new nKVRTE220::tRouteSpecifier, status);
    if (!route) return 0;
    route->initialize(_runtime.manager(), status);
    const uint32_t index = route->getCommitControlOperation(status).runtimePrimitiveID;
    route->setSignalModifiers(signalModifiers, status);
    if (source.device)
        route->setSource(*source.device, source.localName, status);
    else
        route->setSource(source.fullName, status);
    if (destination.device)
        route->setDestination(*destination.device, destination.localName, status);
    else
        route->setDestination(destination.fullName, status);

    if (!status.isError() &&
        !_routes.insert(std::ranges::lower_bound(_routes, index, {}, &tRoute::index), {index, std::move(route)}))
        report(status, statuses::outOfMemory);
    if (status.isError()) return 0;
    _hasNewRoute = true;
    return index;
}

void tRoutingSession::removeRoute(uint32_t index, tStatus2& status)
{
    if (!checkChangeable(status)) return;
    const tRoute* route = std::ranges::find(_routes, index, &tRoute::index);
    if (route == _routes.end())
        report(status, statuses::unknownRoute);
    else
        _routes.erase(route);
}

void tRoutingSession::compileRoutes(tStatus2& status)
{
    _runtime.takeDown(status);
    _state = tState::held;
    if (_routes.empty()) report(status, statuses::noRoutesInSession);
    for (const tRoute& route : _routes) route.specifier->compile(status);
    _runtime.bringUp(status);
    if (status.isError())
    {
        // The runtime may have taken any of the records, so the next compile has to add them all anew.
        disconnectRoutes(status);
        return;
    }
    _state = tState::compiled;
    _hasNewRoute = false;
}

void tRoutingSession::disconnectRoutes(tStatus2& status)
{
    for (const tRoute& route : _routes) withOwnStatus(status, [&](tStatus2& own) { route.specifier->release(own); });
}

void tRoutingSession::commit(tStatus2& status)
{
    if (status.isError() || _state == tState::committed) return;
    if (_state == tState::held || _hasNewRoute) compileRoutes(status);
    if (status.isError()) return;

    for (const tRoute& route : _routes)
        _runtime.runtime().control(route.specifier->getCommitControlOperation(status), nullptr, nullptr, status);
    if (status.isError())
        disconnectRoutes(status);
    else
        _state = tState::committed;
}

void tRoutingSession::uncommit(tStatus2& status)
{
    if (status.isError()) return;
    if (_state == tState::held) compileRoutes(status);
    if (_state != tState::committed) return;
    disconnectRoutes(status);
    _state = tState::compiled;
}

}
