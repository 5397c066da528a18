#include "os/codePages.h"

#include "numbers/others.h"

#include <algorithm>
#include <bit>
#include <optional>

namespace
{

constexpr char32_t firstHighSurrogate = 0xD800;
constexpr char32_t firstLowSurrogate = 0xDC00;
constexpr char32_t lastSurrogate = 0xDFFF;
constexpr char32_t firstPaired = 0x10000;
constexpr char32_t lastCharacter = 0x10FFFF;

bool isSurrogate(char32_t character)
{
    return character >= firstHighSurrogate && character <= lastSurrogate;
}

size_t utf8Length(char32_t character)
{
    return character < 0x80 ? 1 : character < 0x800 ? 2 : character < firstPaired ? 3 : 4;
}

// Takes the first character off a text that isn't empty. Nothing for bytes that aren't UTF-8.
std::optional<char32_t> takeCharacter(std::string_view& text)
{
    const auto lead = static_cast<uint8_t>(text[0]);
    const auto leadingOnes = static_cast<size_t>(std::countl_one(lead));
    const size_t length = std::max<size_t>(leadingOnes, 1);
    if (leadingOnes == 1 || length > 4 || length > text.size()) return {};

    char32_t character = lead & (0x7Fu >> leadingOnes);
    for (const char unit : text.substr(1, length - 1))
    {
        if ((unit & 0xC0) != 0x80) return {};
        character = character << 6 | (unit & 0x3F);
    }
    // A longer spelling than needed would slip a '/' past whoever checked the bytes.
    if (utf8Length(character) != length || isSurrogate(character) || character > lastCharacter) return {};
    text.remove_prefix(length);
    return character;
}

// Takes the first character off a text that isn't empty. Nothing for half of a pair.
std::optional<char32_t> takeCharacter(std::u16string_view& text)
{
    const char32_t first = text[0];
    text.remove_prefix(1);
    if (!isSurrogate(first)) return first;
    if (first >= firstLowSurrogate || text.empty()) return {};
    const char32_t second = text[0];
    if (second < firstLowSurrogate || second > lastSurrogate) return {};
    text.remove_prefix(1);
    return firstPaired + ((first - firstHighSurrogate) << 10) + (second - firstLowSurrogate);
}

// Writes a character as UTF-8, and answers the number of bytes.
size_t encode(char32_t character, char (&units)[4])
{
    const size_t length = utf8Length(character);
    for (size_t i = length - 1; i > 0; --i, character >>= 6) units[i] = static_cast<char>(0x80 | (character & 0x3F));
    constexpr uint8_t leads[] = {0x00, 0xC0, 0xE0, 0xF0};
    units[0] = static_cast<char>(leads[length - 1] | character);
    return length;
}

// Writes a character as one unit or a pair, and answers the number of units.
size_t encode(char32_t character, char16_t (&units)[4])
{
    units[0] = static_cast<char16_t>(character);
    if (character < firstPaired) return 1;
    units[0] = static_cast<char16_t>(firstHighSurrogate + ((character - firstPaired) >> 10));
    units[1] = static_cast<char16_t>(firstLowSurrogate + (character & 0x3FF));
    return 2;
}

template <class Source, class Unit> tConversion convert(uint32_t page, Source source, std::span<Unit> destination)
{
    using enum tConversion::tOutcome;
    if (page != codePage::system && page != codePage::utf8) return {cannotConvert, 0};
    size_t length = 0;
    while (!source.empty())
    {
        const std::optional<char32_t> character = takeCharacter(source);
        if (!character) return {cannotConvert, length};
        Unit units[4];
        const size_t count = encode(*character, units);
        if (destination.data())
        {
            if (count > destination.size() - length) return {bufferTooSmall, length};
            std::copy_n(units, count, destination.data() + length);
        }
        length += count;
    }
    return {done, length};
}

}

tConversion convertText(uint32_t page, std::string_view source, std::span<char16_t> destination)
{
    return convert(page, source, destination);
}

tConversion convertText(uint32_t page, std::u16string_view source, std::span<char> destination)
{
    return convert(page, source, destination);
}
