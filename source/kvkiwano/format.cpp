#include "kvkiwano/format.h"

#include "kvkiwano/numberText.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <optional>

namespace nKVKIWANO_1_0
{
namespace
{

// What follows a '%'.
struct tDirective
{
    std::u16string_view flags;
    int32_t width = 0;
    int32_t precision = -1; // none
    char16_t conversion = 0;
};

// Keeps the buffer terminated. What doesn't fit is cut off, and the answer is then false.
class tWideOutput
{
public:
    explicit tWideOutput(std::span<char16_t> buffer) : _buffer(buffer) { _buffer[0] = 0; }

    size_t length() const { return _length; }

    bool put(char16_t unit, size_t count = 1)
    {
        const size_t fitting = std::min(count, _buffer.size() - 1 - _length);
        *std::fill_n(&_buffer[_length], fitting, unit) = 0;
        _length += fitting;
        return fitting == count;
    }

    template <class Unit> bool put(std::basic_string_view<Unit> text)
    {
        return std::ranges::all_of(text, [this](Unit unit) { return put(static_cast<char16_t>(unit)); });
    }

private:
    std::span<char16_t> _buffer;
    size_t _length = 0;
};

bool isOneOf(char16_t unit, std::u16string_view units)
{
    return units.find(unit) != units.npos;
}

std::u16string_view takeAnyOf(std::u16string_view& text, std::u16string_view units)
{
    const std::u16string_view taken = text.substr(0, text.find_first_not_of(units));
    text.remove_prefix(taken.size());
    return taken;
}

int32_t takeCount(std::u16string_view& format)
{
    const std::u16string_view digits = takeAnyOf(format, u"0123456789");
    if (digits.empty()) return 0;
    return static_cast<int32_t>(std::min<uint32_t>(parseDigits(digits).value_or(INT32_MAX), INT32_MAX));
}

tDirective takeDirective(std::u16string_view& format)
{
    tDirective directive{takeAnyOf(format, u"-+ #0"), takeCount(format)};
    if (format.starts_with(u'.'))
    {
        format.remove_prefix(1);
        directive.precision = takeCount(format);
    }
    takeAnyOf(format, u"hlzjt"); // the argument knows its size
    if (format.empty()) return directive;
    directive.conversion = format[0];
    format.remove_prefix(1);
    return directive;
}

bool putPadded(tWideOutput& out, const tDirective& directive, std::u16string_view text)
{
    const size_t padding = std::max(static_cast<size_t>(directive.width), text.size()) - text.size();
    if (isOneOf(u'-', directive.flags)) return out.put(text) && out.put(u' ', padding);
    return out.put(u' ', padding) && out.put(text);
}

bool putArgument(tWideOutput& out, const tDirective& directive, tWideView text)
{
    if (directive.precision >= 0) text = text.substr(0, static_cast<size_t>(directive.precision));
    return directive.conversion == u's' && !text.allocationFailed() && putPadded(out, directive, text.units());
}

// The digits are the C library's.
template <class Number> bool putArgument(tWideOutput& out, const tDirective& directive, Number number)
{
    if constexpr (std::is_integral_v<Number>)
    {
        const auto unit = static_cast<char16_t>(number);
        if (directive.conversion == u'c') return putPadded(out, directive, {&unit, 1});
    }
    if (!isOneOf(directive.conversion, std::is_integral_v<Number> ? u"diuoxX" : u"feEgG")) return false;

    char format[12] = "%";
    char* end = format + 1;
    for (const char16_t flag : std::u16string_view(u"-+ #0"))
        if (isOneOf(flag, directive.flags)) *end++ = static_cast<char>(flag);
    end = std::copy_n("*.*", 3, end);
    if (std::is_integral_v<Number> && sizeof number == sizeof(intmax_t)) *end++ = 'j';
    *end = static_cast<char>(directive.conversion);

    char digits[512]; // more than the largest double has
    return formatNarrow(digits, format, directive.width, directive.precision, number) >= 0 &&
           out.put(std::string_view(digits));
}

}

int32_t formatNarrow(std::span<char> buffer, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(buffer.data(), buffer.size(), format, arguments);
    va_end(arguments);
    return length >= 0 && static_cast<size_t>(length) < buffer.size() ? length : -1;
}

int32_t formatWideList(std::span<char16_t> buffer, std::u16string_view format,
                       std::span<const tFormatArgument> arguments)
{
    if (buffer.empty()) return -1;
    tWideOutput out(buffer);
    for (auto next = arguments.begin();;)
    {
        const size_t percent = format.find(u'%');
        if (!out.put(format.substr(0, percent))) return -1;
        if (percent == format.npos) return static_cast<int32_t>(out.length());
        format.remove_prefix(percent + 1);

        const tDirective directive = takeDirective(format);
        const auto put = [&](auto argument) { return putArgument(out, directive, argument); };
        const bool done =
            directive.conversion == u'%' ? out.put(u'%') : next != arguments.end() && std::visit(put, *next++);
        if (!done) return -1;
    }
}

}
