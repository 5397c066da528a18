// The machine's settings, which its administrator keeps in the text file that KVMRX_REGISTRY names:
//
//     # Numbers have 32 bits and are decimal or 0x...; texts are UTF-8 between quotation marks.
//     [SYSTEM\CurrentControlSet\Services\kvmrxk\Parameters]
//     ConnectionTimeout = 8000
//     [Software\Korvane\KV-Acquix\CurrentVersion]
//     Path = "/opt/korvane"
//
// The file is read anew for every question, so an edit counts at once. Of two entries of one name the later counts.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"

inline constexpr char registryVariable[] = "KVMRX_REGISTRY";

// The answer to a question: a number, a text or the reason why there is neither.
struct tRegistryValue
{
    enum class tKind
    {
        // There is no file, no such key, or no such name in it.
        absent,
        // The file can't be read, or the entry is malformed.
        unreadable,
        number,
        text
    };

    tKind kind = tKind::absent;
    uint32_t number = 0;
    // The text carries the mark of a failed allocation when it got no memory.
    tCaseInsensitiveWString text{};
};

// Looks an entry up. Keys and names compare without regard to case. "Software\Wow6432Node\..." is the same key as
// "Software\...".
tRegistryValue queryRegistry(std::string_view key, std::string_view name);
