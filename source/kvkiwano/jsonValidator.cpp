#include "kvkiwano/jsonValidator.h"

#include "os/tBasicString.h"

#include <cstdint>
#include <cstring>

namespace nKVKIWANO_1_0
{
namespace
{

constexpr std::string_view digits = "0123456789";

// Steps over the parts of a JSON text. Nothing that it skips is the terminator, so it never leaves the text.
class tScanner
{
public:
    explicit tScanner(const char* text) : _next(text) {}

    const char* position() const { return _next; }

    bool skip(char wanted) { return skipOneOf({&wanted, 1}); }

    void skipBlanks()
    {
        while (isJsonBlank(*_next)) ++_next;
    }

    // Skips a member's name and colon, with the blanks around them.
    bool skipMemberName()
    {
        if (!skipString()) return false;
        skipBlanks();
        if (!skip(':')) return false;
        skipBlanks();
        return true;
    }

    // Skips any value that isn't an object or array.
    bool skipScalar()
    {
        if (*_next == '"') return skipString();
        if (skip('-') || skipOneOf(digits)) return skipRestOfNumber();
        return skipWord("true") || skipWord("false") || skipWord("null");
    }

private:
    bool skipOneOf(std::string_view wanted)
    {
        if (wanted.find(*_next) == wanted.npos) return false;
        ++_next;
        return true;
    }

    bool skipWord(std::string_view word)
    {
        if (std::strncmp(_next, word.data(), word.size()) != 0) return false;
        _next += word.size();
        return true;
    }

    void skipDigits()
    {
        while (skipOneOf(digits))
        {}
    }

    bool skipRestOfNumber()
    {
        skipDigits();
        if (skip('.')) skipDigits();
        if (!skipOneOf("eE")) return true;
        if (!skipOneOf("+-") && !skipOneOf(digits)) return false;
        skipDigits();
        return true;
    }

    bool skipString()
    {
        if (!skip('"')) return false;
        while (!skip('"'))
        {
            if (static_cast<uint8_t>(*_next) < 32) return false;
            if (*_next++ == '\\' && !skipEscaped()) return false;
        }
        return true;
    }

    bool skipEscaped()
    {
        if (!skip('u')) return skipOneOf("\"/\\bfnrt");
        for (int i = 0; i < 4; ++i)
            if (!skipOneOf("0123456789abcdefABCDEF")) return false;
        return true;
    }

    const char* _next;
};

}

const char* validateJson(const char* text)
{
    if (!text || (*text != '{' && *text != '[')) return nullptr;
    tScanner scanner(text);
    // The closing brackets that are still to come, the innermost last. This is a list in place of recursion, because
    // the text may nest without bound and would then exhaust the stack.
    tNarrowString owed;
    for (;;)
    {
        // Each round takes one value, or only the opening bracket of an object or array.
        const char closing = scanner.skip('{') ? '}' : scanner.skip('[') ? ']' : '\0';
        if (closing ? !owed.append(closing) : !scanner.skipScalar()) return nullptr;

        // Then it takes the closing brackets that follow. After the last one the text is complete.
        bool needsComma = !closing;
        for (scanner.skipBlanks(); scanner.skip(owed.units().back()); scanner.skipBlanks())
        {
            owed.resize(owed.size() - 1);
            if (owed.empty()) return scanner.position() - 1;
            needsComma = true;
        }

        if (needsComma && !scanner.skip(',')) return nullptr;
        scanner.skipBlanks();
        if (owed.units().back() == '}' && !scanner.skipMemberName()) return nullptr;
    }
}

}
