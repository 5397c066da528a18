// The identity of a device, or of any other object of the configuration store: 16 bytes that are used only once. It is
// a plain value.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <array>
#include <compare>
#include <cstdint>

namespace nKVOBX100
{

struct tGUID
{
    std::array<uint8_t, 16> bytes{};

    // A constant from a text such as "F39B43AD-97EF-3AFC-6A55-A74AE9A6B459".
    static consteval tGUID fromText(const char (&text)[37])
    {
        tGUID guid;
        size_t digits = 0;
        for (const char c : text)
        {
            if (c == '-' || c == '\0') continue;
            uint8_t& byte = guid.bytes[digits++ / 2];
            byte = static_cast<uint8_t>(byte * 16 + (c <= '9' ? c - '0' : c - 'A' + 10));
        }
        return guid;
    }

    // A random identity, which is never the same twice.
    static tGUID createNew(tStatus2&);

    constexpr bool isNull() const { return *this == tGUID(); }
    // The form that fromText takes, with its terminator.
    std::array<char, 37> toString() const;

    // Writes the 16 bytes and nothing else.
    void writeExternal(iObjectWriter&, tStatus2&) const;
    void readExternal(iObjectReader&, tStatus2&);

    friend constexpr auto operator<=>(const tGUID&, const tGUID&) = default;
};

}

using nKVOBX100::tGUID;
