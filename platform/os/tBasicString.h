// Text that reports a lack of memory by the same mark as tVector. Short texts live inside the object and never fail.
// The comparitor decides what is equal, for order and for searches too.
#pragma once

#include <compare>
#include <cstddef>
#include <string_view>

template <class Unit, class Comparitor> class tBasicString
{
public:
    using value_type = Unit;
    using tView = std::basic_string_view<Unit>;
    static constexpr size_t npos = tView::npos;

    constexpr tBasicString() = default;
    tBasicString(const Unit* text) { assign(text); }
    explicit tBasicString(tView text) { assign(text); }
    tBasicString(const tBasicString& other) { *this = other; }
    tBasicString(tBasicString&& other) noexcept { swap(other); }
    ~tBasicString();

    tBasicString& operator=(const tBasicString& other);
    tBasicString& operator=(tBasicString&& other) noexcept;

    size_t size() const { return _size; }
    bool empty() const { return _size == 0; }
    Unit* data() { return _heap ? _heap : _local; }
    const Unit* data() const { return _heap ? _heap : _local; }
    const Unit* c_str() const { return data(); }
    const Unit* begin() const { return data(); }
    const Unit* end() const { return data() + _size; }
    Unit& operator[](size_t index) { return data()[index]; }
    Unit operator[](size_t index) const { return data()[index]; }
    // A view compares unit by unit, whatever the comparitor.
    tView view() const { return {data(), _size}; }
    operator tView() const { return view(); }

    bool allocationFailed() const { return _failed; }

    void clear() { assign({}); }
    bool reserve(size_t capacity);
    bool resize(size_t size, Unit fill = Unit());
    // The text may be a part of this string, here and below.
    bool assign(tView text);
    bool append(tView text) { return replace(_size, 0, text); }
    bool append(Unit unit) { return append(tView(&unit, 1)); }
    bool insert(size_t position, tView text) { return replace(position, 0, text); }
    void erase(size_t position, size_t count = npos) { replace(position, count, {}); }
    // Position and count are cut to the string.
    bool replace(size_t position, size_t count, tView text);
    void swap(tBasicString& other) noexcept;

    size_t find(tView needle, size_t start = 0) const { return Comparitor::findFirst(view(), start, needle); }
    size_t rfind(tView needle, size_t start = npos) const { return Comparitor::findLast(view(), start, needle); }

    bool operator==(tView other) const { return Comparitor::compare(view(), other) == 0; }
    bool operator==(const Unit* other) const { return *this == tView(other); }
    bool operator==(const tBasicString& other) const { return *this == other.view(); }
    std::weak_ordering operator<=>(const tBasicString& other) const
    {
        return Comparitor::compare(view(), other.view()) <=> 0;
    }

private:
    static constexpr size_t localCapacity = 15;

    Unit* _heap = nullptr;
    size_t _size = 0;
    size_t _capacity = localCapacity;
    Unit _local[localCapacity + 1] = {};
    bool _failed = false;
};

struct tExactComparitor
{
    static int compare(std::string_view a, std::string_view b) { return a.compare(b); }
    static size_t findFirst(std::string_view text, size_t start, std::string_view needle)
    {
        return text.find(needle, start);
    }
    static size_t findLast(std::string_view text, size_t start, std::string_view needle)
    {
        return text.rfind(needle, start);
    }
};

using tNarrowString = tBasicString<char, tExactComparitor>;
extern template class tBasicString<char, tExactComparitor>;
