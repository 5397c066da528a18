/*
 * Works out where a converter's reference or offset comes from, and the code that selects it. The
 * steps build on each other: resolveSource decides between the module and a terminal, and for a
 * terminal already finds the code. resolveValue then checks the value against the terminal's
 * limits or the module's own values, and chooseCode turns an internal value into its code. They
 * have to run in that order, after the owner has filled in internalValues and external.
 */
#include "kvmiox/talsa/ao/tAODACSource.h"

#include "kvkiwano/numbers.h"
#include "kvkiwano/textConversions.h"
#include "kvmiox/routeUtils.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

// Outputs have consecutive codes from here on, so that a code minus this one is the index of the
// channel: ao2 has 10, and 10 - 8 = 2.
constexpr int32_t firstOutputCode = 8;
// The numbers by which a converter knows its external sources. Other outputs can be among them.
constexpr std::pair<tWideView, int32_t> terminalCodes[] = {{u"EXTREF", 2},
                                                           {u"APFI0", 3},
                                                           {u"APFI1", 4},
                                                           {u"ao0", firstOutputCode},
                                                           {u"ao1", firstOutputCode + 1},
                                                           {u"ao2", firstOutputCode + 2},
                                                           {u"ao3", firstOutputCode + 3},
                                                           {u"AOGND", tAODACSource::groundCode}};

tCaseInsensitiveWString widened(tNarrowView name, tStatus2& status)
{
    tCaseInsensitiveWString wide;
    nKVMRX100::convertMultiByteToWide(name, wide, status);
    return wide;
}

int32_t codeOfTerminal(tWideView name, tStatus2& status)
{
    for (const auto& [terminal, code] : terminalCodes)
        if (name == terminal) return code;
    // Callers look up only names from the module's list of allowed terminals. A name without a
    // code therefore means that the list and the table disagree, which is no mistake of the user.
    report(status, statuses::internalFault);
    return tAODACSource::groundCode;
}

// An output can't be its own reference.
bool isOutputOf(int32_t code, uint32_t channelIndex)
{
    // The first test rules out codes below the outputs, such as 2 for EXTREF, before the
    // difference is made unsigned.
    return code >= firstOutputCode && static_cast<uint32_t>(code - firstOutputCode) == channelIndex;
}

}

tAODACSource::tAODACSource(const tRules& rules)
    : terminal(rules.terminalID), source(rules.sourceID), value(rules.valueID), _codes(rules.codes),
      _code(rules.firstCode)
{}

std::span<const char* const> tAODACSource::allowedTerminals() const
{
    // Without external caps the list is empty, so that resolveSource refuses any terminal.
    return external ? external->terminals : std::span<const char* const>();
}

void tAODACSource::resolveSource(const tExpertContext& context, uint32_t channelIndex, tStatus2& status)
{
    _isExternal = source.getValue(status) == values::sourceSelection::external;
    if (!_isExternal || status.isError()) return;
    if (!value.isSetByUser())
        report(status, statuses::externalSourceNeedsValue).attributeWithValue(source.getID(), source.currentValue);

    tCaseInsensitiveWString local;
    const tCaseInsensitiveWString resolved = resolveTerminal(context, local, status);
    // The local name alone isn't enough: EXTREF of another device has an allowed name too, but its
    // resolved name is empty.
    const bool isAllowed = !resolved.empty() && std::ranges::any_of(allowedTerminals(), [&](const char* allowed) {
        return widened(allowed, status) == local;
    });
    if (status.isError()) return;
    if (isAllowed) _code = codeOfTerminal(local, status);
    // The code is compared only for an allowed terminal, as otherwise it is still the one from
    // before.
    if (!isAllowed || isOutputOf(_code, channelIndex)) return refuseTerminal(context, channelIndex, status);
    // The attribute then shows the resolved name, so ao1 without a device becomes the full name on
    // this device.
    terminal.setValueIfChanged(resolved, status);
}

// Another output is named like a channel, anything else like a terminal.
tCaseInsensitiveWString tAODACSource::resolveTerminal(const tExpertContext& context, tCaseInsensitiveWString& local,
                                                      tStatus2& status) const
{
    const tCaseInsensitiveWString& given = terminal.userDesiredValue;
    tCaseInsensitiveWString resolved;
    if (const tTerminalPath path(given); path.isChannelOf(*context.product, status))
    {
        local.assign(path.name);
        // A bare channel name is taken to be on this device, and one that names this device is
        // kept as the user wrote it. For another device the result stays empty, which the caller
        // takes as a refusal.
        if (!path.device)
            resolved = path.onDevice(context.device, *context.terminals, status);
        else if (path.isOnDevice(context.device, *context.terminals, status))
            resolved = given;
    }
    else
    {
        tGUID owner;
        tNarrowString name;
        context.terminals->splitTerminalNameForDevice(given, context.device, owner, name, status);
        local = widened(name, status);
        if (owner == context.device) context.terminals->makeTerminalName(owner, name, resolved, status);
    }
    checkAllocation(local, status);
    checkAllocation(resolved, status);
    return resolved;
}

void tAODACSource::refuseTerminal(const tExpertContext& context, uint32_t channelIndex, tStatus2& status) const
{
    tVector<tCaseInsensitiveWString> names;
    for (const char* allowed : allowedTerminals())
    {
        const tCaseInsensitiveWString name = widened(allowed, status);
        // The error lists what the user could have chosen, so the channel's own output is left
        // out: channel 1 is offered ao0, if the module allows it, but not ao1.
        if (isOutputOf(codeOfTerminal(name, status), channelIndex)) continue;
        const tTerminalPath path(name);
        names.append(path.isChannelOf(*context.product, status)
                         ? path.onDevice(context.device, *context.terminals, status)
                         : fullTerminalName(context, context.device, name, status));
    }
    checkAllocation(names, status);
    report(status, statuses::valueOutOfRange)
        .discreteRangeError(terminal.getID(), terminal.userDesiredValue.view(), names);
}

double tAODACSource::resolveValue(tStatus2& status)
{
    // This check also guards the use of external below: if that is null, resolveSource has already
    // reported an error for the terminal.
    if (status.isError()) return 0;
    const tTolerantDouble wanted{value.userDesiredValue};
    if (_isExternal)
    {
        const auto [low, high] = external->limits;
        if (!(wanted >= low && wanted <= high))
            report(status, statuses::valueOutOfRange).continuousRangeError(value.getID(), wanted.value, low, high);
        return wanted.value;
    }
    for (const double offered : internalValues)
        if (wanted == offered)
        {
            // Replaces a value that is only within tolerance by the exact one, so one close to
            // 10.0 becomes 10.0. chooseCode later looks it up by this current value.
            value.setValueIfChanged(offered, status);
            return offered;
        }
    report(status, statuses::valueOutOfRange).discreteRangeError(value.getID(), wanted.value, internalValues);
    return 0;
}

void tAODACSource::chooseCode(tStatus2& status)
{
    // An external source already has its code from resolveSource, and it must not be overwritten.
    if (status.isError() || _isExternal) return;
    const auto row =
        std::ranges::find_if(_codes, [&](auto& it) { return tTolerantDouble{it.first} == value.currentValue; });
    // The value was one of those the module offers, so a missing row means that the table of codes
    // doesn't match them. The ground code then stands in.
    if (row == _codes.end()) report(status, statuses::internalFault);
    _code = row == _codes.end() ? groundCode : row->second;
}

}
