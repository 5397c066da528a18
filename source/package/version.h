// Exported, so that a component can ask which library is installed and whether it can work with it.
#pragma once

#include "os/tSSVersion.h"

namespace nKVMRX100
{

// Neither reads nor writes the code.
[[gnu::visibility("default")]] tSSVersion getCurrentVersion(int32_t& code);
[[gnu::visibility("default")]] tSSVersion getOldestCompatibleVersion(int32_t& code);

// An error, which is logged too, unless the caller's range overlaps the library's. Both include their ends. The
// caller's name may be null.
[[gnu::visibility("default")]] void compareVersion(const tSSVersion& newest, const tSSVersion& oldest, int32_t& code,
                                                   const char* component);

}
