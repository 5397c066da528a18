// The resource of a chassis through which modules that keep their own expiration states hear of its watchdog.
#pragma once

#include <string_view>

namespace nKVCHC100
{

inline constexpr std::string_view kKMODChassisWatchdogManagerPoolIdentifier = "kMODChassisWatchdogManagerPool";

}
