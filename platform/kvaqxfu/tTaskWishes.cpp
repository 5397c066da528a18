#include "kvaqxfu/tTaskWishes.h"

#include "kvdiagu/checks.h"

namespace nKVEXL200
{

// The wishes are appended first, which may lack memory, and only then moved over earlier ones.
bool tTaskWishes::remember(tVector<tTaskWish> wishes, tStatus2& status)
{
    if (!checkAllocation(wishes, status)) return false;
    const size_t countBefore = _wishes.size();
    for (tTaskWish& wish : wishes)
        if (!status.isError() && !_wishes.tryAppend(std::move(wish))) report(status, statuses::outOfMemory);
    while (status.isError() && _wishes.size() > countBefore) _wishes.erase(&_wishes.back());

    for (size_t i = countBefore; i < _wishes.size();)
    {
        tTaskWish& wish = _wishes[i];
        tTaskWish* const earlier = std::find_if(_wishes.begin(), _wishes.begin() + countBefore,
                                                [&](const auto& each) { return each.isOf(wish.scope(), wish.id); });
        if (earlier == _wishes.begin() + countBefore)
            ++i;
        else
        {
            *earlier = std::move(wish);
            _wishes.erase(&wish);
        }
    }
    return _wishes.size() < countBefore + wishes.size();
}

void tTaskWishes::forget(const tAttributeScope& holder, uint32_t id)
{
    const tTaskWish* found =
        std::ranges::find_if(_wishes, [&](const tTaskWish& wish) { return wish.isOf(holder, id); });
    if (found != _wishes.end()) _wishes.erase(found);
}

}
