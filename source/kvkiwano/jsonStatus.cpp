#include "kvkiwano/jsonStatus.h"

#include "kvdiagu/tStatus2.h"
#include "kvkiwano/jsonValidator.h"

#include <bit>
#include <cstring>

namespace nKVKIWANO_1_0
{
namespace
{

// The text "{}", its terminator and the end mark.
constexpr uint32_t emptyObjectCapacity = 4;
constexpr uint32_t firstCapacity = 512;
constexpr uint32_t largestRequest = INT32_MAX;

// Asks the record's owner for a larger buffer, if the present one is too small.
bool requestCapacity(tJsonStatus& record, uint64_t capacity)
{
    if (capacity <= record.capacity) return true;
    return capacity <= largestRequest && record.grow && record.grow(&record, static_cast<uint32_t>(capacity));
}

// Makes the text an empty object. Answers its closing brace, or null and leaves the text alone.
char* resetText(tJsonStatus& record)
{
    return requestCapacity(record, emptyObjectCapacity) ? jsonBufferInit(record.text, record.capacity, "{}") : nullptr;
}

// What an insertion calls when the text is full.
char* growText(char* position, void* argument)
{
    auto& record = *static_cast<tJsonStatus*>(argument);
    const ptrdiff_t offset = position - record.text;
    const uint32_t before = record.capacity;
    // Doubles all but the terminator and the end mark.
    const bool grew = requestCapacity(record, 2 * uint64_t{before} - 2) && record.capacity > before;
    // The callback is the record owner's, so its work is checked before the insertion writes into the new buffer.
    const bool isWhole = grew && jsonStatusText(record).size() < record.capacity && validateJson(record.text);
    return isWhole ? record.text + offset : nullptr;
}

}

std::string_view jsonStatusText(const tJsonStatus& record)
{
    return record.text ? std::string_view(record.text, strnlen(record.text, record.capacity)) : std::string_view();
}

bool jsonStatusGrow(tJsonStatus* record, uint32_t capacity)
{
    if (capacity != 0 && capacity <= record->capacity) return true;
    if (capacity > largestRequest) return false;

    char* text = nullptr;
    if (capacity != 0)
    {
        capacity = std::max(firstCapacity, std::bit_ceil(capacity));
        int32_t code = 0;
        text = static_cast<char*>(_memNewUsingCRT(capacity, 0, code));
        if (!text) return false;
        const std::string_view old = record->text ? jsonStatusText(*record) : "{}";
        // Even an old text without a terminator leaves room for one, and for the end mark.
        *std::ranges::copy(old.substr(0, capacity - 2), text).out = 0;
        jsonBufferInit(text, capacity, nullptr);
    }
    _memDelete(std::exchange(record->text, text));
    record->capacity = capacity;
    return true;
}

bool jsonStatusSetCode(tJsonStatus& record, int32_t code, const tSourceLocation& location)
{
    if (!statusReplaces(record.code, code)) return false;
    record.code = code;
    const tJsonGrower grower = jsonStatusGrower(record);
    char* position = jsonAddString(resetText(record), "file", location.path, grower);
    position = jsonAddLine(position, static_cast<int32_t>(location.line), grower);
    if (location.component) jsonAddString(position, "component", location.component, grower);
    return true;
}

void jsonStatusClear(tJsonStatus& record)
{
    record.code = 0;
    resetText(record);
}

tJsonGrower jsonStatusGrower(tJsonStatus& record)
{
    return {growText, &record};
}

}
