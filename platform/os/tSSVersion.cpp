/*
 * Turns a packed version word into text: 0x1680C0D4 gives "22.8.0f212".
 */
#include "os/tSSVersion.h"

#include <cstdio>

void tSSVersion::toString(char* buffer, size_t size) const
{
    const uint32_t phase = word >> 12 & 0xF;
    // Four phase values share a letter: 12 to 15 give f.
    std::snprintf(buffer, size, "%u.%u.%u%c%u", word >> 24, word >> 20 & 0xF, word >> 16 & 0xF, "dabf"[phase / 4],
                  word & 0xFFF);
}
