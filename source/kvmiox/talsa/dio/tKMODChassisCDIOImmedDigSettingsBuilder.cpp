#include "kvmiox/talsa/dio/tKMODChassisCDIOImmedDigSettingsBuilder.h"

#include "kvdgxu/tDigChannelExpert.h"
#include "kvmiop/talsa/tKMODSlotIndexUtilities.h"
#include "kvmior/records/moduleBlocks.h"
#include "kvmior/records/resourceNames.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"

using namespace nKVDGX100;
using namespace nKVMRX100;

namespace nKVMEX100
{

std::optional<uint32_t> slotOfSubdevice(const tChassisCaps& chassis, uint32_t subdevice)
{
    if (subdevice < chassis.digitalPorts || chassis.slotPositions == 0) return std::nullopt;
    return (subdevice - chassis.digitalPorts) % chassis.slotPositions;
}

void fillChassisFields(tKMODChassisImmedDigSettings& record, const tExpertContext& context, uint32_t subdevice,
                       uint32_t lines, tStatus2& status)
{
    auto* task = castTo<nKVRTE220::iDescriptivePrimitiveSettingsManager>(context.task, status);
    if (!task) return;
    record.linesBySlot.clear();
    if (const std::optional<uint32_t> slot = slotOfSubdevice(context.chassisCaps(), subdevice); slot && lines != 0)
        record.linesBySlot.append({*slot, lines});
    task->getDescriptionText(record.ownerName, status);
    record.ownerCode = static_cast<int32_t>(task->getDescriptionCode(status));
    record.backplane = backplaneLayoutOf(*context.chassisProduct);
    record.checkStatus(status);
}

void tKMODChassisCDIOImmedDigSettingsBuilder::initialize(const tDigDeviceParts& parts, std::string_view primitiveName,
                                                         tStatus2& status)
{
    tCDIOImmedDigSettingsBuilder::initialize(parts, primitiveName, status);
    if (!status.isError() && !_slots.resize(_correlated.context().chassisCaps().slotPositions))
        report(status, statuses::outOfMemory);
}

tKMODChassisCDIOImmedDigSettingsBuilder::tSlot* tKMODChassisCDIOImmedDigSettingsBuilder::slotOf(tAttributeHolder holder,
                                                                                                tStatus2& status)
{
    const auto index = valueOfAttribute<uint32_t>(holder, attributes::slotNumber, status);
    if (index >= _slots.size()) report(status, statuses::internalFault);
    return status.isError() ? nullptr : &_slots[index];
}

uint32_t tKMODChassisCDIOImmedDigSettingsBuilder::takeSPIRecordsOfChannels(tStatus2& status)
{
    if (status.isError()) return 0;
    for (tSlot& slot : _slots) slot.spiID = noRuntimePrimitiveID;
    uint32_t slotMask = 0;
    for (const auto& channel : _correlated.channelGroup->channels())
    {
        nKVEXL200::iAttributeProvider& provider = *channel;
        tSlot* slot = slotOf(provider, status);
        if (!slot) return 0;
        slot->spiID = valueOfAttribute<uint32_t>(provider, attributes::dioSPISettingsID, status);
        slotMask |= 1u << (slot - _slots.begin());
    }
    return slotMask;
}

void tKMODChassisCDIOImmedDigSettingsBuilder::takeSettingsOfModules(tModules modules, tStatus2& status)
{
    for (nKVEXL200::iDeviceExpert* module : modules)
    {
        tSlot* slot = slotOf(*module, status);
        if (!slot) return;
        slot->moduleValueSteps = valueOfAttribute<uint32_t>(*module, attributes::doModuleValueSteps, status);
        slot->linePeriodTicks = valueOfAttribute<tVector<uint32_t>>(*module, attributes::doLinePeriodTicks, status);
        checkAllocation(slot->linePeriodTicks, status);
    }
}

void tKMODChassisCDIOImmedDigSettingsBuilder::givePortIDsToModules(tModules modules, tStatus2& status) const
{
    for (nKVEXL200::iDeviceExpert* module : modules)
    {
        const auto slot = valueOfAttribute<uint32_t>(*module, attributes::slotNumber, status);
        if (status.isError()) return;
        uint32_t id = noRuntimePrimitiveID;
        for (const auto& port : _correlated.lineTree->subdevices())
            if (slotOfSubdevice(_correlated.context().chassisCaps(), port->number) == slot) id = port->immediateID;
        setByExpert<uint32_t>(*module, attributes::dioImmediatePrimitiveID, id, status);
    }
}

std::unique_ptr<nKVDGR110::tImmedDigSettings> tKMODChassisCDIOImmedDigSettingsBuilder::_createNewSettings(
    tStatus2& status)
{
    return newInstanceOf<nKVDGR110::tImmedDigSettings>(staticGetClass<tKMODChassisImmedDigSettings>(), status);
}

std::string_view tKMODChassisCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(
    nKVDGR110::tImmedDigSettings& settings, const tSubdeviceNode& port, tStatus2& status)
{
    auto* record = castTo<tKMODChassisImmedDigSettings>(&settings, status);
    if (!record) return {};
    const tExpertContext& context = _correlated.context();
    const tChassisCaps& chassis = context.chassisCaps();

    fillChassisFields(*record, context, port.number, port.lineMask, status);
    if (port.number >= chassis.digitalPorts + chassis.slotPositions) describeSerialModule(*record, port.number, status);
    if (port.number < chassis.digitalPorts && !context.numbersEngines()) listSlotsOfOwnPort(*record, port);
    record->onDemand = onDemand;
    record->usesOnlyOnboardMemory = usesOnlyOnboardMemory;
    record->streamDirection = streamDirection;
    record->timingControllerID = timingControllerID;
    record->checkStatus(status);
    return tCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(settings, port, status);
}

void tKMODChassisCDIOImmedDigSettingsBuilder::describeSerialModule(tKMODChassisImmedDigSettings& record,
                                                                   uint32_t subdevice, tStatus2& status) const
{
    const tExpertContext& context = _correlated.context();
    const tChassisCaps& chassis = context.chassisCaps();
    const uint32_t serialPort = subdevice - chassis.digitalPorts - chassis.slotPositions;
    const uint32_t slot = serialPort % chassis.slotPositions;
    const int32_t logicalSlot = tKMODSlotIndexUtilities::toLogicalSlotIndex(*context.chassisProduct, slot, status);
    const tGUID module = context.hardware->getKMODConfiguration().getKMODModuleGUID(
        context.chassis, static_cast<uint32_t>(logicalSlot), status);
    record.moduleResource.assign(module, resourceNames::cartridgeSerialDIO,
                                 static_cast<int32_t>(serialPort / chassis.slotPositions), status);
    record.spiID = _slots[slot].spiID;
    record.moduleValueSteps = _slots[slot].moduleValueSteps;
    record.linePeriodTicks = _slots[slot].linePeriodTicks;
}

// Each segment has two ports with a byte for each slot. The second serves its first slots.
void tKMODChassisCDIOImmedDigSettingsBuilder::listSlotsOfOwnPort(tKMODChassisImmedDigSettings& record,
                                                                 const tSubdeviceNode& port) const
{
    const tChassisCaps& chassis = _correlated.context().chassisCaps();
    const tDigSubdeviceCaps* second = _correlated.capabilities->findSubdeviceCapsByNumber(1);
    const uint32_t slotsOfPort = second ? second->lineCount / 8 : 0;
    for (uint32_t slot = 0; slotsOfPort != 0 && slot < chassis.slotPositions; ++slot)
    {
        const uint32_t itsPort = 2 * (slot / chassis.slotStride) + (slot % chassis.slotStride < slotsOfPort ? 1 : 0);
        const uint32_t lines = port.lineMask >> 8 * (slot % slotsOfPort) & 0xFF;
        if (itsPort == port.number && lines != 0) record.linesBySlot.append({slot, lines});
    }
}

void tKMODChassisCDIOImmedDigSettingsBuilder::_setupControlProviderExpert(tStatus2& status)
{
    tCDIOImmedDigSettingsBuilder::_setupControlProviderExpert(status);
    for (const auto& port : _correlated.lineTree->subdevices())
        _correlated.collector->addUncommit({port->immediateID, controls::supervisor::uncommit}, tPlacement::front,
                                           status);
}

}
