#include "kvkiwano/jsonWriter.h"

#include "kvkiwano/jsonValidator.h"

#include <charconv>
#include <cstring>

namespace nKVKIWANO_1_0
{
namespace
{

constexpr char endMark = 'J';
constexpr size_t firstBufferSize = 256;

// Hands a text in JSON's spelling to `put`, character by character.
template <class Put> void spellQuoted(std::string_view text, Put put)
{
    constexpr std::string_view special = "\b\t\n\f\r\"\\";
    constexpr char letters[] = "btnfr\"\\";
    constexpr char hex[] = "0123456789abcdef";
    put('"');
    for (const char c : text)
    {
        const auto byte = static_cast<uint8_t>(c);
        if (const size_t index = special.find(c); index != special.npos)
            for (const char part : {'\\', letters[index]}) put(part);
        else if (byte < 32 || byte == 127)
            for (const char part : {'\\', 'u', '0', '0', hex[byte / 16], hex[byte % 16]}) put(part);
        else
            put(c);
    }
    put('"');
}

// What an insertion adds to an object or array.
struct tItem
{
    // Null for an item of an array.
    const char* name;
    std::string_view value;
    bool isString = false;

    // An insertion calls this twice, to measure the item and to write it. So length and text can't disagree.
    template <class Put> void spell(Put put) const
    {
        if (name)
        {
            spellQuoted(name, put);
            put(':');
        }
        if (isString) return spellQuoted(value, put);
        for (const char c : value) put(c);
    }
};

bool isOpening(char c)
{
    return c == '{' || c == '[';
}

bool isClosing(char c)
{
    return c == '}' || c == ']';
}

// Looks from the bracket inwards: the next character that isn't blank is the other bracket when there is nothing
// between them.
bool isEmptyContainer(const char* bracket)
{
    const int inwards = isOpening(*bracket) ? 1 : -1;
    const char* next = bracket + inwards;
    while (isJsonBlank(*next)) next += inwards;
    return inwards > 0 ? isClosing(*next) : isOpening(*next);
}

// Moves the rest of the text, terminator included, to make room for an item. Answers false when the zeros behind the
// text are too few.
bool openGap(char* gap, size_t length)
{
    const size_t tail = std::strlen(gap) + 1;
    for (size_t i = 0; i < length; ++i)
        if (gap[tail + i] != 0) return false;
    std::memmove(gap + length, gap, tail);
    return true;
}

// The one insertion behind all jsonAdd functions.
char* insert(char* position, const tItem& item, tJsonGrower grower)
{
    if (!position || !(isOpening(*position) || isClosing(*position))) return nullptr;
    const bool goesFirst = isOpening(*position);
    const bool needsComma = !isEmptyContainer(position);
    size_t length = needsComma;
    item.spell([&](char) { ++length; });

    while (!openGap(position + goesFirst, length))
    {
        position = grower.grow ? grower.grow(position, grower.argument) : nullptr;
        if (!position) return nullptr;
    }

    char* next = position + goesFirst;
    if (needsComma && !goesFirst) *next++ = ',';
    item.spell([&](char c) { *next++ = c; });
    if (needsComma && goesFirst) *next++ = ',';
    return next;
}

char* insertNumber(char* position, const char* name, int64_t value, tJsonGrower grower)
{
    char digits[20];
    return insert(position, {name, {digits, std::to_chars(digits, std::end(digits), value).ptr}}, grower);
}

// A container that was put in first is followed by a comma; the answer is to be right behind its closing bracket.
char* insertContainer(char* position, const char* name, std::string_view brackets, tJsonGrower grower)
{
    char* behind = insert(position, {name, brackets}, grower);
    return behind && behind[-1] == ',' ? behind - 1 : behind;
}

}

char* jsonBufferInit(char* buffer, size_t size, const char* text)
{
    if (!buffer) return nullptr;
    const size_t length = strnlen(text ? text : buffer, size);
    if (length + 1 >= size) return nullptr;
    if (text) std::memmove(buffer, text, length);
    std::memset(buffer + length, 0, size - length - 1);
    buffer[size - 1] = endMark;
    return length == 0 ? nullptr : buffer + length - 1;
}

char* jsonAddString(char* position, const char* name, std::string_view value, tJsonGrower grower)
{
    return insert(position, {name, value, true}, grower);
}

char* jsonAddUnsigned(char* position, const char* name, uint32_t value, tJsonGrower grower)
{
    return insertNumber(position, name, value, grower);
}

char* jsonAddLine(char* position, int32_t line, tJsonGrower grower)
{
    return insertNumber(position, "line", line, grower);
}

char* jsonAddObject(char* position, const char* name, tJsonGrower grower)
{
    return insertContainer(position, name, "{}", grower);
}

char* jsonAddArray(char* position, const char* name, tJsonGrower grower)
{
    return insertContainer(position, name, "[]", grower);
}

void jsonAppendQuoted(tNarrowString& json, tNarrowView text)
{
    // This adds no characters, but marks the string when the text itself is marked as incomplete.
    json.append(text.substr(0, 0));
    spellQuoted(text.units(), [&](char c) { json.append(c); });
}

tJsonBuffer::tJsonBuffer()
{
    if (_bytes.resize(firstBufferSize)) jsonBufferInit(_bytes.data(), _bytes.size(), "{}");
}

char* tJsonBuffer::end()
{
    return _bytes.empty() ? nullptr : _bytes.data() + text().size() - 1;
}

char* tJsonBuffer::growJSONBuffer(char* position, void* buffer)
{
    tVector<char>& bytes = static_cast<tJsonBuffer*>(buffer)->_bytes;
    const ptrdiff_t offset = position - bytes.data();
    if (!bytes.resize(2 * bytes.size())) return nullptr;
    jsonBufferInit(bytes.data(), bytes.size(), nullptr);
    return bytes.data() + offset;
}

}
