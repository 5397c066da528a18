#include "os/registry.h"

#include "numbers/others.h"
#include "os/codePages.h"
#include "os/names.h"
#include "sim/tInstallation.h"
#include "sim/tSimulation.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdio>
#include <cstdlib>

namespace
{

using tKind = tRegistryValue::tKind;

// Reads a file line by line, however long a line is.
class tLineReader
{
public:
    explicit tLineReader(std::FILE* file) : _file(file) {}
    tLineReader(const tLineReader&) = delete;
    tLineReader& operator=(const tLineReader&) = delete;
    ~tLineReader()
    {
        std::free(_line);
        std::fclose(_file);
    }

    // The line lasts until the next one is read.
    bool read(std::string_view& line)
    {
        const ssize_t length = getline(&_line, &_capacity, _file);
        if (length >= 0) line = {_line, static_cast<size_t>(length)};
        return length >= 0;
    }
    bool reachedEnd() const { return std::feof(_file) != 0; }

private:
    std::FILE* _file;
    char* _line = nullptr;
    size_t _capacity = 0;
};

std::string_view trimmed(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Takes a prefix off a text, whatever its case. False when the text begins otherwise.
bool takePrefix(std::string_view& text, std::string_view prefix)
{
    if (!isSameName(text.substr(0, prefix.size()), prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

bool isSameKey(std::string_view a, std::string_view b)
{
    const auto takeSoftware = [](std::string_view& key) {
        return takePrefix(key, "Software\\Wow6432Node\\") || takePrefix(key, "Software\\");
    };
    return takeSoftware(a) == takeSoftware(b) && isSameName(a, b);
}

tRegistryValue parseText(std::string_view bytes)
{
    const tConversion measured = convertText(codePage::utf8, bytes, {});
    if (measured.outcome != tConversion::tOutcome::done) return {tKind::unreadable};
    tRegistryValue value{tKind::text};
    if (value.text.resize(measured.length)) convertText(codePage::utf8, bytes, {value.text.data(), measured.length});
    return value;
}

// A text stands in quotation marks. Anything else has to be a number.
tRegistryValue parseValue(std::string_view text)
{
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"')
        return parseText(text.substr(1, text.size() - 2));
    const int base = takePrefix(text, "0x") ? 16 : 10;
    uint32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    if (error != std::errc() || end != text.data() + text.size()) return {tKind::unreadable};
    return {tKind::number, number};
}

tRegistryValue queryFile(std::string_view key, std::string_view name)
{
    const char* path = std::getenv(registryVariable);
    if (!path) return {};
    std::FILE* file = std::fopen(path, "re");
    if (!file) return {errno == ENOENT ? tKind::absent : tKind::unreadable};

    tLineReader reader(file);
    tRegistryValue value;
    bool inKey = false;
    for (std::string_view line; reader.read(line);)
    {
        // Some editors put a byte order mark first.
        takePrefix(line, "\xEF\xBB\xBF");
        line = trimmed(line);
        const size_t equals = line.find('=');
        // A heading that is malformed still ends the key before it.
        if (line.starts_with('['))
            inKey = line.ends_with(']') && isSameKey(trimmed(line.substr(1, line.size() - 2)), key);
        else if (inKey && !line.starts_with('#') && equals != line.npos &&
                 isSameName(trimmed(line.substr(0, equals)), name))
            value = parseValue(trimmed(line.substr(equals + 1)));
    }
    if (!reader.reachedEnd()) return {tKind::unreadable};
    return value;
}

// The entries of the simulated installer hold as long as the file has none of that name.
tRegistryValue queryInstallation(std::string_view key, std::string_view name)
{
    using namespace nSimulation;
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation || !isSameKey(key, tInstallation::key)) return {};
    const auto guard = simulation->lock();
    for (const auto& [itsName, text] : simulation->states.get<tInstallation>().texts)
        if (isSameName(itsName, name)) return parseText(text);
    return {};
}

}

tRegistryValue queryRegistry(std::string_view key, std::string_view name)
{
    tRegistryValue value = queryFile(key, name);
    if (value.kind == tKind::absent) return queryInstallation(key, name);
    return value;
}
