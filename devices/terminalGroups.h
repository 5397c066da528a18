// Which of a simulated device's terminals belong to the groups that experts ask for.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"

#include <map>
#include <string>
#include <vector>

// A device has a PFI terminal for each digital line of its own. All of them can be filtered.
std::map<std::string, std::vector<std::string>> terminalGroupsOf(const nKVMRX100::tProductDescriptor&);
