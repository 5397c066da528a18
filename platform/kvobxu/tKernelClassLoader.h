// Keeps the code of a class of the kernel component loaded, for objects that the component makes by itself.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <string_view>

namespace nKVOBX100
{

struct tLibrary;

struct tKernelClassLoader
{
    // Null on an error.
    static tLibrary* load(std::string_view className, tStatus2&);
    // Takes null.
    static void unLoad(tLibrary*, tStatus2&);
};

}
