// The objects of the kernel component through which a process waits for the next sample clock, and reads or writes one
// scan. Each is named by its class, "//" and a GUID, and works on the transfer that was published under that name.
#pragma once

#include "sim/tScript.h"

namespace nSimulation
{

// One such object. It isn't bound to its transfer, which may come and go.
class tSinglePointObject
{
public:
    // The object with this name. Empty for the name of any other class.
    static std::optional<tSinglePointObject> named(std::string_view name);

    // Serves a call. Runs under the simulation's lock.
    tAnswer call(uint32_t code, std::span<const uint8_t> in);

private:
    explicit tSinglePointObject(std::string_view name) : _name(name) {}

    std::string _name;
    // How long a wait for the sample clock may take.
    uint32_t _timeoutMs = 10000;
};

}
