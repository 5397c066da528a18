#include "kvmiox/tExpertContext.h"

#include "kvkiwano/configurationStore.h"
#include "kvmiop/talsa/tModuleSlot.h"

using namespace nKVDVC100;
using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

void openDevice(tExpertContext& context, nKVEXL200::iTaskFacade& task, IcfsObjectEZPtr entry, tStatus2& status)
{
    if (status.isError()) return;
    context = tExpertContext();
    context.task = &task;
    context.configuration = entry;
    report(status, storeStatusCode(entry.getGUID(context.device)));
    context.simulated = getDVHAttributeU32(entry, storeProperty::isSimulated, status) != 0;
    context.remote = task.isRemoteHost(status) != 0;
    context.terminals = nKVRTE220::tTerminalUtilitiesFactory::createTerminalUtilities(task, status);
    context.product = getProductDescriptorByID(getDVHAttributeU32(entry, storeProperty::productID, status), status);
    if (status.isError()) return;

    IcfsStorage storage;
    report(status, storeStatusCode(entry.getStorage(storage)));
    context.hardware.reset(tDVHConfiguration::initialize2(storage, status));
    if (status.isError()) return;
    context.name = context.hardware->getDeviceConfiguration().getDeviceIdentifier(context.device, status);
    checkAllocation(context.name, status);
}

}

void tExpertContext::openChassis(nKVEXL200::iTaskFacade& itsTask, IcfsObjectEZPtr entry, tStatus2& status)
{
    openDevice(*this, itsTask, std::move(entry), status);
    if (!status.isError() && !product->chassisCaps) report(status, statuses::missingObject);
    if (status.isError()) return;
    chassis = device;
    chassisProduct = product;
}

void tExpertContext::openModule(nKVEXL200::iTaskFacade& itsTask, IcfsObjectEZPtr entry, tStatus2& status)
{
    openDevice(*this, itsTask, std::move(entry), status);
    if (!status.isError() && !product->moduleCaps) report(status, statuses::missingObject);
    if (status.isError()) return;

    const tModuleSlot found = findModuleSlot(*hardware, device, status);
    chassis = found.chassis;
    chassisProduct = found.chassisProduct;
    slotIndex = found.slotIndex;
}

bool tExpertContext::numbersEngines() const
{
    return chassisCaps().engineScheme == chassisKind::controller;
}

bool tExpertContext::hasFilterLines() const
{
    return chassisProduct->timingChipCaps && chassisProduct->timingChipCaps->triggerFilterLines != 0;
}

void tExpertContext::tFinalizer::operator()(tDVHConfiguration* opened) const
{
    withDroppedStatus([&](tStatus2& dropped) { opened->finalize(dropped); });
}

}
