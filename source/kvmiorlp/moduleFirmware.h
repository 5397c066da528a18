// The small programs that the driver loads into a module's interface logic when it configures the module.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <span>

namespace nKVMRX100
{

struct tModuleFirmware
{
    const char* name = "";
    std::span<const uint32_t> words{}; // of 18 bits each
    uint32_t mask = 0;
    uint32_t entryWord = 0;
};

// Case doesn't count. A null name gives null without an error.
const tModuleFirmware* findModuleFirmwareImage(const char* name, tStatus2&);

}
