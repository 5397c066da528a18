// A list that the framework keeps and an expert adds to.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVEXL200
{

// The expert's view of such a list: it can add, but not look.
template <class T> class iItemAdder
{
public:
    virtual ~iItemAdder() = default;
    // Copies the item.
    virtual void add(const T&, tStatus2&) = 0;
};

}
