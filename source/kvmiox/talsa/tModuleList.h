// The modules of a chassis that have channels in the task, in the order in which they joined it. One whose channels
// have all left stays with the chassis, but is passed over until it gets some again.
#pragma once

#include "kvmiox/talsa/iModuleTimingExpert.h"

namespace nKVMEX100
{

template <class Module> class tModuleList
{
public:
    class tIterator
    {
    public:
        using value_type = Module*;
        using difference_type = std::ptrdiff_t;

        tIterator() = default;
        tIterator(Module* const* at, Module* const* end) : _at(at), _end(end) { passOver(); }

        Module* operator*() const { return *_at; }
        tIterator& operator++()
        {
            ++_at;
            passOver();
            return *this;
        }
        tIterator operator++(int)
        {
            const tIterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const tIterator&) const = default;

    private:
        void passOver()
        {
            while (_at != _end && !(*_at)->isInTask()) ++_at;
        }

        Module* const* _at = nullptr;
        Module* const* _end = nullptr;
    };

    void add(Module& module, tStatus2& status)
    {
        if (!status.isError() && !_joined.tryAppend(&module)) report(status, statuses::outOfMemory);
    }

    tIterator begin() const { return {_joined.begin(), _joined.end()}; }
    tIterator end() const { return {_joined.end(), _joined.end()}; }
    bool empty() const { return begin() == end(); }
    size_t size() const { return static_cast<size_t>(std::ranges::distance(begin(), end())); }
    Module* front() const { return *begin(); }

private:
    tVector<Module*> _joined;
};

}
