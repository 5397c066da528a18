/*
 * Rebuilds a status around its code: a fresh one is reported at the listed line, takes over the
 * description, and replaces the old one.
 */
#include "kvmiox/reportPlaces.h"

#include "kvdiagu/tReport.h"

#include <algorithm>

namespace nKVMEX100
{

void assignPlace(tStatus2& status, const char* path, std::initializer_list<tLineOfCode> lines)
{
    const tLineOfCode* found = std::ranges::find(lines, status.code(), &tLineOfCode::code);
    if (found == lines.end()) return;
    tStatus2 placed;
    report(placed, found->code, path, found->line);
    if (const auto* description = status.description()) placed.setDescription(*description);
    status = std::move(placed);
}

}
