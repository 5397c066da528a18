// A growable list that reports a lack of memory instead of throwing. It serves wherever that lack has to reach the user
// as a status.
//
// An operation that gets no memory answers false, leaves the content as it was and marks the list. So a caller can
// append many elements and look at the mark once, by checkAllocation(). The mark travels with copies and moves, and
// stays until the list gets a whole new value or is cleared.
#pragma once

#include "os/memory.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <span>
#include <utility>

// A type that can tell that it got no memory.
template <class T>
concept tHasAllocationMark = requires(const T& value)
{
    value.allocationFailed();
};

// True for a marked list or string, or for something that holds one. False for plain values.
template <class T> bool lacksMemory([[maybe_unused]] const T& value)
{
    if constexpr (tHasAllocationMark<T>) return value.allocationFailed();
    return false;
}

// The list. Its elements lie side by side, and move when it grows.
template <class T> class tVector
{
public:
    using value_type = T;

    constexpr tVector() = default;
    tVector(std::initializer_list<T> values) { assign({values.begin(), values.size()}); }
    explicit tVector(std::span<const T> values) { assign(values); }
    tVector(const tVector& other) { *this = other; }
    tVector(tVector&& other) noexcept { swap(other); }
    ~tVector()
    {
        std::destroy_n(_items, _size);
        if (_items) _memDelete(_items);
    }

    tVector& operator=(const tVector& other)
    {
        if (this != &other && assign({other._items, other._size})) _failed = other._failed;
        return *this;
    }
    tVector& operator=(tVector&& other) noexcept
    {
        tVector(std::move(other)).swap(*this);
        return *this;
    }

    size_t size() const { return _size; }
    bool empty() const { return _size == 0; }
    T* data() { return _items; }
    const T* data() const { return _items; }
    T* begin() { return _items; }
    const T* begin() const { return _items; }
    T* end() { return _items + _size; }
    const T* end() const { return _items + _size; }
    T& operator[](size_t index) { return _items[index]; }
    const T& operator[](size_t index) const { return _items[index]; }
    T& front() { return _items[0]; }
    const T& front() const { return _items[0]; }
    T& back() { return _items[_size - 1]; }
    const T& back() const { return _items[_size - 1]; }

    // Whether the list or one of its elements got no memory.
    bool allocationFailed() const
    {
        if constexpr (tHasAllocationMark<T>) return _failed || std::any_of(begin(), end(), lacksMemory<T>);
        return _failed;
    }
    // For an owner that has noticed a lack of memory by other means.
    void markAllocationFailed() { _failed = true; }

    void clear()
    {
        truncate(0);
        _failed = false;
    }

    bool reserve(size_t capacity)
    {
        if (capacity <= _capacity) return true;
        int32_t code = 0;
        const size_t bytes = capacity > SIZE_MAX / sizeof(T) ? SIZE_MAX : capacity * sizeof(T);
        auto* items = static_cast<T*>(_memNewUsingCRT(bytes, 0, code));
        if (!items)
        {
            _failed = true;
            return false;
        }
        std::uninitialized_move_n(_items, _size, items);
        std::destroy_n(_items, _size);
        _memDelete(std::exchange(_items, items));
        _capacity = capacity;
        return true;
    }

    // Replaces the content. The values must not be this list's own.
    bool assign(std::span<const T> values)
    {
        if (!reserve(values.size())) return false;
        clear();
        std::uninitialized_copy(values.begin(), values.end(), _items);
        _size = values.size();
        return true;
    }

    bool resize(size_t size)
    {
        if (!reserve(size)) return false;
        if (size > _size) std::uninitialized_value_construct(end(), _items + size);
        truncate(size);
        return true;
    }

    bool resize(size_t size, T value)
    {
        if (!reserve(size)) return false;
        if (size > _size) std::uninitialized_fill(end(), _items + size, value);
        truncate(size);
        return true;
    }

    bool append(T value)
    {
        if (!makeRoomFor(1)) return false;
        std::construct_at(_items + _size++, std::move(value));
        return true;
    }

    // Appends without marking the list, for a caller that reports the failure itself: the list is still whole.
    bool tryAppend(T value)
    {
        const bool failed = _failed;
        const bool appended = append(std::move(value));
        _failed = failed;
        return appended;
    }

    // Appends several values. They must not be this list's own.
    bool appendAll(std::span<const T> values)
    {
        if (!makeRoomFor(values.size())) return false;
        std::uninitialized_copy(values.begin(), values.end(), end());
        _size += values.size();
        return true;
    }

    bool insert(const T* position, T value)
    {
        const ptrdiff_t index = position - _items;
        if (!append(std::move(value))) return false;
        std::rotate(begin() + index, end() - 1, end());
        return true;
    }

    // Removes an element, and answers the one that followed.
    T* erase(const T* position)
    {
        T* gap = _items + (position - _items);
        std::move(gap + 1, end(), gap);
        truncate(_size - 1);
        return gap;
    }

    void swap(tVector& other) noexcept
    {
        std::swap(_items, other._items);
        std::swap(_size, other._size);
        std::swap(_capacity, other._capacity);
        std::swap(_failed, other._failed);
    }

    friend bool operator==(const tVector& a, const tVector& b)
    {
        return std::equal(a.begin(), a.end(), b.begin(), b.end());
    }

private:
    // Doubles the capacity when it isn't enough, so that appending one by one stays fast.
    bool makeRoomFor(size_t count)
    {
        return count <= _capacity - _size || reserve(std::max({_size + count, 2 * _capacity, size_t{4}}));
    }

    // Ends the elements beyond the size. It also takes a larger size, once the elements up to it are constructed.
    void truncate(size_t size)
    {
        if (size < _size) std::destroy(_items + size, end());
        _size = size;
    }

    T* _items = nullptr;
    size_t _size = 0;
    size_t _capacity = 0;
    bool _failed = false;
};
