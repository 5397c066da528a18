/*
 * Adapts the general digital parts to this device family: it makes the family's own nodes, finds
 * the transfer settings of a channel group, and adjusts the records for single ports.
 * tCDIOParts::open gives the group and the settings builder typed access to the shared parts. When
 * a group compiles, tAgreement goes through its channels, and the agreed settings end up in the
 * device node. The settings builder also turns to that node, whose kind decides how a port's
 * record is changed.
 */
#include "kvmiox/cdio/correlatedParts.h"

#include "kvdgxu/tDigChannelExpert.h"
#include "kvmior/records/resourceNames.h"
#include "numbers/attributes.h"

using namespace nKVDGX100;

namespace nKVMEX100
{
namespace
{

// Finds the settings that hold for all channels of a group. What the user has set on one channel counts for all of
// them, and two channels on which it was set have to be the same.
class tAgreement
{
public:
    // Keeps a reference to the status, so the object must not outlive it.
    tAgreement(uint32_t line, tStatus2& status) : _line(line), _status(status) {}

    void beginChannel(tDigChannelExpert& channel) { _channel = &channel; }

    // Merges one channel's value into the setting of the group. Until a value set by the user
    // turns up, each channel replaces the one before. After that the value stays, and another
    // user's value that differs is noted. If the channels have 1 by default, 4 by the user, 1 by
    // default and 2 by the user, the setting ends as 4 and the ID is noted at the last channel.
    template <class T> void take(tChannelSetting<T>& setting, uint32_t id)
    {
        tAttribute<T>* attribute =
            typedAttribute<T>(static_cast<nKVEXL200::iAttributeProvider&>(*_channel), id, _status);
        if (!attribute) return;
        // The wish counts, and not the current value, where an earlier compile has written what it chose.
        const T& wish = attribute->userDesiredValue;
        // Coercing first means that two wishes which come to the same value within the range don't
        // count as different.
        const T value = attribute->range ? attribute->range->coerce(wish, id, attribute->flyweight, _status) : wish;
        if (setting.setByUser && attribute->isSetByUser() && value != setting.value) _differing.append(id);
        if (!setting.setByUser) setting = {value, attribute->isSetByUser()};
    }

    // Call this after the last take for a channel. One error then names all the attributes that
    // differ, and the channel at which this was noticed.
    void endChannel(const tGUID& device)
    {
        if (!checkAllocation(_differing, _status) || _differing.empty()) return;
        auto explanation = report(_status, statuses::channelsDiffer, "source\\kvmiox\\cdio\\tCDIOChannelGroup", _line);
        for (const uint32_t id : _differing) explanation.attribute(reportItem::attributeID, id);
        explanation.item(reportItem::deviceGUID, device).item(reportItem::channelName, _channel->getName());
    }

private:
    const uint32_t _line;
    tStatus2& _status;
    tDigChannelExpert* _channel = nullptr;
    tVector<uint32_t> _differing;
};

// These settings stay when a group has no channels.
tDigitalTransferSettings defaultTransfer(bool isOutput, bool isOnUsb)
{
    // Outputs get this number directly, while inputs use a named value.
    constexpr int32_t outputCondition = 10240;
    return {{values::dataTransferActiveTransferMode::programmedIO},
            {isOutput ? outputCondition : values::inputDataTransferCondition::halfDepth},
            {isOnUsb ? 4u : 0u},
            {32768}};
}

}

// The tree calls for its nodes here and in the next method. The casts to tCDIODeviceNode and
// tCDIOLineNode elsewhere succeed because these types are made.
std::unique_ptr<tDeviceNode> tCDIOLineTree::_createDeviceNode(tStatus2& status)
{
    return takeNew(new tCDIODeviceNode, status);
}

std::unique_ptr<tLineNode> tCDIOLineTree::_createLineNode(uint32_t number, tSubdeviceNode& port, tStatus2& status)
{
    return takeNew(new tCDIOLineNode(number, port), status);
}

void tCDIODeviceCapabilities::initialize(nKVEXL200::iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                         tStatus2& status)
{
    tMIODigDeviceCapabilities::initialize(task, std::move(configuration), status);
    // A product without this record is refused at once, so that after a successful start the
    // others can count on it.
    if (!status.isError() && !_context.product->cdioCaps) report(status, statuses::missingObject);
}

uint32_t tCDIODeviceCapabilities::getBusType(tStatus2& status) const
{
    constexpr uint32_t unknownBusType = 4;
    if (_context.product && _context.product->timingChipCaps) return _context.product->timingChipCaps->busType;
    report(status, statuses::unknownValue, "source\\kvmiox\\cdio\\tCDIODeviceCapabilities", 171);
    return unknownBusType;
}

void tCDIOParts::open(const tDigDeviceParts& parts, tStatus2& status)
{
    // After an error the members stay as they were. Otherwise they become plain pointers into the
    // given parts, which keep the ownership and must live longer than this object.
    if (status.isError()) return;
    *this = {parts.task,
             castTo<tCDIODeviceCapabilities>(parts.capabilities.get(), status),
             parts.lineTree.get(),
             castTo<tCDIODeviceNode>(&parts.lineTree->getDeviceNodeRef(), status),
             parts.channelGroup.get(),
             parts.collector.get()};
}

void tCDIOChannelGroup::initialize(const tDigDeviceParts& parts, tStatus2& status)
{
    // The base class goes first, and open does nothing if it has failed.
    tChannelGroup::initialize(parts, status);
    _correlated.open(parts, status);
}

void tCDIOChannelGroup::compile(tStatus2& status)
{
    namespace id = attributes;
    tChannelGroup::compile(status);
    if (status.isError()) return;

    const bool output = isOutput();
    tDigitalTransferSettings agreed = defaultTransfer(output, _correlated.capabilities->isOnUsb());
    tChannelSetting<uint32_t> usesOnlyOnboardMemory;
    tAgreement agreement(output ? 303 : 187, status);
    // For each channel the order is beginChannel, the takes, endChannel: take reads from the
    // channel that was begun, and endChannel reports what the takes have noted.
    for (const auto& channel : channels())
    {
        agreement.beginChannel(*channel);
        agreement.take(agreed.mechanism, output ? id::doTransferMechanism : id::diTransferMechanism);
        agreement.take(agreed.condition, output ? id::doTransferCondition : id::diTransferCondition);
        agreement.take(agreed.usbRequestCount, output ? id::doUsbRequestCount : id::diUsbRequestCount);
        agreement.take(agreed.usbRequestSize, output ? id::doUsbRequestSize : id::diUsbRequestSize);
        if (output) agreement.take(usesOnlyOnboardMemory, id::doUseOnlyOnboardMemory);
        agreement.endChannel(_correlated.context().device);
    }
    if (status.isError()) return;

    // The node is written after all channels have agreed, so a failed compile leaves its settings
    // alone. An output group doesn't touch those of the input, nor the other way round.
    tCDIODeviceNode& node = *_correlated.node;
    (output ? node.output : node.input) = agreed;
    if (output) node.usesOnlyOnboardMemory = usesOnlyOnboardMemory;
}

void tCDIOImmedDigSettingsBuilder::initialize(const tDigDeviceParts& parts, std::string_view primitiveName,
                                              tStatus2& status)
{
    tMIODigSettingsBuilder::initialize(parts, primitiveName, status);
    _correlated.open(parts, status);
}

std::string_view tCDIOImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings& record,
                                                                                const tSubdeviceNode& port,
                                                                                tStatus2& status)
{
    // The base class has to fill the record first, since the changes below build on it and the
    // choice of mode reads hasOutputs.
    const std::string_view supervisor = tMIODigSettingsBuilder::_populateIDAndAdditionalSettings(record, port, status);
    if (status.isError()) return {};
    // Unbuffered change detection moves the record to the latching resource of the same port
    // number and keeps the mode. On demand, the record stays as the base class made it. Any other
    // kind gets a streamed mode for its direction.
    if (_correlated.node->kind == digitalTransfer::unbufferedChangeDetection)
        record.resource.assign(_correlated.context().device, nKVMRX100::resourceNames::immedDigLatching,
                               static_cast<int32_t>(port.number), status);
    else if (_correlated.node->kind != digitalTransfer::onDemand)
        record.mode = record.hasOutputs ? nKVDGR110::portMode::streamedOutput : nKVDGR110::portMode::streamedInput;
    return supervisor;
}

}
