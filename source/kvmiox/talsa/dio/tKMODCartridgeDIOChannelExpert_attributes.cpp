// Which attributes the module's share of a digital channel answers for: those of the channel, and those of single
// lines.
#include "kvmiox/talsa/dio/tKMODCartridgeDIOChannelExpert.h"

#include "kvdgxu/tDigDeviceCapabilities.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/talsa/moduleChannels.h"
#include "numbers/values.h"

using namespace nKVMRX100;

namespace nKVMEX100
{

// Both directions are possible until somebody has said which it is.
auto tKMODCartridgeDIOChannelExpert::possibleDirections(tStatus2& status) const -> tPossibleDirections
{
    using namespace values::channelType;
    // An empty result leaves both flags at their defaults of true, so in that state an attribute
    // of either direction can still be found.
    if (!_type || (!isSet(*_type) && !_type->verified)) return {};
    const int32_t type = _type->getValue(status);
    // Any other type is reported and also leaves both flags false, so no branch that depends on a
    // direction is taken.
    if (type != digitalInput && type != digitalOutput) report(status, statuses::internalFault);
    return {type == digitalInput, type == digitalOutput};
}

iAttribute* tKMODCartridgeDIOChannelExpert::getAttributePtr(uint32_t id, tStatus2& status)
{
    // The list of names is in ownAttributes for the sake of the export, but it is held back here.
    // The lookup by id alone hands it out itself.
    return id == _names.getID() ? nullptr : attributeWithID(ownAttributes(), id, status);
}

iAttribute* tKMODCartridgeDIOChannelExpert::queryChannelAttributePtr(uint32_t id,
                                                                     const tCaseInsensitiveWString& channel,
                                                                     tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tKMODCartridgeDIOChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    using namespace attributes;
    const tPossibleDirections may = possibleDirections(status);
    // This comes before the test for errors, so the lookup ends with null on the next line. While
    // the direction is still open, tristate is refused here too; for a known input, the id goes on
    // to the parent.
    if (may.output && id == tristate) report(status, statuses::attributeLivesOnLines);
    if (status.isError() || !_module) return nullptr;
    if (id == physicalChannelName) return &_names;
    // A module that doesn't filter gives null without an error, and the parent isn't asked. On a
    // known output these ids skip this branch and do reach the parent.
    if (may.input && (id == diFilterEnable || id == diFilterMinimumPulseWidth))
        return _module->filtersLines ? getAttributePtr(id, status) : nullptr;
    if (may.output && (id == doLinePeriod || id == doModuleValueEnable || id == doModuleValue))
        return caps().channelOutputAttributes ? getAttributePtr(id, status) : nullptr;
    return _parent->queryChannelAttributePtr(id, status);
}

void tKMODCartridgeDIOChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    // All of the module's own settings are written, whatever the direction of the channel, and
    // those of the chassis's share follow.
    for (const iAttribute* attribute : ownAttributes()) attribute->exportUserDesiredValue(out, status);
    if (_parent && !status.isError()) _parent->exportChannelAttributes(out, status);
}

tChannelList tKMODCartridgeDIOChannelExpert::linesNamed(tWideView name) const
{
    const tProductDescriptor& product = *_module->context.product;
    // A name that isn't found is no error for the callers, so the status of the search is dropped
    // and the list stays empty.
    const tChannelCaps* record =
        withDroppedStatus([&](tStatus2& dropped) { return findDigitalChannelRecord(product, name, dropped); });
    if (!record) return {};
    return record->isPort ? linesOfPort(*product.channelCaps, *record) : tChannelList(record, 1);
}

std::optional<uint32_t> tKMODCartridgeDIOChannelExpert::linesMeantBy(const tCaseInsensitiveWString& name) const
{
    // The channel's own name stands for all its lines, and is compared before anything is parsed.
    if (name == _name) return _lineMask;
    const nKVDGX100::tQualifiedPhysicalChannel parsed = nKVDGX100::parseFullyQualifiedPhysicalChannel(name);
    // No value and 0 differ: no value means another device, which makes forTristates turn to the
    // chassis, while 0 means this module but none of its lines.
    if (_module->context.name != parsed.device) return {};
    uint32_t lines = 0;
    for (const tChannelCaps& line : linesNamed(parsed.channel)) lines |= bitOfLine(caps(), line);
    return lines;
}

iAttribute* tKMODCartridgeDIOChannelExpert::queryUnlessOnLines(uint32_t id, bool& livesOnLines, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // A status of its own lets the refusal for attributes on lines be turned into a flag. Any
    // other outcome is merged into the caller's status.
    tStatus2 own;
    iAttribute* attribute = queryChannelAttributePtr(id, own);
    livesOnLines = own.code() == statuses::attributeLivesOnLines;
    if (!livesOnLines) status.merge(own);
    return attribute;
}

// An input has no tristate attribute: to switch it off would make the line drive.
template <class Visit, class AskChassis>
void tKMODCartridgeDIOChannelExpert::forTristates(const tCaseInsensitiveWString& name, tStatus2& status, Visit visit,
                                                  AskChassis askChassis)
{
    if (!possibleDirections(status).output || !checkAllocation(name, status)) return;
    if (const std::optional<uint32_t> meant = linesMeantBy(name))
    {
        for (const auto& line : _lines)
            if (line->bit & *meant) visit(*line);
    }
    else if (_chassisLines)
        askChassis();
    else
        report(status, statuses::channelNotOnDevice)
            .item(reportItem::deviceGUID, _module->context.device)
            .item(reportItem::physicalChannelInUse, name);
}

void tKMODCartridgeDIOChannelExpert::addFullName(tWideView line, tNames& found, tStatus2& status) const
{
    const auto name = tCaseInsensitiveWString::joined({_module->context.name, u"/", line});
    if (checkAllocation(name, status)) found.add(name, status);
}

void tKMODCartridgeDIOChannelExpert::queryChannelAttributePtr(uint32_t id, tAttributes& found, tStatus2& status)
{
    // Under the channel's own name, linesMeantBy answers the full mask, so the tristate attribute
    // of each line is found.
    if (id == attributes::tristate) return queryChannelAttributePtr(id, _name, found, status);
    bool livesOnLines = false;
    if (iAttribute* attribute = queryUnlessOnLines(id, livesOnLines, status)) found.add(attribute, status);
    // Tristate has left above, so this serves other ids that the lookup refuses as living on
    // lines.
    if (livesOnLines && _chassisLines) _chassisLines->queryChannelAttributePtr(id, found, status);
}

void tKMODCartridgeDIOChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& name,
                                                              tAttributes& found, tStatus2& status)
{
    // The pointer may be null. Both places that run this test it first, and a new caller must do
    // so too.
    const auto askChassis = [&] { _chassisLines->queryChannelAttributePtr(id, name, found, status); };
    if (id == attributes::tristate)
        return forTristates(
            name, status, [&](tDIOLine& line) { found.add(&line.tristate, status); }, askChassis);

    bool livesOnLines = false;
    if (iAttribute* attribute = isMeantBy(name) ? queryUnlessOnLines(id, livesOnLines, status) : nullptr)
        found.add(attribute, status);
    else if (_chassisLines && !status.isError())
        askChassis();
}

void tKMODCartridgeDIOChannelExpert::expandEmptyChannelContext(uint32_t id, tNames& found, tStatus2& status)
{
    if (id == attributes::tristate) return expandChannelContext(id, _name, found, status);
    if (id == attributes::qualifiedLineNames)
    {
        for (const tCaseInsensitiveWString& name : _names.getValue(status))
        {
            // A port of several lines is replaced by the names of its lines. A single line, or a
            // name that the module's table lacks, is kept as it was written.
            const tChannelList lines = linesNamed(name);
            if (lines.size() <= 1) addFullName(name, found, status);
            for (size_t i = 0; lines.size() > 1 && i < lines.size(); ++i) addFullName(lines[i].name, found, status);
        }
        return;
    }
    bool livesOnLines = false;
    // The attribute itself isn't needed here, only whether there is one. The channel as a whole is
    // then the one context for it.
    if (queryUnlessOnLines(id, livesOnLines, status)) found.add(_name, status);
    if (livesOnLines && _chassisLines) _chassisLines->expandEmptyChannelContext(id, found, status);
}

void tKMODCartridgeDIOChannelExpert::expandChannelContext(uint32_t id, const tCaseInsensitiveWString& name,
                                                          tNames& found, tStatus2& status)
{
    const auto askChassis = [&] { _chassisLines->expandChannelContext(id, name, found, status); };
    if (id == attributes::tristate)
        return forTristates(
            name, status, [&](tDIOLine& line) { addFullName(line.name, found, status); }, askChassis);

    bool livesOnLines = false;
    // This follows the same rule as the lookup by name, so that a name given here also finds its
    // attribute there.
    if (isMeantBy(name) && queryUnlessOnLines(id, livesOnLines, status))
        found.add(name, status);
    else if (_chassisLines && !status.isError())
        askChassis();
}

}
