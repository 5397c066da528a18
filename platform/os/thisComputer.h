// The names under which this computer is asked for in place of another host.
#pragma once

#include <algorithm>
#include <string_view>

inline constexpr char loopbackHostName[] = "localhost";
inline constexpr char loopbackAddress[] = "127.0.0.1";

// Whether the host's name is empty or one of the above. It takes narrow and wide views. The spelling has to be exact.
template <class View> bool namesThisComputer(View host)
{
    constexpr std::string_view names[] = {"", loopbackHostName, loopbackAddress};
    return std::ranges::any_of(names, [&](std::string_view name) { return std::ranges::equal(name, host); });
}
