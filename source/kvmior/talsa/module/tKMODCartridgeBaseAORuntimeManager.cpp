/*
 * Holds what the managers of different converters share when they drive a module's outputs outside
 * a task. configure makes the runtime and lets a derived class fill it through _addPrimitives, for
 * which the helpers add blocks and routes. A derived class then uses _bringUp to apply, commit and
 * start the runtime, and _connectRoutes to commit the routes. _stop takes everything down again
 * and leaves the manager as it was before configure.
 */
#include "kvmior/talsa/module/tKMODCartridgeBaseAORuntimeManager.h"

#include "kvmiop/tKFPX_EEPROMDataRetriever.h"
#include "kvmior/records/resourceNames.h"

namespace nKVMRX100
{

static const tRegistration<tKMODCartridgeBaseAORuntimeManager> registration{
    "nKVMRX100::tKMODCartridgeBaseAORuntimeManager"};

void tKMODCartridgeBaseAORuntimeManager::configure(tNarrowView host, const tGUID& module,
                                                   const tProductDescriptor& product, tStatus2& status)
{
    if (status.isError()) return;
    // If the manager was configured before, its old runtime comes down first, so that the flags
    // and the route count begin anew.
    _stop(status);
    const tModuleAOCaps* ao = product.aoCaps.module;
    // These pointers are checked once here, because _caps and _constantsFormat follow them later
    // without a check.
    if (!ao || !product.calibrationCaps || !product.calibrationCaps->outputFormat)
        report(status, statuses::missingObject);
    const tModulePlace place = findModulePlace(host, module, &product, status);
    if (status.isError()) return;
    _runtime.emplace(place, status);
    // A module puts out either voltages or currents.
    if (ao->voltageOutput == ao->currentOutput.has_value()) report(status, statuses::notSupported);
    if (!status.isError()) _addPrimitives(status);
    // After a failure no half-filled runtime stays behind, so _checkConfigured answers false until
    // configure succeeds.
    if (status.isError()) _stop(status);
}

void tKMODCartridgeBaseAORuntimeManager::readCalibrationData(uint32_t, std::span<const uint8_t>, tStatus2& status)
{
    report(status, statuses::notSupported);
}

void tKMODCartridgeBaseAORuntimeManager::startRuntime(tStatus2& status)
{
    report(status, statuses::notSupported);
}

void tKMODCartridgeBaseAORuntimeManager::updateOutputs(tStatus2& status)
{
    report(status, statuses::notSupported);
}

void tKMODCartridgeBaseAORuntimeManager::stopRuntime(tStatus2& status)
{
    report(status, statuses::notSupported);
}

const tOutputConstantsFormat& tKMODCartridgeBaseAORuntimeManager::_constantsFormat() const
{
    return *_runtime->place().product->calibrationCaps->outputFormat;
}

uint32_t tKMODCartridgeBaseAORuntimeManager::_constantAt(uint64_t address, size_t size, std::span<const uint8_t> image,
                                                         tStatus2& status) const
{
    // A number may end exactly at the end of the image. With 100 bytes, a size of 2 fits at
    // address 98, but not at 99, since 99 + 2 = 101. An error that was there before also gives 0,
    // so a 0 means something only together with the status.
    if (address + size > image.size())
        report(status, statuses::eepromUnreadable).item(reportItem::deviceGUID, _runtime->place().module);
    return status.isError() ? 0 : static_cast<uint32_t>(nKVMDP100::numberIn(image.subspan(address, size)));
}

bool tKMODCartridgeBaseAORuntimeManager::_checkConfigured(tStatus2& status) const
{
    if (!_runtime) report(status, statuses::internalFault);
    return !status.isError();
}

void tKMODCartridgeBaseAORuntimeManager::_addBlocks(bool usesSPI, tStatus2& status)
{
    const tSlottedModule module = _runtime->module();
    _runtime->addBatch(status);

    tKMODCartridgeDataMemorySettings memory;
    memory.resource.assign(module.chassis, resourceNames::cartridgeDataMemory, static_cast<int32_t>(module.slotIndex),
                           status);
    memory.value = 15;
    _dataMemoryID = _runtime->add(memory, _runtime->supervisors().dataMemory, status);

    tKMODCartridgeMiscSettings misc;
    fillBlock(misc, module, status);
    // True for current outputs. configure has refused a module with both kinds of output or with
    // neither, so false means voltages here.
    misc.secondMode = _caps().currentOutput.has_value();
    misc.resolutionBits = _caps().resolution;
    _runtime->addMisc(misc, status);
    _runtime->addProcessor(status);
    if (usesSPI)
        _runtime->addSPI(calibrationAsOwner, status);
    else
        _addHSI(status);
    _runtime->addWatchdogManager(status);
}

void tKMODCartridgeBaseAORuntimeManager::_addHSI(tStatus2& status)
{
    tKMODCartridgeHSISettings hsi;
    fillBlock(hsi, _runtime->module(), calibrationAsOwner, status);
    fillOutputLink(hsi, *_runtime->place().product, true, 0);
    hsi.link.output.secondMode = 0;
    _runtime->addInterface(hsi, status);
}

void tKMODCartridgeBaseAORuntimeManager::_addRoute(tNarrowView source, tNarrowView destination, tStatus2& status)
{
    const tModulePlace& place = _runtime->place();
    // The source is passed on as it is, while the destination becomes a terminal of the slot. A
    // source within the slot therefore has to be made a slot terminal by the caller.
    _runtime->addRoute(_routes[_routeCount++].emplace(), source, place.chassis, place.slotTerminal(destination),
                       status);
}

void tKMODCartridgeBaseAORuntimeManager::_addConvertRoutes(tStatus2& status)
{
    // The pulse travels in two steps: the first route ends at the slot's ConvertPulse, and the
    // second begins there. _connectRoutes commits them in the order in which they are added.
    _addRoute("Software", "ConvertPulse", status);
    _addRoute(_runtime->place().slotTerminal("ConvertPulse"), "Convert", status);
}

void tKMODCartridgeBaseAORuntimeManager::_bringUp(tStatus2& status)
{
    if (!_checkConfigured(status)) return;
    // The changes are applied once for each configured runtime, while commit and start are sent at
    // each call. If applying fails, the flag stays false and the next call tries again.
    if (!_isApplied) _runtime->applyChanges(status);
    if (status.isError()) return;
    _isApplied = true;
    _runtime->runtime().commit(status);
    if (status.isError()) return;

    // The start gets its own status, so that its code is judged apart from a warning that status
    // may already hold.
    tStatus2 starting;
    _runtime->runtime().start(starting);
    if (starting.code() == statuses::runtimeStartRefused) report(status, statuses::capabilityBlobTooShort);
    status.merge(starting);
}

void tKMODCartridgeBaseAORuntimeManager::_connectRoutes(tStatus2& status)
{
    // Under an error the exchange isn't reached, so the flag stays as it is and a later call can
    // still connect the routes.
    if (status.isError() || std::exchange(_routesAreConnected, true)) return;
    for (const auto& route : std::span(_routes).first(_routeCount))
        _runtime->send({route->getCommitControlOperation(status)}, status);
}

void tKMODCartridgeBaseAORuntimeManager::_stop(tStatus2& status)
{
    if (!_runtime) return;
    // This class doesn't set _isCommitted itself. A derived class has to set it once its
    // primitives are committed, or both _uncommit and the uncommitting of the routes are left out.
    // With two routes, the loop below takes index 1 and then 0.
    const bool wasCommitted = std::exchange(_isCommitted, false);
    if (wasCommitted) _uncommit(status);
    // The routes come down in the reverse order.
    for (size_t i = _routeCount; wasCommitted && i-- > 0;)
        withOwnStatus(status,
                      [&](tStatus2& own) { _runtime->send({_routes[i]->getUncommitControlOperation(own)}, own); });
    // The uncommit operations above are sent through the runtime, so it comes down only after
    // them.
    _runtime->takeDown(status);

    for (auto& route : std::span(_routes).first(_routeCount))
    {
        // Each release has its own status, so that one failure doesn't keep the remaining routes
        // from being released.
        withOwnStatus(status, [&](tStatus2& own) { route->release(own); });
        route.reset();
    }
    _runtime.reset();
    // Both loops above need the count, so it goes back to zero only now.
    _routeCount = 0;
    _isApplied = _routesAreConnected = false;
}

}
