// The attribute IDs that one class of expert serves, and the place of each in the expert's attribute map.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

namespace nKVMEX100
{

class tAttributeHash
{
public:
    static constexpr uint32_t notServed = 0xFFFFFFFF;

    struct tPlace
    {
        uint32_t id;
        uint32_t index;
    };

    constexpr tAttributeHash() = default;
    explicit constexpr tAttributeHash(std::span<const tPlace> sortedByID) : _places(sortedByID) {}

    constexpr size_t count() const { return _places.size(); }
    // The position of the ID in the expert's list, which is also the order of export.
    constexpr uint32_t indexOf(uint32_t id) const
    {
        const auto found =
            std::partition_point(_places.begin(), _places.end(), [=](tPlace place) { return place.id < id; });
        return found != _places.end() && found->id == id ? found->index : notServed;
    }

private:
    std::span<const tPlace> _places;
};

template <uint32_t... ids> class tAttributeHashOf : public tAttributeHash
{
public:
    constexpr tAttributeHashOf() : tAttributeHash(places)
    {
        static_assert(std::adjacent_find(places.begin(), places.end(),
                                         [](tPlace a, tPlace b) { return a.id == b.id; }) == places.end(),
                      "an ID is listed twice");
    }

private:
    static constexpr auto places = [] {
        uint32_t index = 0;
        std::array<tPlace, sizeof...(ids)> sorted{tPlace{ids, index++}...};
        std::sort(sorted.begin(), sorted.end(), [](tPlace a, tPlace b) { return a.id < b.id; });
        return sorted;
    }();
};

}
