/*
 * Fills in the records for a module's blocks and queues them in the change list of the base class.
 * They reach the runtime only when the base applies that list. The add methods for the interface,
 * the misc block and the processor keep the block's ID, which commitBlocks and uncommitBlocks
 * need, so those three must be added and applied first.
 */
#include "kvmior/tModuleRuntime.h"

#include "kvchcu/chassisControlRecords.h"
#include "numbers/controls.h"

namespace nKVMRX100
{

// The batch ID is allocated before any record is filled, because module() passes it on to the
// fillBlock functions.
tModuleRuntime::tModuleRuntime(const tModulePlace& place, tStatus2& status)
    : tPrivateRuntime(place.host, status), _place(place), _batchID(newID(status))
{
    checkAllocation(_place.host, status);
    // supervisors() and addProcessor follow this pointer without a test of their own.
    if (!place.product->moduleCaps) report(status, statuses::missingObject);
}

tSlottedModule tModuleRuntime::module() const
{
    return {*_place.product, *_place.chassisProduct, _place.chassis, _place.slotIndex, _batchID};
}

tCaseInsensitiveWString tModuleRuntime::productName() const
{
    const std::string_view name = _place.product->productName.view();
    std::array<char16_t, sizeof(tProductName)> units{};
    // The step through uint8_t keeps bytes above 127 from being sign-extended: 0xB5 becomes 0x00B5
    // and not 0xFFB5.
    std::ranges::transform(name, units.begin(), [](char byte) { return char16_t{static_cast<uint8_t>(byte)}; });
    return tCaseInsensitiveWString(tWideView(units.data(), name.size()));
}

void tModuleRuntime::addBatch(tStatus2& status)
{
    tTandemBatchSettings batch;
    fillBlock(batch, module());
    // As the record already has an ID, add keeps it. A fresh one would not match the batch that
    // the other blocks name.
    batch.setRuntimePrimitiveID(_batchID, status);
    add(batch, supervisors().batch, status);
}

void tModuleRuntime::addMisc(tKMODCartridgeMiscSettings& misc, tStatus2& status)
{
    // After a failed add this is noRuntimePrimitiveID again.
    _miscID = add(misc, supervisors().misc, status);
}

void tModuleRuntime::addProcessor(const tModuleFirmware* firmware, tStatus2& status)
{
    tKMODCartridgeProcessorSettings processor;
    fillBlock(processor, module(), status);
    loadFirmware(processor, firmware, status);
    _processorID = add(processor, supervisors().processor, status);
}

void tModuleRuntime::addProcessor(tStatus2& status)
{
    // The chassis decides which of the module's firmware records is taken, so the same module can
    // get another one elsewhere.
    const uint32_t scheme = _place.chassisProduct->chassisCaps->engineScheme;
    addProcessor(_place.product->moduleCaps->getFirmwareRecord(scheme, true, status), status);
}

void tModuleRuntime::addInterface(tKMODCartridgeSPISettings& spi, tStatus2& status)
{
    _interfaceID = add(spi, supervisors().spi, status);
}

void tModuleRuntime::addInterface(tKMODCartridgeHSISettings& hsi, tStatus2& status)
{
    _interfaceID = add(hsi, supervisors().hsi, status);
}

void tModuleRuntime::addSPI(const tInterfaceOwner& owner, tStatus2& status)
{
    tKMODCartridgeSPISettings spi;
    fillBlock(spi, module(), owner, status);
    addInterface(spi, status);
}

void tModuleRuntime::addWatchdogManager(tStatus2& status)
{
    if (!_place.chassisProduct->chassisCaps->watchdog) return;
    nKVCHC100::tKMODChassisWatchdogManagerSettings manager;
    manager.isOrdinaryTask = 1;
    manager.device = _place.chassis;
    // The ID isn't kept, since commitBlocks and uncommitBlocks leave this block out.
    add(manager, nKVCHC100::kKMODChassisWatchdogManagerSupervisor, status);
}

void tModuleRuntime::addRoute(nKVRTE220::tRouteSpecifier& route, tNarrowView source, const tGUID& device,
                              tNarrowView destination, tStatus2& status)
{
    // The manager has to come first: through it the compiled route's records land in the same
    // change list as the blocks.
    route.initialize(manager(), status);
    route.setSource(_place.chassis, source, status);
    route.setDestination(device, destination, status);
    route.compile(status);
}

// With batch 4 and blocks 5, 6 and 7 this sends five messages: begin to 4, the code to 5, 6 and 7,
// and end to 4. Once the status has an error, send does nothing, so a failed message holds back
// those after it.
void tModuleRuntime::sendBatch(uint32_t code, std::initializer_list<uint32_t> blocks, tStatus2& status)
{
    send({{_batchID, controls::primitive::beginBatch}}, status);
    for (const uint32_t block : blocks) send({{block, code}}, status);
    send({{_batchID, controls::primitive::endBatch}}, status);
}

void tModuleRuntime::commitBlocks(tStatus2& status)
{
    sendBatch(controls::supervisor::commit, {_interfaceID, _miscID, _processorID}, status);
}

void tModuleRuntime::uncommitBlocks(tStatus2& status)
{
    // This is the reverse of commitBlocks, so the interface, which was taken up first, goes last.
    sendBatch(controls::supervisor::uncommit, {_processorID, _miscID, _interfaceID}, status);
}

}
