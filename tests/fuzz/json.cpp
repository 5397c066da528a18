// Any bytes, as a text for the validator and as a name and a value for the writer.
#include "kvkiwano/jsonValidator.h"
#include "kvkiwano/jsonWriter.h"

#include <cstdlib>
#include <cstring>
#include <span>
#include <string>
#include <vector>

using namespace nKVKIWANO_1_0;

namespace
{

void writeAnyText(const std::string& text)
{
    tJsonBuffer json;
    char* behindList = jsonAddArray(json.end(), text.c_str(), json.grower());
    jsonAddString(behindList - 1, nullptr, text, json.grower());
    if (validateJson(json.text().data()) != json.end()) std::abort();
}

// What the validator accepts is still valid with an item added at either end.
void extend(const std::string& valid)
{
    std::vector<char> buffer(valid.size() + 16);
    const char* name = valid.front() == '{' ? "n" : nullptr;
    if (!jsonAddUnsigned(jsonBufferInit(buffer.data(), buffer.size(), valid.c_str()), name, 1)) std::abort();
    if (!jsonAddObject(buffer.data(), name)) std::abort();
    if (validateJson(buffer.data()) != buffer.data() + std::strlen(buffer.data()) - 1) std::abort();
}

}

void fuzzJson(std::span<const uint8_t> bytes)
{
    const std::string text(bytes.begin(), bytes.end());
    writeAnyText(text);
    if (const char* end = validateJson(text.c_str())) extend({text.c_str(), end + 1});
}
