// The attribute IDs that one class of expert serves, and the place of each in the expert's attribute map. Each class
// has a constant list, such as those in ai/aiAttributeHashes.h, which the compiler sorts so that an ID is found
// quickly.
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
    // Answers the position of the ID in the list as it was written, or notServed. Attributes are exported in that
    // order.
    constexpr uint32_t indexOf(uint32_t id) const
    {
        const auto found =
            std::partition_point(_places.begin(), _places.end(), [=](tPlace place) { return place.id < id; });
        return found != _places.end() && found->id == id ? found->index : notServed;
    }

private:
    std::span<const tPlace> _places;
};

// The hash of the listed IDs.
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
