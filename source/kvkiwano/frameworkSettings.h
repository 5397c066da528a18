// What the framework's installation has left in the registry. Read anew every time.
#pragma once

#include "kvkiwano/tPlainStatus.h"

namespace nKVKIWANO_1_0
{

// Milliseconds. The default stands in for anything but a number.
uint32_t getNetworkConfigTimeout();
void getInstallPath(tCaseInsensitiveWString& path, tPlainStatus&);

}
