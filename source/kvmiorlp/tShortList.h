// Lists and texts that lie inside a constant record, so that the catalogue needs no storage of its own and no
// relocation when the library is loaded. Their members are public because only then can they be template arguments. A
// list or text that outgrows its capacity doesn't compile.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string_view>

namespace nKVMRX100
{

// A list of up to `capacity` items.
template <typename T, size_t capacity> struct tShortList
{
    T items[capacity]{};
    uint32_t count = 0;

    constexpr tShortList() = default;
    constexpr tShortList(std::initializer_list<T> list)
    {
        for (const T& item : list) append(item);
    }

    constexpr void append(const T& item) { items[count++] = item; }

    constexpr bool contains(const T& wanted) const
    {
        for (const T& item : *this)
            if (item == wanted) return true;
        return false;
    }

    constexpr size_t size() const { return count; }
    constexpr bool empty() const { return count == 0; }
    constexpr const T* begin() const { return items; }
    constexpr const T* end() const { return items + count; }
    constexpr const T& operator[](size_t index) const { return items[index]; }
};

// A text of up to `capacity` characters, which is always terminated.
template <typename tChar, size_t capacity> struct tShortText
{
    using tView = std::basic_string_view<tChar>;

    tChar characters[capacity + 1]{};

    constexpr tShortText() = default;
    constexpr tShortText(tView text) { *this = *this + text; }
    constexpr tShortText(const tChar* text) : tShortText(tView(text)) {}

    constexpr const tChar* c_str() const { return characters; }
    constexpr tView view() const { return characters; }
    constexpr bool empty() const { return characters[0] == 0; }

    constexpr tShortText operator+(tView tail) const
    {
        tShortText longer = *this;
        size_t length = view().size();
        for (const tChar character : tail) longer.characters[length++] = character;
        longer.characters[length] = 0;
        return longer;
    }

    // Appends a number in decimal digits.
    constexpr tShortText operator+(uint32_t number) const
    {
        const auto lastDigit = static_cast<tChar>('0' + number % 10);
        return (number < 10 ? *this : *this + number / 10) + tView(&lastDigit, 1);
    }
};

using tProductName = tShortText<char, 23>;

}
