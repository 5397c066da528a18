#include "kvaqxfu/tTaskWishes.h"

#include "numbers/attributes.h"

namespace nKVEXL200
{
namespace
{

// What a channel is. It decides which attributes there are.
constexpr uint32_t saidFirst[] = {attributes::channelType, attributes::ciUsageType, attributes::coUsageType,
                                  attributes::aiUsageType, attributes::aoUsageType};
// The first of them make new attributes, so that whatever was set before is lost on experts that hear them late.
constexpr ptrdiff_t countOfRenewing = 3;

ptrdiff_t rankOf(const tTaskWish& wish)
{
    return std::ranges::find(saidFirst, wish.id) - saidFirst;
}

// By holder, and among its wishes in the order in which they have to be said.
std::weak_ordering compare(const tTaskWish& a, const tTaskWish& b)
{
    if (const auto ofHolders = a.holder <=> b.holder; ofHolders != 0) return ofHolders;
    return std::tuple(a.kind, rankOf(a), a.id) <=> std::tuple(b.kind, rankOf(b), b.id);
}

}

void tTaskWish::tell(iAttribute& attribute, tStatus2& status) const
{
    if (value)
        setAttributeByUser(attribute, *value, status);
    else if (attribute.isSetByUser())
        resetAttributeToDefault(attribute, status);
}

// All memory comes first, so that nothing fails half-way.
bool tTaskWishes::remember(tVector<tTaskWish> wishes, tStatus2& status)
{
    checkAllocation(wishes, status);
    tVector<std::unique_ptr<tKept>> kept;
    const size_t countBefore = _inOrder.size();
    for (tTaskWish& wish : wishes)
    {
        if (status.isError()) break;
        kept.append(takeNew(new tKept{{}, std::move(wish)}, status));
        if (!_byHolder.tryAppend(nullptr) || !_inOrder.tryAppend(nullptr)) report(status, statuses::outOfMemory);
    }
    checkAllocation(kept, status);
    _byHolder.resize(countBefore);
    _inOrder.resize(countBefore);

    bool mustBeSaidAnew = false;
    for (std::unique_ptr<tKept>& wish : kept)
        if (!status.isError() && place(std::move(wish))) mustBeSaidAnew = true;
    return mustBeSaidAnew;
}

bool tTaskWishes::place(std::unique_ptr<tKept> wish)
{
    const auto* place =
        std::ranges::partition_point(_byHolder, [&](const auto& other) { return compare(*other, *wish) < 0; });
    const bool replacesAnother = place != _byHolder.end() && compare(**place, *wish) == 0;
    if (replacesAnother) remove(place);

    const auto hasSameID = [&](const tTaskWish* other) { return other->id == wish->id; };
    const bool isDefault = !wish->value;
    if (isDefault && std::ranges::none_of(_inOrder, hasSameID)) return true;

    const ptrdiff_t rank = rankOf(*wish);
    const auto* next =
        std::ranges::partition_point(_inOrder, [&](const tTaskWish* other) { return rankOf(*other) <= rank; });
    const bool comesLate = rank < countOfRenewing && next != _inOrder.end();
    _inOrder.insert(next, wish.get());
    _byHolder.insert(place, std::move(wish));
    return replacesAnother || isDefault || comesLate;
}

void tTaskWishes::remove(const std::unique_ptr<tKept>* place)
{
    _inOrder.erase(std::ranges::find(_inOrder, place->get()));
    _byHolder.erase(place);
}

void tTaskWishes::forget(const tAttributeScope& holder)
{
    for (size_t i = _byHolder.size(); i-- > 0;)
        if (_byHolder[i]->scope() == holder) remove(&_byHolder[i]);
}

}
