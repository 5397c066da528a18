#include "kvkiwano/format.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace nKVKIWANO_1_0
{
namespace
{

int32_t print(std::span<char> buffer, const char* format, va_list arguments)
{
    const int length = std::vsnprintf(buffer.data(), buffer.size(), format, arguments);
    return length >= 0 && static_cast<size_t>(length) < buffer.size() ? length : -1;
}

}

int32_t formatNarrow(std::span<char> buffer, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int32_t length = print(buffer, format, arguments);
    va_end(arguments);
    return length;
}

int32_t formatWide(std::span<char16_t> buffer, const char* format, ...)
{
    if (buffer.empty()) return -1;
    char* narrow = reinterpret_cast<char*>(buffer.data());
    va_list arguments;
    va_start(arguments, format);
    const int32_t length = print({narrow, buffer.size()}, format, arguments);
    va_end(arguments);
    // The narrow text lies in the front half of the buffer. Widened from its end, no character is overwritten unread.
    for (size_t i = std::strlen(narrow) + 1; i-- > 0;) buffer[i] = static_cast<unsigned char>(narrow[i]);
    return length;
}

}
