/*
 * Turns values, products and statuses into the text that the commands print. tToText has an
 * overload for each type that a value or an item of a status description can hold, and lists come
 * back to it for their items. textOf and explain both visit with it, so a value looks the same in
 * an answer and in an error. Numbers are given names where one is known and are printed bare
 * otherwise.
 */
#include "texts.h"

#include "enumerations.h"
#include "kvdiagu/tStatus2Description.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numberNames.h"
#include "sim/tSimulation.h"

#include <charconv>
#include <cmath>
#include <cstdio>

using namespace nKVDIAG100;

namespace
{

// Answers a name with its number, such as "sampleClockRate (4932)".
std::string named(std::string_view name, int64_t number)
{
    return name.empty() ? std::to_string(number) : std::string(name) + " (" + std::to_string(number) + ")";
}

template <class T, class ToText> std::string joined(const tVector<T>& list, ToText toText)
{
    std::string text;
    // Knows the first item by its address, so the loop has to run over references and not copies.
    for (const T& item : list) text += (&item == list.begin() ? "" : ", ") + toText(item);
    return text;
}

// Answers any value as text, whatever its type.
struct tToText
{
    // Takes bool as well, which gives 0 or 1.
    std::string operator()(std::integral auto number) const { return std::to_string(number); }
    std::string operator()(double number) const { return inFull(number); }
    std::string operator()(const tCaseInsensitiveWString& text) const { return narrowed(text); }
    std::string operator()(const tSSTimeAbsolute& time) const
    {
        // The fraction counts in units of 2^-64 seconds, so 2^63 of them make 0.5. A double can't
        // hold all digits of both parts, so the finest ones are lost.
        return inFull(static_cast<double>(time.seconds) + std::ldexp(static_cast<double>(time.fraction), -64));
    }
    template <class T> std::string operator()(const tVector<T>& list) const { return joined(list, *this); }

    // The items that can explain a status:
    std::string operator()(const tNewline&) const { return {}; }
    // Headers and newlines only lay out a description. explain passes over them, but std::visit
    // needs an overload for every type.
    std::string operator()(const tHeader&) const { return {}; }
    std::string operator()(const tPropertyIDReportable& item) const
    {
        return named(nameOf("attributes", item.id), item.id);
    }
    // The item's id tells which enumeration the values belong to.
    std::string operator()(const tEnumPropertyReportable& item) const
    {
        return joined(item.values, [&](int32_t value) { return named(enumerationName(item.id, value), value); });
    }
    template <class T> std::string operator()(const tIntrinsicTypeReportable<T>& item) const
    {
        return (*this)(item.values);
    }
    std::string operator()(const tGUIDReportable& item) const
    {
        // There may be no simulation in use, or none of its devices may have this GUID. The GUID
        // itself is the text then.
        nSimulation::tSimulation* simulation = nSimulation::tSimulation::inUse();
        const nSimulation::tDevice* device = simulation ? simulation->findDevice(item.guid) : nullptr;
        return device ? device->name : item.guid.toString().data();
    }
};

// Makes a label of the name of a report item: "requestedValue" gives "requested value".
std::string labelOf(uint32_t kind, const tReportable& item)
{
    if (kind == reportItem::deviceGUID) return "device";
    if (kind == reportItem::channelName) return "channel";
    if (kind == reportItem::firstAttributeValue) return "attribute value";
    // An attribute that is proposed as a replacement keeps its own label, so that it isn't
    // mistaken for the one at fault.
    if (std::holds_alternative<tPropertyIDReportable>(item) && kind != reportItem::attributeToUseInstead)
        return "attribute";
    std::string label;
    // Each capital becomes a space and its small letter.
    for (const char letter : nameOf("reportItem", kind))
        label += std::isupper(letter) ? std::string{' ', static_cast<char>(std::tolower(letter))} : std::string{letter};
    return label.empty() ? "item " + std::to_string(kind) : label;
}

// Answers a row with the place of an error. That is nothing if its explanation has the device anyway, the device of a
// channel that it names, or else what was worked on.
std::string rowOfPlace(const tStatus2Description* description, const std::string& rowOfSubject)
{
    if (!description) return rowOfSubject;
    // explain prints the items of the description right after this row, and the device is among
    // them.
    if (description->findMatchingUsageType(reportItem::deviceGUID)) return {};
    const auto index = description->findMatchingUsageType(reportItem::channelName);
    if (!index) return rowOfSubject;
    // A channel "mod1/ai0" gives the device "mod1". A name without a slash gives no row at all,
    // not the subject, which might be another device.
    const std::string channel = std::visit(tToText(), description->entries()[*index].item);
    const size_t slash = channel.find('/');
    return slash == channel.npos ? "" : row("device", channel.substr(0, slash));
}

}

// Gives the fewest digits that read back as the same number, such as "0.1".
std::string inFull(double number)
{
    // The limits keep fixed notation short enough for the buffer, where 1e300 would need 301
    // digits. Infinity and NaN fail the comparisons and go the other way.
    const bool isHandy = number == 0 || (std::abs(number) >= 1e-5 && std::abs(number) < 1e16);
    char text[64];
    return {text, std::to_chars(text, std::end(text), number,
                                isHandy ? std::chars_format::fixed : std::chars_format::scientific)
                      .ptr};
}

// Counts significant digits, not decimals: 46.296 with 3 digits gives "46.3", and 1234567 gives
// "1.23e+06".
std::string rounded(double number, int digits)
{
    char text[32];
    std::snprintf(text, sizeof text, "%.*g", digits, number);
    return text;
}

// Cuts each unit to a byte, so only characters below 256 survive. widened reverses it for those.
std::string narrowed(tWideView text)
{
    return {text.begin(), text.end()};
}

std::u16string widened(std::string_view text)
{
    std::u16string wide;
    // Without the cast, a byte such as 0xB0 would become 0xFFB0 where char is signed.
    for (const char unit : text) wide += static_cast<uint8_t>(unit);
    return wide;
}

std::string textOf(const tBenchProduct& sold)
{
    const auto& [product, variant] = sold;
    char id[16];
    // A variant has a name and an ID of its own, which go before those of the product. Even eight
    // hex digits fit the buffer.
    std::snprintf(id, sizeof id, " (0x%04X)", variant ? *variant->productID : product->productID);
    return (variant ? variant->productName : product->productName).c_str() + std::string(id);
}

std::string textOf(const nKVVLU100::iValue& value)
{
    return std::visit(tToText(), value.content());
}

std::string row(std::string label, const std::string& text, size_t labelWidth)
{
    // Pads a short label but never cuts a long one, which then just pushes its text to the right.
    label.resize(std::max(label.size(), labelWidth), ' ');
    return "  " + label + " " + text + "\n";
}

// Puts the code and its name first, then the place, the items of the description, advice, and the
// source. The subject is used only when the description tells no place.
std::string explain(const tStatus2& status, const std::string& rowOfSubject)
{
    std::string text = (status.isError() ? "error " : "warning ") + std::to_string(status.code());
    if (const std::string_view name = nameOf("statuses", status.code()); !name.empty())
        text += " (" + std::string(name) + ")";
    text += "\n";
    const tStatus2Description* description = status.description();
    text += rowOfPlace(description, rowOfSubject);
    if (description)
        for (const auto& [kind, item] : description->entries())
            if (!std::holds_alternative<tNewline>(item) && !std::holds_alternative<tHeader>(item))
                text += row(labelOf(kind, item), std::visit(tToText(), item));
    if (status.code() == statuses::sampleClockRateMissing) text += row("advice", "give --rate and --samples");
    if (description && description->findMatchingUsageType(reportItem::timeout))
        text += row("advice", "KVMRX_DEBUG_OUTPUT=1 in the environment tells what the devices wait for");
    // A status without a line has no source to tell.
    if (status.line() == 0) return text;
    const std::string path = status.path();
    text +=
        row("reported by", std::string(status.component()) + ", " + path + " line " + std::to_string(status.line()));
    // The driver's users know some errors by a place of its own numbering, which outlives every change of the code.
    if (path.find('\\') != path.npos) text += row("", "a fixed number for this error, not a line of a file here");
    return text;
}
