#include "kvrte2u/tRouteSpecifier.h"

#include "kvfwku/tEnvironmentID.h"
#include "kvrte2u/tRoutingSettings.h"
#include "kvrte2u/tTerminalUtilities.h"
#include "numbers/controls.h"
#include "os/names.h"
#include "sim/routing.h"

namespace nKVRTE220
{

using nKVRTL100::tControlOperation;
using nKVRTL100::tEnvironmentID;

PLATFORM_CLASS_KEY(tRoutingSettings);
static const tRegistration<tRoutingSettings> registration{"nKVRTE220::tRoutingSettings"};

tRouteSpecifier::~tRouteSpecifier()
{
    if (!_manager) return;
    withDroppedStatus([&](tStatus2& dropped) { release(dropped); });
    withDroppedStatus([&](tStatus2& dropped) { _manager->freeRuntimePrimitiveID(_id, dropped); });
}

void tRouteSpecifier::initialize(iPrimitiveSettingsManager& manager, tStatus2& status)
{
    if (_manager) report(status, statuses::internalFault);
    if (status.isError()) return;
    _id = manager.allocateRuntimePrimitiveID(status);
    if (!status.isError()) _manager = &manager;
}

void tRouteSpecifier::setDefaultDevice(const tGUID& device, tStatus2& status)
{
    if (!status.isError()) _defaultDevice = device;
}

void tRouteSpecifier::setSource(tWideView name, tStatus2& status)
{
    if (status.isError()) return;
    _source.assign(name);
    checkAllocation(_source, status);
}

void tRouteSpecifier::setDestination(tWideView name, tStatus2& status)
{
    if (status.isError()) return;
    const tCaseInsensitiveWString only(name);
    setDestinations({&only, 1}, status);
}

void tRouteSpecifier::setDestinations(std::span<const tCaseInsensitiveWString> names, tStatus2& status)
{
    if (status.isError()) return;
    _destinations.assign(names);
    _hasDestinationList = true;
    checkAllocation(_destinations, status);
}

void tRouteSpecifier::setSource(const tGUID& device, tNarrowView localName, tStatus2& status)
{
    setSource(fullName(device, localName, status), status);
}

void tRouteSpecifier::setDestination(const tGUID& device, tNarrowView localName, tStatus2& status)
{
    setDestination(fullName(device, localName, status), status);
}

void tRouteSpecifier::setSignalModifiers(uint32_t modifiers, tStatus2& status)
{
    if (!status.isError()) _signalModifiers = modifiers;
}

void tRouteSpecifier::setErrorOnIdenticalTerminals(bool on, tStatus2& status)
{
    if (!status.isError()) _errorOnIdenticalTerminals = on;
}

void tRouteSpecifier::setPassthroughTerminalGroupName(tNarrowView group, tStatus2& status)
{
    if (!checkAllocation(group, status) || _path.passthroughGroup == group) return;
    _path.passthroughGroup.assign(group);
    if (checkAllocation(_path.passthroughGroup, status) && _compiled) compile(status);
}

void tRouteSpecifier::setPreferredTriggerGroupName(tNarrowView group, tStatus2& status)
{
    if (status.isError()) return;
    _path.preferredTriggerGroup.assign(group);
    checkAllocation(_path.preferredTriggerGroup, status);
}

void tRouteSpecifier::bounceOffPreferredTriggerGroup(bool on, tStatus2& status)
{
    if (!status.isError()) _path.bouncesOffPreferredGroup = on;
}

void tRouteSpecifier::attachAttributeToPolarity(int32_t id, tStatus2& status)
{
    if (!status.isError()) _polarityAttribute = id;
}

void tRouteSpecifier::attachAttributeToSource(int32_t id, tStatus2& status)
{
    if (!status.isError()) _sourceAttribute = id;
}

void tRouteSpecifier::attachAttributeToDestination(int32_t id, tStatus2& status)
{
    if (!status.isError()) _destinationAttribute = id;
}

// An end may have changed since the last time, so the record is made anew.
void tRouteSpecifier::compile(tStatus2& status)
{
    if (!checkAllocation(_destinations, status)) return;
    if (_hasDestinationList && _destinations.empty()) return release(status);
    _compiled = false;
    tRoutingSettings record;
    record.setRuntimePrimitiveID(_id, status);
    record.signalModifiers = _signalModifiers;
    record.path = _path;
    resolveEnds(record, status);
    if (status.isError()) return;

    if (_added)
        _manager->updatePrimitiveSettings(record, tEnvironmentID::kernelMode(), 1, status);
    else
        _manager->addPrimitiveSettings(record, routingSupervisorClassName, tEnvironmentID::kernelMode(), status);
    if (!status.isError()) _added = _compiled = true;
}

void tRouteSpecifier::release(tStatus2& status)
{
    if (status.isError()) return;
    // The route is disconnected even when its record is withdrawn already: until a change list is applied, the
    // record's primitive can connect it again.
    withOwnStatus(status, [&](tStatus2& own) { report(own, nSimulation::disconnect(_id)); });
    if (_added)
        withOwnStatus(
            status, [&](tStatus2& own) { _manager->removePrimitiveSettings(_id, tEnvironmentID::kernelMode(), own); });
    _added = _compiled = false;
}

tControlOperation tRouteSpecifier::getCommitControlOperation(tStatus2& status) const
{
    return status.isError() ? tControlOperation() : tControlOperation{_id, controls::supervisor::commit};
}

tControlOperation tRouteSpecifier::getUncommitControlOperation(tStatus2& status) const
{
    return status.isError() ? tControlOperation() : tControlOperation{_id, controls::supervisor::uncommit};
}

std::unique_ptr<tTerminalUtilities> tRouteSpecifier::openTerminals(tStatus2& status) const
{
    if (_manager) return tTerminalUtilitiesFactory::createTerminalUtilities(*_manager, status);
    report(status, statuses::missingObject);
    return nullptr;
}

tCaseInsensitiveWString tRouteSpecifier::fullName(const tGUID& device, tNarrowView localName, tStatus2& status) const
{
    tCaseInsensitiveWString full;
    if (const auto terminals = openTerminals(status)) terminals->makeTerminalName(device, localName, full, status);
    return full;
}

void tRouteSpecifier::resolveEnds(tRoutingSettings& record, tStatus2& status) const
{
    const auto terminals = openTerminals(status);
    // A setter that got no memory has left the earlier terminal in place.
    if (!checkAllocation(_source, status) || !checkAllocation(_destinations, status)) return;
    const auto resolve = [&](tWideView name) {
        if (name.empty()) report(status, statuses::terminalNameMalformed);
        tRouteEnd end;
        terminals->splitTerminalNameForDevice(name, _defaultDevice, end.device, end.localName, status);
        return end;
    };

    // Names an attribute as the cause of the error, if there is one. -1 is none.
    const auto blame = [&](int32_t id) {
        if (status.isError() && id != -1)
            nKVDIAG100::tReport(&status).attribute(reportItem::firstAttributeID, static_cast<uint32_t>(id));
    };

    record.source = resolve(_source);
    blame(_sourceAttribute);
    if (status.isError()) return;
    if (_destinations.empty()) report(status, statuses::terminalNameMalformed);
    for (const tCaseInsensitiveWString& name : _destinations)
    {
        tRouteEnd end = resolve(name);
        if (end.device != record.source.device || !isSameName(end.localName.units(), record.source.localName.units()))
            record.destinations.append(std::move(end));
        else if (_errorOnIdenticalTerminals)
            report(status, statuses::routeConflict).item(reportItem::terminalName, name);
    }
    if (status.code() == statuses::routeConflict)
    {
        blame(_sourceAttribute);
        if (_signalModifiers != 0) blame(_polarityAttribute);
    }
    blame(_destinationAttribute);
    checkAllocation(record, status);
}

}
