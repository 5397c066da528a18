/*
 * Holds the parts of the string that allocate, move or edit units. Growth goes through reserve,
 * new values through assign, and edits such as append, insert and erase through replace. Each
 * keeps the terminator behind the last unit, and a lack of memory leaves the old text in place and
 * sets the mark.
 */
#include "os/tBasicString.h"

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "os/memory.h"

#include <algorithm>
#include <functional>
#include <utility>

template <class Unit, class Comparitor> tBasicString<Unit, Comparitor>::~tBasicString()
{
    _memDelete(_heap);
}

template <class Unit, class Comparitor>
auto tBasicString<Unit, Comparitor>::joined(std::initializer_list<tView> parts) -> tBasicString
{
    tBasicString text;
    // A part that fails is left out and marks the result, and later successful parts don't remove
    // the mark.
    for (const tView part : parts) text.append(part);
    return text;
}

template <class Unit, class Comparitor>
auto tBasicString<Unit, Comparitor>::operator=(const tBasicString& other) -> tBasicString&
{
    assign(other);
    return *this;
}

template <class Unit, class Comparitor>
auto tBasicString<Unit, Comparitor>::operator=(tBasicString&& other) noexcept -> tBasicString&
{
    // The temporary takes the other's text, leaving that one empty, and then carries our old text
    // away. Moving a string to itself keeps its text.
    tBasicString(std::move(other)).swap(*this);
    return *this;
}

template <class Unit, class Comparitor> bool tBasicString<Unit, Comparitor>::reserve(size_t capacity)
{
    if (capacity <= _capacity) return true;
    int32_t code = 0;
    // One more unit is for the terminator. A product that would overflow becomes SIZE_MAX, which
    // the allocator refuses.
    const size_t bytes = capacity >= SIZE_MAX / sizeof(Unit) ? SIZE_MAX : (capacity + 1) * sizeof(Unit);
    auto* units = static_cast<Unit*>(_memNewUsingCRT(bytes, 0, code));
    if (!units)
    {
        _failed = true;
        return false;
    }
    // Has to come before the exchange, since data() follows _heap. The terminator is copied too.
    std::copy_n(data(), _size + 1, units);
    _memDelete(std::exchange(_heap, units));
    _capacity = capacity;
    return true;
}

template <class Unit, class Comparitor> bool tBasicString<Unit, Comparitor>::resize(size_t size, Unit fill)
{
    if (!reserve(size)) return false;
    if (size > _size) std::fill(data() + _size, data() + size, fill);
    _size = size;
    data()[size] = Unit();
    return true;
}

template <class Unit, class Comparitor> bool tBasicString<Unit, Comparitor>::assign(tView text)
{
    // A part of this string fits already, so it isn't moved from under us.
    if (!reserve(text.size())) return false;
    std::char_traits<Unit>::move(data(), text.begin(), text.size());
    _size = text.size();
    data()[_size] = Unit();
    // Unlike an edit, a whole new value replaces an earlier mark.
    _failed = text.allocationFailed();
    return !_failed;
}

template <class Unit, class Comparitor>
bool tBasicString<Unit, Comparitor>::replace(size_t position, size_t count, tView text)
{
    if (text.allocationFailed())
    {
        _failed = true;
        return false;
    }
    // std::less orders pointers into different arrays too, which a plain < doesn't promise.
    const std::less<const Unit*> before;
    if (!text.empty() && !before(text.begin(), begin()) && before(text.begin(), end()))
    {
        // Growing would free the text, and moving the tail could overwrite it. If the copy gets no
        // memory, its mark reaches this string through the inner call.
        return replace(position, count, tBasicString(text));
    }
    position = std::min(position, _size);
    count = std::min(count, _size - position);
    const size_t size = _size - count + text.size();
    // At least doubles, so a 16th unit raises the capacity from 15 to 30.
    if (size > _capacity && !reserve(std::max(size, 2 * _capacity))) return false;

    Unit* gap = data() + position;
    // Moves the tail with its terminator: replacing "b" in "abc" by "XY" moves "c" and the
    // terminator one unit up.
    std::char_traits<Unit>::move(gap + text.size(), gap + count, _size - position - count + 1);
    std::copy(text.begin(), text.end(), gap);
    _size = size;
    return true;
}

template <class Unit, class Comparitor> void tBasicString<Unit, Comparitor>::swap(tBasicString& other) noexcept
{
    std::swap(_heap, other._heap);
    std::swap(_size, other._size);
    std::swap(_capacity, other._capacity);
    std::swap(_local, other._local);
    std::swap(_failed, other._failed);
}

template class tBasicString<char, tExactComparitor>;
template class tBasicString<char16_t, nKVAQXS100::tLocaleConsideringWideStringComparitor>;
