// A list that the framework keeps and an expert adds to.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVEXL200
{

template <class T> class iItemAdder
{
public:
    virtual ~iItemAdder() = default;
    // Copies the item.
    virtual void add(const T&, tStatus2&) = 0;
};

}
