// Keeps the code of a class of the kernel component loaded, for objects that the component makes by itself.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <string_view>

namespace nKVOBX100
{

// The hold on the code. It is opaque: only unLoad can end it.
struct tLibrary;

struct tKernelClassLoader
{
    // Takes hold of the code of a class. Null on an error.
    static tLibrary* load(std::string_view className, tStatus2&);
    // Gives the code back. Null is fine.
    static void unLoad(tLibrary*, tStatus2&);
};

}
