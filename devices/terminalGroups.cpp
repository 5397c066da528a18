/*
 * Derives a device's PFI terminals from its caps and files them under group names; a device
 * without such lines gets an empty map.
 */
#include "terminalGroups.h"

#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

using namespace nKVMRX100;

namespace
{

// Lines count from 0, so the highest final digit among a counter's terminal names sets the number:
// a name ending in 3 makes at least 4 lines. A chassis with two segments starts at 10.
size_t countPFILines(const tProductDescriptor& product)
{
    constexpr size_t linesOfSegment = 5;
    size_t lines = product.dioCaps.chassis ? linesOfSegment * product.chassisCaps->segments : 0;
    // Only a module whose lines can reach a counter has them on the backplane.
    if (const tModuleCounterCaps* counter = product.counterCaps.module)
        for (const tTerminalList list : {counter->primary, counter->second, counter->third, counter->pause})
            for (const tTerminalName& name : list) lines = std::max<size_t>(lines, name.view().back() - u'0' + 1);
    return lines;
}

}

std::map<std::string, std::vector<std::string>> terminalGroupsOf(const tProductDescriptor& product)
{
    std::vector<std::string> terminals(countPFILines(product));
    if (terminals.empty()) return {};
    for (size_t line = 0; line < terminals.size(); ++line) terminals[line] = "PFI" + std::to_string(line);

    std::map<std::string, std::vector<std::string>> groups{{"FilterableUserTerminal", terminals}};
    // The same terminals appear again under a key built from the model number: 1234 would give
    // "Q1234PFI".
    if (product.moduleCaps && product.moduleCaps->functionType == moduleFunction::counter)
        groups["Q" + std::to_string(product.moduleCaps->modelDesignation) + "PFI"] = terminals;
    return groups;
}
