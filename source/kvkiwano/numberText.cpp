#include "kvkiwano/numberText.h"

#include "kvkiwano/format.h"

#include <algorithm>
#include <cinttypes>

namespace nKVKIWANO_1_0
{
namespace
{

char* endOf(std::span<char> buffer, int32_t length)
{
    return length < 0 ? nullptr : buffer.data() + length;
}

std::string_view withoutLeadingBlanks(std::string_view text)
{
    return text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

// Letters are digits above 9, for bases up to 36.
std::optional<uint32_t> digitValue(char character)
{
    if (character >= '0' && character <= '9') return character - '0';
    if (character >= 'a' && character <= 'z') return character - 'a' + 10;
    if (character >= 'A' && character <= 'Z') return character - 'A' + 10;
    return {};
}

uint32_t takeNumber(std::string_view& text, uint32_t base)
{
    uint32_t number = 0;
    for (; !text.empty(); text.remove_prefix(1))
    {
        const std::optional<uint32_t> digit = digitValue(text[0]);
        if (!digit || *digit >= base) break;
        number = number * base + *digit;
    }
    return number;
}

}

char* unsignedToDecimal(std::span<char> buffer, uint64_t value)
{
    return endOf(buffer, formatNarrow(buffer, "%" PRIu64, value));
}

char* unsignedToHex8(std::span<char> buffer, uint32_t value)
{
    return endOf(buffer, formatNarrow(buffer, "%08" PRIX32, value));
}

uint32_t parseUnsigned(std::string_view text)
{
    text = withoutLeadingBlanks(text);
    if (text.starts_with("0x"))
    {
        text.remove_prefix(2);
        return takeNumber(text, 16);
    }
    const uint32_t decimal = takeNumber(text, 10);
    if (!text.starts_with('#')) return decimal;
    text.remove_prefix(1);
    return takeNumber(text, decimal);
}

int32_t parseInteger(std::string_view text)
{
    text = withoutLeadingBlanks(text);
    return static_cast<int32_t>(text.starts_with('-') ? 0u - parseUnsigned(text.substr(1)) : parseUnsigned(text));
}

std::optional<uint32_t> parseDigits(tWideView text)
{
    if (text.allocationFailed()) return std::nullopt;
    if (text.empty()) return {};
    uint64_t number = 0;
    for (const char16_t unit : text)
    {
        if (unit < u'0' || unit > u'9') return {};
        number = number * 10 + (unit - u'0');
        if (number > UINT32_MAX) return {};
    }
    return static_cast<uint32_t>(number);
}

}
