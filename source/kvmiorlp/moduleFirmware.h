// The small programs that the driver loads into a module's interface when it configures the module.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <span>

namespace nKVMRX100
{

struct tModuleFirmware
{
    const char* name = "";
    // The instructions, of 18 bits each.
    std::span<const uint32_t> words{};
    uint32_t mask = 0;
    uint32_t entryWord = 0;
};

// Finds an image by its name, whose case doesn't count. A null name gives null without an error.
const tModuleFirmware* findModuleFirmwareImage(const char* name, tStatus2&);

}
