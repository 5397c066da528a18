// Reads what the installation of the framework has left in the registry. Nothing is cached: every call reads anew.
#pragma once

#include "kvkiwano/tPlainStatus.h"

namespace nKVKIWANO_1_0
{

// How long the release of a reserved network chassis may take, in milliseconds. An entry that is missing or isn't a
// number gives the default.
uint32_t getNetworkConfigTimeout();
// The folder in which the framework is installed. An entry that is missing or isn't a text is an error, and leaves the
// path as it was.
void getInstallPath(tCaseInsensitiveWString& path, tPlainStatus&);

}
