// Tells which terminals of a simulated device belong to the groups that experts ask for, such as those that can be
// filtered.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"

#include <map>
#include <string>
#include <vector>

// Answers the terminals by the name of their group. A device has a "PFI" terminal for each digital line of its own, and
// all of these can be filtered.
std::map<std::string, std::vector<std::string>> terminalGroupsOf(const nKVMRX100::tProductDescriptor&);
