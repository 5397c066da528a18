#include "analogInput/comparator.h"

#include <algorithm>

namespace nSimulation
{
namespace
{

constexpr tTime shortestStep = std::chrono::microseconds(10);
// After so many steps without a change, steps get longer. A search through days of steady signal ends soon in this way.
constexpr int64_t mostStepsOfOneLength = 100'000;

// Finds the edges of the output as far as somebody has asked, and remembers them until any signal changes.
class tComparator final : public iDigitalSignal
{
public:
    explicit tComparator(tComparison isHigh) : _isHigh(std::move(isHigh)) {}

    bool levelAt(tTime time) const override
    {
        while (_lookFurther(time))
        {}
        return _startsHigh != ((std::ranges::upper_bound(_edges, time) - _edges.begin()) % 2 != 0);
    }

    tEdges countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const override
    {
        _lookFurther(_begin);
        const size_t first = (edge == tEdge::rising) == _startsHigh ? 1 : 0;
        tEdges found = countAmong(_edges, first, 2, from, until, most);
        while (found.count < most && _lookFurther(until)) found = countAmong(_edges, first, 2, from, until, most);
        return found;
    }

private:
    // Searches for the next edge, no further than until that time. Answers whether it has found one.
    bool _lookFurther(tTime until) const
    {
        if (_revision != signalRevision())
        {
            _revision = signalRevision();
            _startsHigh = _isHigh(_begin, true);
            _edges.clear();
            _searched = _begin;
        }
        const bool level = _startsHigh != (_edges.size() % 2 != 0);
        const tTime steadySince = _edges.empty() ? _begin : _edges.back();
        while (_searched < until)
        {
            const tTime next = _searched + std::max(shortestStep, (_searched - steadySince) / mostStepsOfOneLength);
            const bool changes = _isHigh(next, level) != level;
            _searched = changes ? _firstMomentOfChange(_searched, next, level) : next;
            if (!changes) continue;
            _edges.push_back(_searched);
            return true;
        }
        return false;
    }

    // Narrows an edge down to a nanosecond by halving the time in which it lies.
    tTime _firstMomentOfChange(tTime before, tTime after, bool level) const
    {
        while (after - before > std::chrono::nanoseconds(1))
        {
            const tTime middle = before + (after - before) / 2;
            (_isHigh(middle, level) == level ? before : after) = middle;
        }
        return after;
    }

    const tComparison _isHigh;
    const tTime _begin = now();
    mutable uint64_t _revision = 0;
    mutable bool _startsHigh = false;
    mutable std::vector<tTime> _edges;
    mutable tTime _searched{};
};

}

tDigitalSignal comparatorFromNow(tComparison isHigh)
{
    return std::make_shared<tComparator>(std::move(isHigh));
}

}
