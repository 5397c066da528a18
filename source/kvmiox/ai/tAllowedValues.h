// Gathers the values that an attribute could have had, for the error that refuses the one it has.
#pragma once

#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

// The values stand in ascending order, and each stands there once.
template <class T> class tAllowedValues
{
public:
    void add(T value)
    {
        const T* place = std::ranges::lower_bound(_values, value);
        if (place == _values.end() || *place != value) _values.insert(place, value);
    }
    void remove(T value)
    {
        if (const T* place = std::ranges::find(_values, value); place != _values.end()) _values.erase(place);
    }
    // A list that got no memory isn't empty: refusing with it reports that.
    bool empty() const { return _values.empty() && !_values.allocationFailed(); }

    // Reports that the requested value is out of range, and lists the allowed ones.
    nKVDIAG100::tReport refuse(uint32_t id, T requested, const char* path, uint32_t line, tStatus2& status) const
    {
        checkAllocation(_values, status);
        return report(status, statuses::valueOutOfRange, path, line).discreteRangeError(id, requested, _values);
    }

private:
    tVector<T> _values;
};

}
