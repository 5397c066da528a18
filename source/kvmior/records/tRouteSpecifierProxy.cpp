#include "kvmior/records/tRouteSpecifierProxy.h"

#include "kvmior/records/timingEngineNames.h"

using nKVMRX100::timingEngineNames::replaceWildcard;
using nKVRTE220::iPrimitiveSettingsManager;
using nKVRTE220::tRouteSpecifier;

namespace nKVMRX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmior\\tRouteSpecifierProxy";

const tRegistration<tRouteSpecifierProxy> registration{"nKVMRX100::tRouteSpecifierProxy"};

}

void tRouteSpecifierProxy::setSource(tWideView name, tStatus2& status)
{
    if (status.isError()) return;
    _source = {tCaseInsensitiveWString(name), tCaseInsensitiveWString(name), true};
    checkAllocation(_source, status);
}

void tRouteSpecifierProxy::setDestination(tWideView name, tStatus2& status)
{
    if (status.isError()) return;
    const tCaseInsensitiveWString only(name);
    setDestinations({&only, 1}, status);
}

void tRouteSpecifierProxy::setDestinations(std::span<const tCaseInsensitiveWString> names, tStatus2& status)
{
    if (status.isError()) return;
    _destinations.clear();
    for (const tCaseInsensitiveWString& name : names) _destinations.append({name, name, true});
    checkAllocation(_destinations, status);
}

void tRouteSpecifierProxy::resolveWildcardTerminals(tWideView inSource, tWideView inDestinations, tStatus2& status)
{
    if (status.isError()) return;
    replaceWildcard(_source.current, startsAtOwnEngine ? inDestinations : inSource);
    for (tTerminal& destination : _destinations) replaceWildcard(destination.current, inDestinations);
    checkAllocation(_source, status);
    checkAllocation(_destinations, status);
}

void tRouteSpecifierProxy::restoreWildcardTerminals(tStatus2& status)
{
    if (status.isError()) return;
    _source.current = _source.given;
    for (tTerminal& destination : _destinations) destination.current = destination.given;
    checkAllocation(_source, status);
    checkAllocation(_destinations, status);
    if (!_withdrawn) _commitRequested = !_created;
}

void tRouteSpecifierProxy::createRouteSpecifier(iPrimitiveSettingsManager& manager, tStatus2& status)
{
    makeSpecifier(manager, status);
    if (!status.isError()) _created = true;
}

void tRouteSpecifierProxy::requestCommit()
{
    _commitRequested = true;
    _releaseRequested = _withdrawn = false;
}

// What no supervisor could have made needs no release.
void tRouteSpecifierProxy::requestRelease()
{
    if (!std::exchange(_withdrawn, true)) _releaseRequested = _commitRequested || _specifier;
    _commitRequested = false;
}

tRouteOperations tRouteSpecifierProxy::compileRoute(iPrimitiveSettingsManager& manager, tStatus2& status)
{
    makeSpecifier(manager, status);
    applyPendingValues(status);
    if (status.isError()) return {};
    _specifier->compile(status);
    if (!status.isError()) _commitRequested = false;
    return operations(status);
}

tRouteOperations tRouteSpecifierProxy::operations(tStatus2& status) const
{
    tRouteOperations found;
    if (!_specifier) return found;
    if (_specifier->expectsCommitControlOperation(status)) found.commit = _specifier->getCommitControlOperation(status);
    if (_specifier->expectsUncommitControlOperation(status))
        found.uncommit = _specifier->getUncommitControlOperation(status);
    return found;
}

void tRouteSpecifierProxy::releaseRoute(tStatus2& status)
{
    if (status.isError()) return;
    _releaseRequested = false;
    if (_specifier) _specifier->release(status);
}

void tRouteSpecifierProxy::leave(const iPrimitiveSettingsManager& manager)
{
    if (_manager != &manager) return;
    _specifier.reset();
    _manager = nullptr;
    _created = _releaseRequested = false;
    _commitRequested = !_withdrawn;
}

void tRouteSpecifierProxy::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    nKVRTL100::writeRecord(*this, out, status);
}

void tRouteSpecifierProxy::readExternal(iObjectReader& in, tStatus2& status)
{
    nKVRTL100::readRecord(*this, in, status);
    if (status.isError()) return;
    _source.given = _source.current;
    for (tTerminal& destination : _destinations) destination.given = destination.current;
    checkAllocation(_source, status);
    checkAllocation(_destinations, status);
}

void tRouteSpecifierProxy::makeSpecifier(iPrimitiveSettingsManager& manager, tStatus2& status)
{
    if (_specifier && _manager != &manager) report(status, statuses::internalFault, sourceFile, 566);
    if (_specifier || status.isError()) return;
    auto made = takeNew(new tRouteSpecifier(manager, status), status);
    if (status.isError()) return;
    _specifier = std::move(made);
    _manager = &manager;
}

void tRouteSpecifierProxy::applyPendingValues(tStatus2& status)
{
    if (status.isError()) return;
    tRouteSpecifier& specifier = *_specifier;
    const auto apply = [&](const auto& pending, auto setter) {
        if (pending.isSet) (specifier.*setter)(pending.value, status);
    };
    tVector<tCaseInsensitiveWString> destinations;
    for (const tTerminal& destination : _destinations) destinations.append(destination.current);
    checkAllocation(_destinations, status);
    checkAllocation(destinations, status);

    apply(defaultDevice, &tRouteSpecifier::setDefaultDevice);
    if (_source.isSet) specifier.setSource(_source.current, status);
    specifier.setDestinations(destinations, status);
    apply(options.signalModifiers, &tRouteSpecifier::setSignalModifiers);
    apply(options.preferredTriggerGroup, &tRouteSpecifier::setPreferredTriggerGroupName);
    apply(options.polarityAttribute, &tRouteSpecifier::attachAttributeToPolarity);
    apply(options.sourceAttribute, &tRouteSpecifier::attachAttributeToSource);
    apply(options.destinationAttribute, &tRouteSpecifier::attachAttributeToDestination);
    apply(options.bouncesOffPreferredGroup, &tRouteSpecifier::bounceOffPreferredTriggerGroup);
    apply(options.refusesIdenticalTerminals, &tRouteSpecifier::setErrorOnIdenticalTerminals);
    apply(options.passthroughGroup, &tRouteSpecifier::setPassthroughTerminalGroupName);
}

tSharedRoute tSharedRoute::create(tStatus2& status)
{
    return tSharedRoute(status.isError() ? nullptr : takeNew(new tRouteSpecifierProxy, status).release());
}

tSharedRoute::tSharedRoute(tRouteSpecifierProxy* route) : _route(route)
{
    if (_route) ++_route->_owners;
}

tSharedRoute& tSharedRoute::operator=(tSharedRoute other)
{
    std::swap(_route, other._route);
    return *this;
}

tSharedRoute::~tSharedRoute()
{
    if (_route && --_route->_owners == 0) delete _route;
}

}
