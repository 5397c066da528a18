// Exported, so that a component can ask which library is installed and whether it can work with it.
#pragma once

#include "os/tSSVersion.h"

namespace nKVMRX100
{

// Neither function reads or writes the code.
[[gnu::visibility("default")]] tSSVersion getCurrentVersion(int32_t& code);
[[gnu::visibility("default")]] tSSVersion getOldestCompatibleVersion(int32_t& code);

// Gives the code of an error, which is logged too, unless the range of versions that the caller can use overlaps the
// library's. Both ranges include their ends. The caller's name may be null.
[[gnu::visibility("default")]] void compareVersion(const tSSVersion& newest, const tSSVersion& oldest, int32_t& code,
                                                   const char* component);

}
