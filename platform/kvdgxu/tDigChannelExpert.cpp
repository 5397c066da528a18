/*
 * Turns the physical channel names of a digital channel into lines of the shared line tree, keeps
 * the attributes for them and describes where their samples lie in a stream. Initialization claims
 * the lines and installs defaults. The direction stays open while the type is the default, and is
 * fixed at the first compile or attribute query after that. compile() copies the tristate settings
 * to the line nodes, from which the port records are made. Stream IDs arrive later and renew the
 * data specifications, each of which is then reported as changed once. Tristate is looked up by
 * line, the other attributes by channel.
 */
#include "kvdgxu/tDigChannelExpert.h"

#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace nKVEXL200;
using namespace nKVEXS200;

namespace nKVDGX100
{
namespace
{

// Makes an attribute one that is 0 or 1.
void installFlag(tAttribute<uint32_t>& flag, iTaskFacade* task, tStatus2& status)
{
    static constexpr uint32_t offOrOn[] = {0, 1};
    // The range is static because the attribute keeps its address.
    static constexpr tDiscreteRangeFlyweight<uint32_t> range{offOrOn, 2};
    flag.owner = task;
    flag.setAllValues(0, status);
    flag.range = tRangeFactory::getRangeInstancePtr(range, status);
    flag.flyweight = &range;
}

}

PLATFORM_CLASS_KEY(tDigChannelExpert);
PLATFORM_CLASS_KEY(tDigChannelExpert::tDigLineInfo);

void* tDigChannelExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iChannelExpert, iChannelExpertMultiAttributeAccessor, iOutputProviderExpert, iInputProviderExpert,
                     iAttributeTransaction>(this, key);
}

tDigChannelExpert::tDigLineInfo::tDigLineInfo() : tristate(attributes::tristate) {}

tDigChannelExpert::tDigChannelExpert()
    : _type(attributes::channelType), _physicalNames(attributes::physicalChannelName),
      _inputFlag(attributes::dioChannelFlag), _inputIsMapped(attributes::diMemoryMapEnable),
      _outputIsMapped(attributes::doMemoryMapEnable)
{}

tDigChannelExpert::~tDigChannelExpert()
{
    // A line has no node if the tree couldn't insert it. The parts must outlive the channel, since
    // the tree is reached through them here.
    for (const auto& line : _lines)
        if (line->node) _parts->lineTree->removeLine(*line->node);
}

// Owner, verification, lookup and export all go through this list, so an attribute of the channel
// that is missing here takes part in none of them. Tristate isn't in it, since each line has its
// own.
std::array<iAttribute*, 5> tDigChannelExpert::ownAttributes()
{
    return {&_type, &_physicalNames, &_inputFlag, &_inputIsMapped, &_outputIsMapped};
}

// A digital channel is always the top of its chain.
void tDigChannelExpert::initialize(const tCaseInsensitiveWString& name, iTaskFacade& task, iChannelExpert*,
                                   tStatus2& status)
{
    _name = name;
    checkAllocation(_name, status);
    for (iAttribute* attribute : ownAttributes()) attribute->owner = &task;
}

void tDigChannelExpert::initialize(const tDigDeviceParts& parts, const tCaseInsensitiveWString& name, tLineNames names,
                                   tStatus2& status)
{
    if (status.isError()) return;
    _parts = &parts;
    initialize(name, *parts.task, nullptr, status);
    for (const tCaseInsensitiveWString& physical : names)
    {
        const std::optional<tDigPhysicalChannel> found = parts.capabilities->findPhysicalChannelByName(physical);
        if (!found) report(status, statuses::physicalChannelNotFound).item(reportItem::physicalChannelName, physical);
        for (uint32_t i = 0; !status.isError() && i < found->lineCount; ++i)
            addLine(found->subdevice, found->firstLine + i, status);
    }
    // An empty list of names ends here. Past this point installDefaults() can rely on a first
    // line, unless there is an error, under which it does nothing.
    if (_lines.empty()) report(status, statuses::physicalChannelNotFound);
    installDefaults(names, status);
}

void tDigChannelExpert::addLine(uint32_t subdevice, uint32_t number, tStatus2& status)
{
    // The line may have been moved to another port, or another line to its place.
    const tWideView name = _parts->capabilities->getLineName(subdevice, number);
    // Both the place and the name must be free. As each line enters the tree at once, this also
    // refuses a line that the same channel names twice.
    bool isTaken = _parts->lineTree->find(subdevice, number);
    _parts->lineTree->forEachLine(status, [&](const tLineNode& used) { isTaken = isTaken || used.name == name; });
    if (isTaken) report(status, statuses::lineCreationRefused).item(reportItem::physicalChannelName, name);
    if (status.isError()) return;

    std::unique_ptr<tDigLineInfo> made = _createLineInfo(status);
    // The line joins _lines before the tree gets its node. If a later step fails, the destructor
    // still finds the node and removes it.
    if (made && !_lines.tryAppend(std::move(made))) report(status, statuses::outOfMemory);
    if (status.isError()) return;
    tDigLineInfo& line = *_lines.back();
    line.node = _parts->lineTree->findOrInsert(subdevice, number, status);
    if (!line.node) return;
    line.node->name.assign(name);
    if (checkAllocation(line.node->name, status)) line.committal = _createTristateCommittal(*line.node, status);
    installFlag(line.tristate, _parts->task, status);
    // The attribute gets a plain pointer to the committal, which the line owns together with the
    // attribute.
    line.tristate.committal = line.committal.get();
}

void tDigChannelExpert::installDefaults(tLineNames names, tStatus2& status)
{
    if (status.isError()) return;
    // The port of the first line decides the default for the whole channel. Input wins wherever
    // that port can do it.
    const bool canInput = _lines.front()->node->subdevice.canInput;
    _type.setAllValues(canInput ? values::channelType::digitalInput : values::channelType::digitalOutput, status);
    _physicalNames.setAllValues(tVector<tCaseInsensitiveWString>(names), status);
    for (auto* flag : {&_inputFlag, &_inputIsMapped, &_outputIsMapped}) installFlag(*flag, _parts->task, status);
}

std::unique_ptr<tDigChannelExpert::tDigLineInfo> tDigChannelExpert::_createLineInfo(tStatus2& status)
{
    return takeNew(new tDigLineInfo, status);
}

std::unique_ptr<tTristateCommittal> tDigChannelExpert::_createTristateCommittal(tLineNode& line, tStatus2& status)
{
    return takeNew(new tTristateCommittal(*_parts->tristateHelper, line), status);
}

tDigChannelType tDigChannelExpert::getChannelType() const
{
    // Before the direction is fixed it follows the current value of the type, and whatever isn't
    // digital output counts as input.
    if (_isResolved) return _direction;
    return _type.currentValue == values::channelType::digitalOutput ? tDigChannelType::output : tDigChannelType::input;
}

bool tDigChannelExpert::_resolveDirection(tStatus2& status)
{
    // Under an error, once resolved, or while the type is still the default, there is nothing to
    // decide. A channel left at its default thus stays open, even after a compile.
    if (status.isError() || _isResolved || _type.state == attributeState::installedDefault) return true;
    const int32_t type = _type.getValue(status);
    // getChannelType() must run before _isResolved is set. Afterwards it would answer the old
    // _direction instead of the value of the type.
    _direction = getChannelType();
    _isResolved = _type.readOnly = true;
    return type == values::channelType::digitalInput || type == values::channelType::digitalOutput;
}

bool tDigChannelExpert::isMemoryMapped() const
{
    return (getChannelType() == tDigChannelType::input ? _inputIsMapped : _outputIsMapped).currentValue != 0;
}

void tDigChannelExpert::compile(tStatus2& status)
{
    if (!_resolveDirection(status)) report(status, statuses::unknownDigitalChannelType);
    if (status.isError()) return;
    // The settings builder reads the node, not the attribute, so a record shows a tristate setting
    // as of the last compile.
    for (const auto& line : _lines) line->node->tristated = line->tristate.currentValue != 0;
}

void tDigChannelExpert::setCoercedAndMarkVerified(tStatus2& status)
{
    if (status.isError()) return;
    for (iAttribute* attribute : ownAttributes()) attribute->verified = true;
    for (const auto& line : _lines) line->tristate.verified = true;
}

void tDigChannelExpert::describeLines(tDigitalDataSpecification& specification, uint32_t streamID,
                                      tStatus2& status) const
{
    if (status.isError()) return;
    // Starting from empty lists keeps a further compile from appending to the old offsets.
    specification = {streamID, {}, {}, {}};
    for (const auto& port : _parts->lineTree->subdevices())
        if (std::ranges::any_of(_lines, [&](const auto& line) { return &line->node->subdevice == port.get(); }))
            for (uint32_t i = 0; i < port->byteCount(); ++i)
                specification.portByteOffsets.append(port->streamByteOffset + i);
    for (const auto& line : _lines)
    {
        // The size before the append is the line's index, so the waveform offsets run 0, 1, 2 and
        // so on without gaps.
        specification.waveformBitOffsets.append(static_cast<uint32_t>(specification.lineBitOffsets.size()));
        specification.lineBitOffsets.append(8 * line->node->subdevice.streamByteOffset + line->node->number);
    }
    checkAllocation(specification, status);
}

void tDigChannelExpert::setInputPrimitiveID(uint32_t id, tStatus2& status)
{
    describeLines(_input, id, status);
    _inputIsNew = true;
}

void tDigChannelExpert::setOutputPrimitiveID(uint32_t id, tStatus2& status)
{
    describeLines(_output, id, status);
    _outputIsNew = true;
}

const iInputExpression* tDigChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // The flag is used up here, so each new ID is reported once. changed is set but never reset,
    // so that one variable can serve several calls.
    if (std::exchange(_inputIsNew, false)) changed = true;
    return &_input;
}

const iOutputExpression* tDigChannelExpert::getOutputExpression(bool& changed, tStatus2& status)
{
    if (status.isError() || getChannelType() != tDigChannelType::output) return nullptr;
    if (std::exchange(_outputIsNew, false)) changed = true;
    return &_output;
}

tObject* tDigChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // The class implements the output interface in either direction, so an input channel has to
    // deny it here. The input interface stays open to output channels, which have a reader too.
    if (wanted == staticGetClass<iOutputProviderExpert>() && getChannelType() != tDigChannelType::output)
        return nullptr;
    return ___CPPKRLDynamicCast(wanted.key()) ? this : nullptr;
}

tObject* tDigChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status)
{
    // The channel answers for itself before its child is asked.
    tObject* own = queryChannelExpertInterfaceChainToParent(wanted, status);
    return own || !_child ? own : _child->queryChannelExpertInterfaceChainToChild(wanted, status);
}

iAttribute* tDigChannelExpert::getAttributePtr(uint32_t id, tStatus2& status)
{
    for (iAttribute* attribute : ownAttributes())
        if (attribute->getID() == id && !status.isError()) return attribute;
    return nullptr;
}

iAttribute* tDigChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    if (!_resolveDirection(status)) report(status, statuses::unknownDigitalChannelType);
    // On a channel that may be an output, tristate has to be asked for by line, so this is an
    // error and not just an attribute that isn't there.
    if (id == attributes::tristate && _mayBeOutput()) report(status, statuses::attributeLivesOnLines);
    if ((id == _inputFlag.getID() || id == _inputIsMapped.getID()) && !_mayBeInput()) return nullptr;
    if (id == _outputIsMapped.getID() && !_mayBeOutput()) return nullptr;
    // The qualified call stays in this class, even where a derived one overrides
    // getAttributePtr().
    return tDigChannelExpert::getAttributePtr(id, status);
}

iAttribute* tDigChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel,
                                                        tStatus2& status)
{
    return checkAllocation(channel, status) && channel == _name ? queryChannelAttributePtr(id, status) : nullptr;
}

bool tDigChannelExpert::isNamedBy(const tDigLineInfo& line, tWideView name) const
{
    // The channel's own name stands for all its lines. Any other name must be qualified with this
    // device and denote a range that holds the line.
    if (_name == name) return true;
    const tDigDeviceCapabilities& device = *_parts->capabilities;
    const tQualifiedPhysicalChannel parsed = parseFullyQualifiedPhysicalChannel(name);
    if (parsed.device != device.getDeviceName()) return false;
    const std::optional<tDigPhysicalChannel> named = device.findPhysicalChannelByName(parsed.channel);
    const std::optional<tDigPhysicalChannel> own = device.findPhysicalChannelByName(line.node->name);
    return named && own && named->subdevice == own->subdevice && own->firstLine - named->firstLine < named->lineCount;
}

void tDigChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& name, tAttributes& found,
                                                 tStatus2& status)
{
    // Other attributes belong to the channel and answer only to its exact name. Tristate may add
    // several attributes, one for each line that the name covers.
    if (id != attributes::tristate)
    {
        if (iAttribute* attribute = queryChannelAttributePtr(id, name, status)) found.add(attribute, status);
        return;
    }
    if (!_resolveDirection(status)) report(status, statuses::unknownDigitalChannelType);
    if (!checkAllocation(name, status) || !_mayBeOutput()) return;
    for (const auto& line : _lines)
        if (isNamedBy(*line, name)) found.add(&line->tristate, status);
}

void tDigChannelExpert::queryChannelAttributePtr(uint32_t id, tAttributes& found, tStatus2& status)
{
    queryChannelAttributePtr(id, _name, found, status);
}

void tDigChannelExpert::expandChannelContext(uint32_t id, const tCaseInsensitiveWString& name, tNames& found,
                                             tStatus2& status)
{
    if (id != attributes::tristate)
    {
        // The attribute is only looked up to see whether it exists here. The name then stands as
        // it is, while for tristate it is replaced by one qualified name for each line.
        if (queryChannelAttributePtr(id, name, status)) found.add(name, status);
        return;
    }
    if (!checkAllocation(name, status) || !_mayBeOutput()) return;
    for (const auto& line : _lines)
        if (isNamedBy(*line, name))
            found.add(tCaseInsensitiveWString::joined({_parts->capabilities->getDeviceName(), u"/", line->node->name}),
                      status);
}

void tDigChannelExpert::expandEmptyChannelContext(uint32_t id, tNames& found, tStatus2& status)
{
    expandChannelContext(id, _name, found, status);
}

void tDigChannelExpert::beginAttributeTransaction(uint32_t id, tStatus2& status)
{
    // The committals of all lines share this helper, so a transaction spans the tristate changes
    // of several lines. Other attributes need none.
    if (id == attributes::tristate && !status.isError()) _parts->tristateHelper->beginTransaction();
}

void tDigChannelExpert::endAttributeTransaction(uint32_t id, tStatus2& status)
{
    if (id == attributes::tristate && !status.isError()) _parts->tristateHelper->endTransaction(status);
}

void tDigChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    for (const iAttribute* attribute : ownAttributes()) attribute->exportUserDesiredValue(out, status);
    for (const auto& line : _lines) line->tristate.exportUserDesiredValue(out, status);
}

}
