// How a status names a file of the source.
#pragma once

#include <string_view>

namespace nKVDIAG100
{

// The compiler tells "source/kvmiox/tRoute.cpp". Users know the driver's files without an extension.
constexpr std::string_view withoutExtension(std::string_view path)
{
    for (const std::string_view extension : {".cpp", ".h"})
        if (path.ends_with(extension)) path.remove_suffix(extension.size());
    return path;
}

}
