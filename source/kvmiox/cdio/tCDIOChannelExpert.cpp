/*
 * Gives a digital channel its transfer attributes for input and output, and gives each line a
 * further set of its own. `initialize` opens the shared parts, sets the owners and installs the
 * device's values. The queries then offer the attributes according to bus and direction. The
 * settled transfer values stand in the shared device node, and `setCoercedAndMarkVerified` copies
 * them back from there, so it has to run after the node has been filled. Export writes what the
 * user wished, with the lines' values merged where they agree.
 */
#include "kvmiox/cdio/tCDIOChannelExpert.h"

using namespace nKVDGX100;

namespace nKVMEX100
{

static constexpr char sourceFile[] = "source\\kvmiox\\cdio\\tCDIOChannelExpert";
// `_createChannelExpert` of the device expert asks for this class by the same string, so the two
// have to change together.
static const tRegistration<tCDIOChannelExpert> registration{"nKVMEX100::tCDIOChannelExpert"};

std::array<iAttribute*, 9> tCDIOChannelExpert::attributeList()
{
    return listOf(&_input.mechanism, &_input.condition, &_input.usbRequestCount, &_input.usbRequestSize,
                  &_output.mechanism, &_output.condition, &_output.usbRequestCount, &_output.usbRequestSize,
                  &_usesOnlyOnboardMemory);
}

std::unique_ptr<tDigChannelExpert::tDigLineInfo> tCDIOChannelExpert::_createLineInfo(tStatus2& status)
{
    return takeNew(new tCDIOLineInfo, status);
}

// The cast is unchecked. It holds because `_createLineInfo` makes a tCDIOLineInfo, so an override
// of that has to return one too, or a type derived from it.
tCDIOLineAttributes& tCDIOChannelExpert::attributesOf(size_t line) const
{
    return static_cast<tCDIOLineInfo&>(*_lines[line]).attributes;
}

void tCDIOChannelExpert::initialize(const tDigDeviceParts& parts, const tCaseInsensitiveWString& name, tLineNames names,
                                    tStatus2& status)
{
    _correlated.open(parts, status);
    tDigChannelExpert::initialize(parts, name, names, status);
    if (status.isError()) return;

    for (iAttribute* attribute : attributeList()) attribute->owner = parts.task;
    // The lines' attributes start as installed defaults, which `exportOfAllLines` doesn't count as
    // set by the user. The loop needs `_lines`, so it has to follow the base class's `initialize`.
    for (size_t line = 0; line < _lines.size(); ++line)
        for (iAttribute* attribute : attributesOf(line).all())
        {
            attribute->owner = parts.task;
            attribute->state = attributeState::installedDefault;
        }
    _correlated.capabilities->installAttributes(tableColumn::cdioChannel, *this, status);
}

iAttribute* tCDIOChannelExpert::getAttributePtr(uint32_t id, tStatus2& status)
{
    iAttribute* own = attributeWithID(attributeList(), id, status);
    return own ? own : tDigChannelExpert::getAttributePtr(id, status);
}

iAttribute* tCDIOChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // For the USB requests only the bus counts, and they are answered before the direction is
    // resolved. Off USB the answer is null, and on USB a channel can be asked for those of either
    // direction.
    const auto ofUsb =
        listOf(&_input.usbRequestCount, &_input.usbRequestSize, &_output.usbRequestCount, &_output.usbRequestSize);
    if (iAttribute* request = attributeWithID(ofUsb, id, status))
        return _correlated.capabilities->isOnUsb() ? request : nullptr;

    if (!_resolveDirection(status)) report(status, statuses::unknownDigitalChannelType, sourceFile, 121);
    const bool isOfInput = id == _input.mechanism.getID() || id == _input.condition.getID();
    const bool isOfOutput =
        id == _output.mechanism.getID() || id == _output.condition.getID() || id == _usesOnlyOnboardMemory.getID();
    // An attribute of the wrong direction isn't refused here. The output condition of a channel
    // that can only be an input fails both tests, and the base class decides about it.
    if ((isOfInput && _mayBeInput()) || (isOfOutput && _mayBeOutput())) return getAttributePtr(id, status);
    return tDigChannelExpert::queryChannelAttributePtr(id, status);
}

// A clocked output can't be read as an input.
tObject* tCDIOChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // An output that is written on demand fails the second test, so a query for its input provider
    // still goes up the chain.
    const bool isClockedOutput =
        getChannelType() == tDigChannelType::output && _correlated.node->kind == digitalTransfer::sampleClocked;
    if (isClockedOutput && wanted == staticGetClass<iInputProviderExpert>()) return nullptr;
    return queryChannelExpertInterfaceChainToParent(wanted, status);
}

void tCDIOChannelExpert::compile(tStatus2& status)
{
    tDigChannelExpert::compile(status);
    if (!status.isError() && isMemoryMapped()) checkLinesCanBeMapped(status);
}

void tCDIOChannelExpert::checkLinesCanBeMapped(tStatus2& status)
{
    const tCDIODeviceCapabilities& device = *_correlated.capabilities;
    const bool isInput = getChannelType() == tDigChannelType::input;
    // The loop doesn't stop at the first unsuitable line, so each of them is reported under its
    // own name.
    for (const auto& line : _lines)
        if (!device.getSubdeviceRecord(line->node->subdevice.number).memoryMapped)
            report(status, statuses::memoryMapNotSupported, sourceFile, 425)
                .item(reportItem::physicalChannelInUse,
                      tCaseInsensitiveWString::joined({device.getDeviceName(), u"/", line->node->name}))
                .attribute(reportItem::attributeID,
                           isInput ? attributes::diMemoryMapEnable : attributes::doMemoryMapEnable);
}

void tCDIOChannelExpert::tTransferAttributes::take(const tDigitalTransferSettings& settled, tStatus2& status)
{
    mechanism.setValueIfChanged(settled.mechanism.value, status);
    condition.setValueIfChanged(settled.condition.value, status);
    usbRequestCount.setValueIfChanged(settled.usbRequestCount.value, status);
    usbRequestSize.setValueIfChanged(settled.usbRequestSize.value, status);
}

void tCDIOChannelExpert::setCoercedAndMarkVerified(tStatus2& status)
{
    tDigChannelExpert::setCoercedAndMarkVerified(status);
    if (status.isError()) return;
    // Both directions are copied, whichever the channel has. A wish that was not granted is
    // replaced in the current value only by what the node holds.
    _input.take(_correlated.node->input, status);
    _output.take(_correlated.node->output, status);
    _usesOnlyOnboardMemory.setValueIfChanged(_correlated.node->usesOnlyOnboardMemory.value, status);
    markVerified(attributeList(), status);
    for (size_t line = 0; line < _lines.size(); ++line) markVerified(attributesOf(line).all(), status);
}

// Exports an attribute of which each line has its own. When the lines agree it is written once, and otherwise for each
// line, between two marks. A list needs a value for every line, so once the user has set one of them, all count as set.
template <class T>
void tCDIOChannelExpert::exportOfAllLines(tAttribute<T> tCDIOLineAttributes::*member, iObjectWriter& out,
                                          tStatus2& status)
{
    constexpr uint16_t listBegins = 16, listEnds = 0xFFFF;
    // The length covers all entries and both 16-bit marks, but not its own four bytes. Eight lines
    // with a uint32_t each give 8 * 14 + 4 = 116, and with a double each 8 * 18 + 4 = 148.
    constexpr uint32_t bytesOfOne = 10 + sizeof(T), bytesOfMarks = 4;
    const auto ofLine = [&](size_t line) -> tAttribute<T>& { return attributesOf(line).*member; };

    bool anyIsSet = false;
    for (size_t line = 0; line < _lines.size(); ++line) anyIsSet |= ofLine(line).isSetByUser();
    if (!anyIsSet) return;

    bool allAgree = true;
    for (size_t line = 0; line < _lines.size(); ++line)
    {
        tAttribute<T>& attribute = ofLine(line);
        if (!attribute.isSetByUser()) attribute.set(attributeState::setByUser, T{attribute.currentValue}, status);
        allAgree = allAgree && attribute.userDesiredValue == ofLine(0).userDesiredValue;
    }
    if (allAgree) return ofLine(0).exportUserDesiredValue(out, status);

    out.writeU16(listBegins, status);
    out.writeU32(bytesOfOne * static_cast<uint32_t>(_lines.size()) + bytesOfMarks, status);
    for (size_t line = 0; line < _lines.size(); ++line) ofLine(line).exportUserDesiredValue(out, status);
    out.writeU16(listEnds, status);
}

void tCDIOChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    for (const iAttribute* attribute : attributeList()) attribute->exportUserDesiredValue(out, status);
    exportOfAllLines(&tCDIOLineAttributes::filterEnable, out, status);
    exportOfAllLines(&tCDIOLineAttributes::minimumPulseWidth, out, status);
    exportOfAllLines(&tCDIOLineAttributes::firstWord, out, status);
    exportOfAllLines(&tCDIOLineAttributes::number, out, status);
    exportOfAllLines(&tCDIOLineAttributes::secondWord, out, status);
    tDigChannelExpert::exportChannelAttributes(out, status);
}

}
