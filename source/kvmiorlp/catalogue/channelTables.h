// Writes out channel records at compile time, from runs such as "ai0-ai7" and from lists of digital ports. Products
// with the same channels get the same table.
#pragma once

#include "kvmiorlp/chassisCaps.h"
#include "kvmiorlp/tChannelCaps.h"
#include "numbers/others.h"

#include <algorithm>

namespace nKVMRX100::catalogue
{

using tChannelName = tShortText<char16_t, 31>;

// The first number in a text, if there is one.
template <typename tChar> constexpr std::optional<uint32_t> numberIn(std::basic_string_view<tChar> text)
{
    const auto isDigit = [](tChar character) { return character >= '0' && character <= '9'; };
    auto digit = std::ranges::find_if(text, isDigit);
    if (digit == text.end()) return std::nullopt;
    uint32_t number = 0;
    for (; digit != text.end() && isDigit(*digit); ++digit) number = number * 10 + static_cast<uint32_t>(*digit - '0');
    return number;
}

// One channel, or several that differ only in their number, such as u"neutral" and u"ai0-ai7".
struct tRun
{
    tChannelName names;
    const tChannelCaps* type;
};

constexpr tRun run(const char16_t* names, const tChannelCaps& type)
{
    return {names, &type};
}

// A channel's record with its name beside it, since the record itself can only point to a name.
struct tChannelDraft
{
    tChannelName name{};
    tChannelCaps caps{};
    // The channel of a module, which is carried by one of the chassis.
    bool hasParent = false;
};

template <size_t capacity> using tChannelDrafts = tShortList<tChannelDraft, capacity>;

// A module's channel is carried by the chassis channel of the same name with an underscore in front. So each name is
// stored once, with the underscore.
template <const auto& drafts>
constexpr auto channelNames = [] {
    constexpr size_t length = [] {
        size_t sum = 0;
        for (const tChannelDraft& draft : drafts) sum += draft.name.view().size() + 2;
        return sum;
    }();
    std::array<char16_t, length> text{};
    auto next = text.begin();
    for (const tChannelDraft& draft : drafts)
    {
        *next++ = u'_';
        next = std::ranges::copy(draft.name.view(), next).out + 1;
    }
    return text;
}();

// The names of a chassis's inputs, from "_ai0" on.
inline constexpr auto chassisInputNames = [] {
    std::array<tShortText<char16_t, 5>, 64> names{};
    for (uint32_t i = 0; i < names.size(); ++i) names[i] = tShortText<char16_t, 5>(u"_ai") + i;
    return names;
}();

// A chassis has only numbered inputs, and orders the samples of a simultaneous module by them. So those that carry a
// module's other inputs have to keep the module's order: the internal ones come behind the 32 that a module can have.
constexpr const char16_t* carrierOfInput(int32_t index)
{
    constexpr int32_t mostInputs = 32;
    return chassisInputNames[static_cast<size_t>(index < mostInputs ? index
                                                                    : index - firstColdJunctionIndex + mostInputs)]
        .c_str();
}

// Makes the final records. Each channel's own name begins behind the underscore, and the name of its parent with it.
template <const auto& drafts>
constexpr auto channelTable = [] {
    std::array<tChannelCaps, drafts.size()> records{};
    const char16_t* text = channelNames<drafts>.data();
    for (size_t i = 0; i < records.size(); ++i)
    {
        const std::u16string_view name = drafts[i].name.view();
        records[i] = drafts[i].caps;
        records[i].name = text + 1;
        if (drafts[i].hasParent) records[i].parentName = name.starts_with(u'_') ? text + 1 : text;
        if (drafts[i].hasParent && records[i].kind == channelCapsKind::analogInput && !name.starts_with(u"ai"))
            records[i].parentName = carrierOfInput(records[i].index);
        text += name.size() + 2;
    }
    return records;
}();

// Tells the number of a channel from its name and its place in the list.
using tIndexRule = uint32_t (*)(std::u16string_view name, uint32_t position);

constexpr uint32_t byPosition(std::u16string_view, uint32_t position)
{
    return position;
}

// Writes the runs out, channel by channel.
template <bool hasParent, tIndexRule indexOf, tRun... runs>
constexpr auto runDrafts = [] {
    tChannelDrafts<64> drafts;
    const auto add = [&](tChannelName name, tChannelCaps caps) {
        caps.index = static_cast<int32_t>(indexOf(name.view(), drafts.count));
        drafts.append({name, caps, hasParent});
    };
    for (const tRun& run : {runs...})
    {
        const std::u16string_view names = run.names.view();
        const size_t dash = names.find(u'-');
        if (dash == names.npos)
        {
            add(run.names, *run.type);
            continue;
        }
        const tChannelName stem = names.substr(0, names.find_first_of(u"0123456789"));
        for (uint32_t number = *numberIn(names); number <= *numberIn(names.substr(dash)); ++number)
            add(stem + number, *run.type);
    }
    return drafts;
}();

// The channels of a chassis. Their numbers follow their order.
template <tRun... runs> constexpr tChannelList chassisChannels = channelTable<runDrafts<false, byPosition, runs...>>;
// The channels of a module. Their numbers follow their order, and each is carried by a channel of the chassis.
template <tRun... runs> constexpr tChannelList moduleChannels = channelTable<runDrafts<true, byPosition, runs...>>;

// The type of an output, a counter or a digital channel. Those of the inputs are in inputTypes.h.
constexpr tChannelCaps channelType(uint32_t kind, const char* deviceExpert, const tUsageTypeList& usageTypes,
                                   const tTerminalConfigList& terminalConfigs = terminalConfigLists::none)
{
    return {.kind = kind,
            .terminalConfigList = &terminalConfigs,
            .usageTypeList = &usageTypes,
            .deviceExpert = deviceExpert};
}

// Digital channels

// Gathers the channels of digital ports: one for each whole port, and one for each of its lines.
template <size_t capacity> struct tPortDrafts : tChannelDrafts<capacity>
{
    uint8_t portCount = 0;

    constexpr void addPort(tChannelName name, tPort port, const char* deviceExpert)
    {
        // There is a list for each tPortDirection, in their order.
        const tUsageTypeList* usageTypes[] = {&usageTypeLists::digitalInput, &usageTypeLists::digitalOutput,
                                              &usageTypeLists::digitalInputOrOutput,
                                              &usageTypeLists::digitalInputOrOutput};
        tChannelCaps caps =
            channelType(channelCapsKind::digital, deviceExpert, *usageTypes[static_cast<size_t>(port.direction)]);
        caps.index = caps.port = portCount++;
        caps.isPort = true;
        this->append({name, caps});
        caps.isPort = false;
        for (; caps.line < port.lines; ++caps.line) this->append({name + u"/line" + caps.line, caps});
    }
};

constexpr tChannelName slotPortName(uint32_t slot, uint32_t port)
{
    return tChannelName(u"_slot") + (slot + 1) + u"/port" + port;
}

template <tPortList ports>
constexpr auto modulePortDrafts = [] {
    tPortDrafts<64> drafts;
    for (uint32_t i = 0; i < ports.size(); ++i)
        drafts.addPort(tChannelName(u"port") + i, ports[i], "nKVMEX100::tKMODCartridgeDIODeviceExpert");
    return drafts;
}();

// The chassis's own ports, then the parallel port of every slot position, then the serial one.
template <tChassisDIOCaps dio, uint32_t slotPositions>
constexpr auto chassisPortDrafts = [] {
    const char* expert = "nKVMEX100::tVardoChassisCDIODeviceExpert";
    tPortDrafts<(dio.ports.size() + dio.slotPorts.size() * slotPositions) * 33> drafts;
    for (uint32_t i = 0; i < dio.ports.size(); ++i) drafts.addPort(tChannelName(u"_port") + i, dio.ports[i], expert);
    for (uint32_t i = 0; i < dio.slotPorts.size(); ++i)
        for (uint32_t slot = 0; slot < slotPositions; ++slot)
            drafts.addPort(slotPortName(slot, i), dio.slotPorts[i], expert);
    return drafts;
}();

}
