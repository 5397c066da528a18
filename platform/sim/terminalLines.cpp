#include "sim/terminalLines.h"

#include <algorithm>

namespace nSimulation
{
namespace
{

// Far from the numbers in terminal names, so that code which takes one for the other fails.
constexpr uint32_t firstLine = 1000;

// The state of a device: the terminals that somebody has asked for, in the order of their numbers.
struct tTerminalLines : iState
{
    std::vector<std::string> names;
};

}

uint32_t terminalLine(tDevice& device, std::string_view localName)
{
    std::vector<std::string>& names = device.states.get<tTerminalLines>().names;
    const auto known =
        std::ranges::find_if(names, [&](const std::string& name) { return isSameName(name, localName); });
    const auto index = static_cast<uint32_t>(known - names.begin());
    if (known == names.end()) names.emplace_back(localName);
    return firstLine + index;
}

bool isTerminalInGroup(tDevice& device, uint32_t line, std::string_view group)
{
    for (const auto& [name, members] : device.terminalGroups)
        for (const std::string& member : members)
            if (isSameName(name, group) && terminalLine(device, member) == line) return true;
    return false;
}

}
