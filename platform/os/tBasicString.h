// Text that reports a lack of memory by the same mark as tVector. Short texts live inside the object and never fail.
// The comparitor decides what is equal, for order and for searches too.
//
// Text that is only read is passed as a tBasicView, which keeps both: whoever takes one and a status begins with
// checkAllocation(text, status). A standard view keeps neither, so nothing turns into one but through units().
#pragma once

#include <compare>
#include <cstddef>
#include <initializer_list>
#include <string_view>
#include <type_traits>

// A text that is only read, and belongs to somebody else. It keeps the owner's mark and its way of comparing.
template <class Unit, class Comparitor> class tBasicView
{
public:
    using value_type = Unit;
    using tUnits = std::basic_string_view<Unit>;
    static constexpr size_t npos = tUnits::npos;

    constexpr tBasicView() = default;
    template <class Text>
    requires std::is_convertible_v<const Text&, tUnits>
    constexpr tBasicView(const Text& text) : _units(text) {}
    constexpr tBasicView(const Unit* first, size_t size, bool failed = false) : _units(first, size), _failed(failed) {}

    constexpr size_t size() const { return _units.size(); }
    constexpr bool empty() const { return _units.empty(); }
    constexpr const Unit* begin() const { return _units.data(); }
    constexpr const Unit* end() const { return begin() + size(); }
    constexpr Unit operator[](size_t index) const { return _units[index]; }
    // The units as a standard view, which compares one by one and has no mark.
    constexpr tUnits units() const { return _units; }

    // Whether the text is incomplete, because its owner got no memory.
    constexpr bool allocationFailed() const { return _failed; }

    // A part of the text. Position and count are cut to it.
    constexpr tBasicView substr(size_t position, size_t count = npos) const
    {
        const tUnits part = _units.substr(position < size() ? position : size(), count);
        return {part.data(), part.size(), _failed};
    }

    size_t find(tBasicView needle, size_t start = 0) const
    {
        return Comparitor::findFirst(_units, start, needle._units);
    }
    size_t rfind(tBasicView needle, size_t start = npos) const
    {
        return Comparitor::findLast(_units, start, needle._units);
    }
    bool startsWith(tBasicView prefix) const { return substr(0, prefix.size()) == prefix; }
    bool endsWith(tBasicView suffix) const
    {
        return suffix.size() <= size() && substr(size() - suffix.size()) == suffix;
    }

    friend bool operator==(tBasicView a, tBasicView b) { return Comparitor::compare(a._units, b._units) == 0; }

private:
    tUnits _units;
    bool _failed = false;
};

// A text that owns its units, which are followed by a terminator.
template <class Unit, class Comparitor> class tBasicString
{
public:
    using value_type = Unit;
    using tView = tBasicView<Unit, Comparitor>;
    static constexpr size_t npos = tView::npos;

    constexpr tBasicString() = default;
    tBasicString(const Unit* text) { assign(text); }
    explicit tBasicString(tView text) { assign(text); }
    tBasicString(const tBasicString& other) { *this = other; }
    tBasicString(tBasicString&& other) noexcept { swap(other); }
    ~tBasicString();

    // One text of several: joined({u"/", device, u"/", terminal}).
    static tBasicString joined(std::initializer_list<tView> parts);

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
    // The units as a standard view, which compares one by one, whatever the comparitor, and has no mark.
    std::basic_string_view<Unit> units() const { return {data(), _size}; }
    tView view() const { return {data(), _size, _failed}; }
    operator tView() const { return view(); }

    // Whether the text is incomplete, because it got no memory.
    bool allocationFailed() const { return _failed; }

    void clear() { assign({}); }
    bool reserve(size_t capacity);
    bool resize(size_t size, Unit fill = Unit());
    // Takes a new text, which may be a part of this string. A marked text marks the string and gives false.
    bool assign(tView text);
    // Adds a text at the end. It may be a part of this string.
    bool append(tView text) { return replace(_size, 0, text); }
    bool append(Unit unit) { return append(tView(&unit, 1)); }
    bool insert(size_t position, tView text) { return replace(position, 0, text); }
    void erase(size_t position, size_t count = npos) { replace(position, count, {}); }
    // Puts a text in the place of a part. Position and count are cut to the string, and the text may be a part of it.
    bool replace(size_t position, size_t count, tView text);
    void swap(tBasicString& other) noexcept;

    size_t find(tView needle, size_t start = 0) const { return view().find(needle, start); }
    size_t rfind(tView needle, size_t start = npos) const { return view().rfind(needle, start); }
    tView substr(size_t position, size_t count = npos) const { return view().substr(position, count); }
    bool startsWith(tView prefix) const { return view().startsWith(prefix); }
    bool endsWith(tView suffix) const { return view().endsWith(suffix); }

    bool operator==(tView other) const { return view() == other; }
    bool operator==(const Unit* other) const { return *this == tView(other); }
    bool operator==(const tBasicString& other) const { return *this == other.view(); }
    std::weak_ordering operator<=>(const tBasicString& other) const
    {
        return Comparitor::compare(units(), other.units()) <=> 0;
    }

private:
    // A text up to this length lives inside the object.
    static constexpr size_t localCapacity = 15;

    // Null while the text lives in _local.
    Unit* _heap = nullptr;
    size_t _size = 0;
    size_t _capacity = localCapacity;
    Unit _local[localCapacity + 1] = {};
    bool _failed = false;
};

// How narrow texts compare: byte by byte. They are names of classes, files and hardware resources.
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

using tNarrowView = tBasicView<char, tExactComparitor>;
using tNarrowString = tBasicString<char, tExactComparitor>;
extern template class tBasicString<char, tExactComparitor>;
